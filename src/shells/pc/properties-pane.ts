/** The pane at the right: it always shows what can be done with what is selected. */
import { partName } from "../../core/model/parts.ts";
import { runCommand } from "../../core/platform/commands.ts";
import { trelmoAsk } from "../../core/platform/dialogs.ts";
import { button, byId, showText } from "../../core/platform/elements.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import { isPcShell } from "../../core/platform/pc-layout.ts";
import { toast } from "../../core/platform/toast.ts";
import type { Editor, EditorState } from "../../editor/editor-interface.ts";
import { arrangePaint } from "../blocks.ts";

export function setupPropertiesPane(editor: Editor): (state: EditorState) => void {
  button("pc-face-scale").onclick = () => void scaleFace();
  const titles = [...byId("properties").querySelectorAll<HTMLButtonElement>(".pc-section-title button")];
  for (const title of titles) title.onclick = () => fold(title, title.ariaExpanded === "true");

  function unfoldAround(field: HTMLElement): void {
    for (const title of titles) if (sectionOf(title).contains(field)) fold(title, false);
  }
  on("trelmo:edit-dimension", (axis) => {
    const size = byId("dimensions").querySelectorAll("input")[axis];
    if (!isPcShell() || !size) return;
    document.body.classList.remove("pc-right-closed");
    if (editor.state().mode !== "body") runCommand("pickBody");
    unfoldAround(size);
    // Only the comments still stand in the place of the properties.
    if (!size.checkVisibility()) raise("trelmo:comments");
    size.focus();
    size.select();
  });

  async function scaleFace(): Promise<void> {
    const { body, mesh } = editor.state();
    // A locked part refuses anyway.
    const asks = !mesh && !body?.locked;
    const isSure =
      !asks ||
      (await trelmoAsk(
        "Převést díl na síť?",
        "Zmenšení plochy převede díl na síť. Přesné CAD operace (díry, zaoblení, rozměry) pak už na něm nepůjdou.",
        "Převést a pokračovat",
      ));
    if (!isSure) return;
    raise("trelmo:mesh-edit", { mode: "face", isAgreed: asks });
    toast("Vyber plochu a stiskni S (měřítko), třeba S 0.5 Enter.");
  }

  let wasPainting = false;
  const [name, task] = byId("pc-right-title").children as unknown as [HTMLElement, HTMLElement];
  return (state) => {
    const { body, mode, face, edges, surfaceTool } = state;
    // Who paints picks faces too, but with the brush that stands among the part's properties.
    const isPainting = surfaceTool === "paint";
    const isPicking = Boolean(body) && mode !== "body" && !isPainting;
    byId("pc-empty").hidden = Boolean(body);
    byId("pc-pane-object").hidden = !body || isPicking;
    byId("pc-pane-select").hidden = !isPicking;
    name.textContent = body ? partName(body) : "";
    task.textContent = titleAfterName(state);

    const isFace = isPicking && mode === "face";
    arrangePaint(isFace);
    // Its colour stands far down there.
    if (isPainting && !wasPainting) {
      unfoldAround(byId("paint-block"));
      byId("paint-card").scrollIntoView({ block: "nearest" });
    }
    wasPainting = isPainting;
    byId("pc-face-ops").hidden = !isFace;
    byId("pc-face-ops").classList.toggle("pc-needs-face", !face);
    showText(
      "pc-face-hint",
      face ? "Plocha je vybraná, zvol operaci:" : "Klikni na plochu dílu ve 3D (nebo ji vyber ze seznamu níže).",
    );
    byId("pc-edge-ops").hidden = !isPicking || isFace;
    showText(
      "pc-edge-hint",
      edges ? `Vybráno hran: ${edges}. Zvol operaci:` : "Klikni na hrany dílu (Shift+klik přidá další).",
    );
  };
}

const sectionOf = (title: HTMLElement) => title.closest(".pc-section-title")!.nextElementSibling!;

function fold(title: HTMLButtonElement, folded: boolean): void {
  sectionOf(title).classList.toggle("pc-collapsed", folded);
  title.ariaExpanded = String(!folded);
}

function titleAfterName({ body, mode, surfaceTool }: EditorState): string {
  if (!body) return "Vlastnosti";
  if (surfaceTool === "paint") return "";
  return { body: "", face: " · plocha", edge: " · hrany" }[mode];
}
