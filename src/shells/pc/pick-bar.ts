/** What a click on the model picks, and how the arrows of the selected part move it. */
import { button, byId, showText } from "../../core/platform/elements.ts";
import type { EditorState } from "../../editor/editor-interface.ts";
import { press } from "../commands.ts";
import type { Workspace } from "../workspace.ts";
import { keyedButton } from "./keyed-button.ts";

const MODES = [
  ["body", "pick-object", "Objekt", "1", "pickBody"],
  ["face", "pick-face", "Plocha", "2", "pickFace"],
  ["edge", "pick-edge", "Hrana", "3", "pickEdge"],
  ["vert", "pick-point", "Bod", "4", "pickVertex"],
] as const;

export function setupPickBar({ commands }: Workspace): (facts: EditorState) => void {
  const modes = MODES.map(([mode, icon, label, key, command]) => {
    const choice = keyedButton(icon, label, key);
    choice.dataset.pcPick = mode;
    choice.onclick = commands[command].run;
    return choice;
  });
  byId("pc-pickbar").prepend(...modes);
  button("pc-snap").onclick = () => press("#gizmo-snap");
  button("pc-space").onclick = () => press("#gizmo-space");

  return ({ body, busy, mode, ...arrows }) => {
    for (const choice of modes) {
      choice.ariaPressed = String(Boolean(body) && choice.dataset.pcPick === mode);
      choice.disabled = !body || busy;
    }
    showProxy("pc-snap", arrows.snap, arrows.isSnapping);
    showProxy("pc-space", arrows.axes, arrows.hasOwnAxes);
  };
}

/** These two stand for buttons of the gizmo's own bar, which a PC hides. */
function showProxy(id: string, label: string, isOn: boolean): void {
  showText(id, label);
  button(id).ariaPressed = String(isOn);
}
