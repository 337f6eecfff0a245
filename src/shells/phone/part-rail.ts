/** The rail at the left edge: what can be done with the whole selected part. */
import { button, byId } from "../../core/platform/elements.ts";
import type { EditorState } from "../../editor/editor-interface.ts";
import type { Panels } from "./panels.ts";

export function setupPartRail(panels: Panels): (state: EditorState) => void {
  const size = button("context-transform-size");
  const shape = button("context-body-shape");

  return ({ body, mode, mesh, params, exact, resizable, parametric }) => {
    const canResize = resizable || parametric || !body;
    size.title = canResize ? "Změnit rozměry dílu" : "Rozměry CAD dílu měň další modelovací operací.";
    shape.hidden = mesh && !params;
    shape.title = shape.ariaLabel = exact ? "Plochy a hrany" : "Tvar a díry";
    (shape.lastElementChild as HTMLElement).textContent = exact ? "Plochy" : "Tvar";
    const hasTasks = Boolean(body) && mode === "body" && !panels.isOpen("rail");
    byId("workshop-left-toggle").classList.toggle("has-tasks", hasTasks);
  };
}
