/** The properties of the selected part, one task at a time; a PC shows all of them below one another. */
import { define, runCommand } from "../../core/platform/commands.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import { isPcShell } from "../../core/platform/pc-layout.ts";
import type { Editor, TransformMode } from "../../editor/editor-interface.ts";
import type { Panels } from "./panels.ts";

const TASKS = {
  transform: "Poloha a rozměry",
  shape: "Tvar a díry",
  color: "Barvy",
  measure: "Měření a podklad",
  more: "Další úpravy",
};
type Task = keyof typeof TASKS;

interface PropertyTasks {
  /** Opens the sheet on one task; `mode` is what the panel for exact values then changes. */
  edit(task: Task, mode?: TransformMode): void;
}

export function setupPropertyTasks(editor: Editor, panels: Panels): PropertyTasks {
  const sections = [...byId("properties").querySelectorAll<HTMLElement>("[data-property-task]")];
  let current: Task = "transform";

  function turnTo(task: Task): void {
    current = task;
    for (const section of sections) section.classList.toggle("current", section.dataset.propertyTask === task);
    byId("edit-task-title").textContent = TASKS[task];
    button("edit-task-back").hidden = task !== "shape" && task !== "color";
  }
  function edit(task: Task, mode?: TransformMode): void {
    // Its taps would go on painting the part that is to be moved or resized.
    if (task !== "color" && editor.state().surfaceTool === "paint") runCommand("paint");
    turnTo(task);
    panels.nameEdit(TASKS[task]);
    if (mode) raise("trelmo:transform-mode", mode);
    panels.show("edit");
  }

  button("edit-task-back").onclick = () => edit("more");
  for (const tab of byId("property-tabs").querySelectorAll<HTMLElement>("[data-property-tab]")) {
    tab.onclick = () => edit(tab.dataset.propertyTab as Task);
  }
  on("trelmo:edit-dimension", () => {
    // A PC has a field for each size in view, see the properties pane.
    if (!isPcShell()) edit("transform");
  });

  define("sizeTask", {
    isPossible: () => editor.state().resizable || editor.state().parametric,
    run: () => (editor.state().parametric ? runCommand("editShape") : edit("transform", "size")),
  });
  define("moveTask", { run: () => edit("transform", "pos") });
  define("turnTask", { run: () => edit("transform", "rot") });
  define("colourTask", { run: () => edit("color") });
  define("shapeTask", { run: () => (editor.state().exact ? panels.show("select") : edit("shape")) });
  define("moreTask", { run: () => edit("more") });
  define("measureTask", {
    isOn: () => current === "measure" && panels.isOpen("sheet") && panels.current() === "edit",
    run: () => edit("measure"),
  });
  turnTo("transform");
  return { edit };
}
