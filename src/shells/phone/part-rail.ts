/** The rail at the left edge: what can be done with the whole selected part. */
import type { CommandName } from "../../core/platform/command-table.ts";
import { button, byId, make } from "../../core/platform/elements.ts";
import type { EditorState } from "../../editor/editor-interface.ts";
import type { Panels } from "./panels.ts";

/** From top to bottom. There is room for a symbol and a short word; the whole one is heard, and shown to a mouse. */
const TASKS: readonly (readonly [id: string, command: CommandName, symbol: string, short: string, whole: string])[] = [
  ["context-transform-size", "sizeTask", "⤢", "Rozměr", "Rozměry"],
  ["context-transform-pos", "moveTask", "✥", "Posun", "Posun"],
  ["context-transform-rot", "turnTask", "⟳", "Otočit", "Otočit"],
  ["context-body-color", "colourTask", "🎨", "Barva", "Barva"],
  ["context-body-shape", "shapeTask", "◫", "Tvar", "Tvar a díry"],
  ["context-body-more", "moreTask", "⋯", "Další", "Další úpravy"],
  ["rail-drop-floor", "toBed", "⤓", "Podl.", "Posadit díl na podložku"],
  ["rail-mirror-x", "mirrorX", "⇄", "Zrc.", "Zrcadlit díl podle osy X"],
];

export function setupPartRail(panels: Panels): (state: EditorState) => void {
  const tasks = TASKS.map(([id, command, symbol, short, whole]) => {
    const task = make("button", `workshop-side-task ${id.startsWith("context-") ? "rail-body-task" : ""}`);
    const sign = make("b", "", symbol);
    sign.ariaHidden = "true";
    task.append(sign, make("span", "", short));
    task.dataset.command = command;
    return Object.assign(task, { id, title: whole, ariaLabel: whole });
  });
  byId("property-measure").before(...tasks);
  byId("rail-drop-floor").title = "Posadit díl na podložku (Y = 0)";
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
