/** The rail at the left edge: what can be done with the whole selected part. */
import { button, byId } from "../../core/platform/elements.ts";
import type { EditorState } from "../../editor/editor-interface.ts";
import { press } from "../commands.ts";
import type { Panels } from "./panels.ts";
import type { PropertyTasks } from "./property-tasks.ts";

export function setupPartRail(panels: Panels, tasks: PropertyTasks): (facts: EditorState) => void {
  const sideTasks = [...byId("workshop-left-tools").querySelectorAll<HTMLButtonElement>(".workshop-side-task")];
  const size = button("context-transform-size");
  const shape = button("context-body-shape");
  const measure = button("property-measure");
  let part: EditorState | undefined;

  size.onclick = () => (part?.parametric ? press("#shape-edit") : tasks.edit("transform", "size"));
  shape.onclick = () => (part?.exact ? panels.show("select") : tasks.edit("shape"));
  button("context-transform-pos").onclick = () => tasks.edit("transform", "pos");
  button("context-transform-rot").onclick = () => tasks.edit("transform", "rot");
  button("context-body-color").onclick = () => tasks.edit("color");
  button("context-body-more").onclick = () => tasks.edit("more");
  button("rail-drop-floor").onclick = () => press("#transform-ground");
  button("rail-mirror-x").onclick = () => press("#mirror-x");
  button("rail-mirror-x").hidden = !document.getElementById("mirror-x");

  return (facts) => {
    part = facts;
    for (const task of sideTasks) task.disabled = facts.busy || !facts.body;
    const canResize = facts.resizable || facts.parametric;
    if (!canResize) size.disabled = true;
    size.title = canResize || !facts.body ? "Změnit rozměry dílu" : "Rozměry CAD dílu měň další modelovací operací.";
    shape.hidden = facts.mesh && !facts.params;
    shape.title = shape.ariaLabel = facts.exact ? "Plochy a hrany" : "Tvar a díry";
    (shape.lastElementChild as HTMLElement).textContent = facts.exact ? "Plochy" : "Tvar";
    const isEditing = panels.isOpen("sheet") && panels.current() === "edit";
    measure.ariaPressed = String(isEditing && tasks.current() === "measure");
    const hasTasks = facts.body && facts.mode === "body" && !panels.isOpen("rail");
    byId("workshop-left-toggle").classList.toggle("has-tasks", hasTasks);
  };
}
