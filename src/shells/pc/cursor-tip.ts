/** A mouse that rests on the model is told what it can do there. */
import "./cursor-tip.css";
import { byId, make } from "../../core/platform/elements.ts";
import { readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { on } from "../../core/platform/page-events.ts";
import { isPcEditor } from "../../core/platform/pc-layout.ts";
import { toast } from "../../core/platform/toast.ts";
import type { EditorState } from "../../editor/editor-interface.ts";
import type { Workspace } from "../workspace.ts";
import { isFloatingOpen } from "./floating-panels.ts";

const TIPS = "trelmo-pc-tips";
const REST_MS = 900;

export function setupCursorTip({ editor }: Workspace): void {
  const view = byId("viewport");
  const tip = byId("pc-cursor-tip");
  let isOn = readSetting(TIPS) !== "0";
  let waiting: ReturnType<typeof setTimeout> | undefined;

  function hide(): void {
    clearTimeout(waiting);
    tip.hidden = true;
  }

  function show({ clientX, clientY }: PointerEvent): void {
    if (!isPcEditor() || isFloatingOpen() || document.querySelector("dialog[open]")) return;
    tip.replaceChildren(...tipText(editor.state()).map((text, i) => (i % 2 ? make("b", "", text) : text)));
    const { left, top, width, height } = view.getBoundingClientRect();
    tip.style.left = `${Math.min(clientX - left + 18, width - 270)}px`;
    tip.style.top = `${Math.min(clientY - top + 20, height - 60)}px`;
    tip.hidden = false;
  }

  view.addEventListener("pointermove", (event) => {
    hide();
    if (isOn && isPcEditor() && !event.buttons && event.target instanceof HTMLCanvasElement) {
      waiting = setTimeout(show, REST_MS, event);
    }
  });
  view.addEventListener("pointerleave", hide);
  view.addEventListener("pointerdown", hide, { capture: true });
  on("trelmo:pc-tips", () => {
    isOn = !isOn;
    writeSetting(TIPS, isOn ? "1" : "0");
    toast(isOn ? "Bubliny s nápovědou zapnuty." : "Bubliny s nápovědou vypnuty.");
  });
}

/** Plain and bold pieces in turn, a plain one first. */
function tipText({ body, mode, face, tool }: EditorState): readonly string[] {
  if (!body) return ["", "Klikni", " na díl, nebo přidej nový: ", "Shift+A"];
  if (mode === "face" && face) {
    return ["Plocha vybraná → ", "vpravo", " zvol, co s ní (díra, text, barva). ", "Esc", " = zpět"];
  }
  if (mode === "face") return ["", "Klikni", " na plochu dílu. ", "Esc", " = zpět na díl"];
  if (mode === "edge") return ["", "Klikni", " na hrany (Shift přidá další) → vpravo Zaoblit / Srazit"];
  return TOOL_TIPS[tool];
}

const TOOL_TIPS: Record<EditorState["tool"], readonly string[]> = {
  translate: ["", "Chyť díl", " a táhni po podložce · ", "dvojklik", " = vybrat plochu"],
  rotate: ["", "Táhni kroužek", " kolem dílu · ", "dvojklik", " = vybrat plochu"],
  scale: ["", "Táhni kostičku", " na šipce · přesně vpravo v Rozměrech"],
  select: ["", "Dvojklik", " na díl vybere plochu · ", "G", " = posun"],
};
