/** The bar above the toolbar: what is picked, and what can be done with a picked face or edge. */
import { button, byId, showText } from "../../core/platform/elements.ts";
import type { EditorState } from "../../editor/editor-interface.ts";
import type { Panels } from "./panels.ts";

export function setupContextBar(panels: Panels): (state: EditorState) => void {
  const rows = [...byId("context-actions").querySelectorAll<HTMLElement>("[data-context-mode]")];

  button("add-first-part").onclick = () => panels.show("create");
  button("context-edge-select").onclick = () => panels.show("select");

  return (state) => {
    const mode = state.body ? state.mode : "none";
    document.body.dataset.selectionMode = mode;
    for (const row of rows) row.hidden = row.dataset.contextMode !== mode;
    button("context-edge-select").disabled = state.busy || !state.body;

    const status = statusText(state);
    byId("selection-strip").hidden = !state.busy && (mode === "none" || !status);
    showText("selection-status", status);

    byId("selection-empty").hidden = byId("mobile-empty-edit").hidden = Boolean(state.body);
    byId("mesh-selection").hidden = !state.body || !state.mesh;
    showText("selection-help", helpText(state));
    byId("face-picker").hidden = state.mode !== "face";
    byId("edge-picker").hidden = state.mode !== "edge";
  };
}

function statusText({ busy, mode, edges, face, surfaceTool, measured }: EditorState): string {
  if (busy) return "Počítám geometrii…";
  if (surfaceTool === "paint") return "Klepni na plochu modelu";
  if (mode === "edge") return edges ? `Vybráno hran: ${edges} · zvol úpravu` : "Klepni na hranu modelu";
  if (mode === "face") return face ? "Plocha vybraná · zvol úpravu" : "Klepni na plochu modelu";
  return measured;
}

function helpText({ mesh, params, mode }: EditorState): string {
  if (mesh && params) {
    return "U dílu lodi vybíráš celé těleso. Tvar měníš v Tvar a díry → Upravit parametry tvaru.";
  }
  if (mesh) return "U sítě STL lze vybírat celé těleso.";
  if (mode === "edge") return "Klepni na jednu nebo více hran. Potom dole zvol Srazit nebo Zaoblit.";
  if (mode === "face") return "Klepni na plochu. Potom dole zvol, co s ní chceš udělat.";
  return "Klepnutím vyber celý díl.";
}
