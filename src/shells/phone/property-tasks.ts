/** The properties of the selected part, one task at a time; a PC shows all of them below one another. */
import { button, byId } from "../../core/platform/elements.ts";
import { on } from "../../core/platform/page-events.ts";
import { isPcShell } from "../../core/platform/pc-layout.ts";
import { press } from "../commands.ts";
import type { Panels } from "./panels.ts";

const TASKS = {
  transform: "Poloha a rozměry",
  shape: "Tvar a díry",
  color: "Barvy",
  measure: "Měření a podklad",
  more: "Další úpravy",
};
export type Task = keyof typeof TASKS;

export interface PropertyTasks {
  current(): Task;
  /** Opens the sheet on one task; `mode` is what the panel for exact values then changes. */
  edit(task: Task, mode?: "pos" | "rot" | "size"): void;
}

export function setupPropertyTasks(panels: Panels): PropertyTasks {
  const sections = [...byId("properties").querySelectorAll<HTMLElement>("[data-property-task]")];
  let current: Task = "transform";

  function turnTo(task: Task): void {
    current = task;
    for (const section of sections) section.classList.toggle("current", section.dataset.propertyTask === task);
    byId("edit-task-title").textContent = TASKS[task];
    button("edit-task-back").hidden = task !== "shape" && task !== "color";
  }
  function edit(task: Task, mode?: string): void {
    // Its taps would go on painting the part that is to be moved or resized.
    if (task !== "color") press('#paint-mode[aria-pressed="true"]');
    turnTo(task);
    panels.nameEdit(TASKS[task]);
    if (mode) press(`#transform-tools [data-transform-mode="${mode}"]`);
    panels.show("edit");
  }

  button("edit-task-back").onclick = () => edit("more");
  for (const tab of document.querySelectorAll<HTMLElement>("[data-property-tab]")) {
    tab.onclick = () => edit(tab.dataset.propertyTab as Task);
  }
  button("selection-chip").addEventListener("click", () => edit("more"));
  on("trelmo:edit-dimension", (axis) => {
    // A PC has a field for each size in view, see the properties pane.
    if (isPcShell()) return;
    edit("transform", "size");
    press(`#transform-tools [data-transform-axis="${axis}"]`);
  });
  turnTo("transform");
  return { current: () => current, edit };
}
