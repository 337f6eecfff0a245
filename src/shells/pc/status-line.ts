/** The line along the bottom: what the mouse does now, what is selected, and whether it is saved. */
import { partName } from "../../core/model/parts.ts";
import { byId } from "../../core/platform/elements.ts";
import type { EditorState } from "../../editor/editor-interface.ts";

type Hint = readonly [lead: string, rest: string];

const PICKING: Partial<Record<EditorState["mode"], Hint>> = {
  face: ["Plocha", "klikni na plochu · pak vpravo zvol operaci · Esc = zpět na díl"],
  edge: ["Hrana", "klikni na hrany · Shift+klik přidá · vpravo Zaoblit / Srazit · Esc = zpět"],
};
const TOOLS: Record<EditorState["tool"], Hint> = {
  select: ["Výběr", "klik vybere díl · Shift+klik přidá · pravé tlačítko = nabídka"],
  translate: ["Posun", "chyť díl myší a táhni · šipka = jen jedna osa · dvojklik = plocha · přesně vpravo v Pozici"],
  rotate: ["Otočení", "táhni kroužek · přichytává se podle 🧲"],
  scale: ["Měřítko", "táhni kostičku na šipce · přesně vpravo v Rozměrech"],
};

const PLAN: Hint = ["Půdorys", "klik vybere díl · tažení posune pohled · kolečko přiblíží"];

export function setupStatusLine(): (state: EditorState) => void {
  const showHint = lineIn("pc-status-hint");
  const showSelection = lineIn("pc-status-sel");
  return (state) => {
    showHint(hintOf(state));
    showSelection(selected(state));
  };
}

function hintOf({ surfaceTool, measured, mode, tool, is3D }: EditorState): Hint {
  if (surfaceTool === "measure") return ["Měření", measured];
  if (surfaceTool === "paint") return ["Malování", "klikni na plochu dílu"];
  return PICKING[mode] ?? (is3D ? TOOLS[tool] : PLAN);
}

/** The part's name, its sizes, and what is picked on it. */
function selected({ busy, body, size, mode, edges, face }: EditorState): readonly string[] {
  if (busy) return ["", "Počítám geometrii…", ""];
  if (!body) return ["", "Nic není vybráno", ""];
  const picked = mode === "edge" && edges ? `· hran: ${edges}` : mode === "face" && face ? "· plocha vybrána" : "";
  return [partName(body), `· ${size}`, picked];
}

/** Writes only the pieces that have changed: the others may stand there in English. */
function lineIn(id: string): (texts: readonly string[]) => void {
  const places = [...byId(id).children];
  let shown: readonly string[] = [];
  return (texts) => {
    for (const [i, place] of places.entries()) if (texts[i] !== shown[i]) place.textContent = texts[i] ?? "";
    shown = texts;
  };
}
