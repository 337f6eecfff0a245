/** The keys of the mesh editor. Outside a transform each presses a button, so that the button's own conditions apply. */
import { byId } from "../../core/platform/elements.ts";
import { isTyping, keysOf, typedKey } from "../../core/platform/keys.ts";
import type { EditedMesh } from "./edited-mesh.ts";
import type { ModalTransform } from "./modal-transform.ts";
import { AXES, type AxisName } from "./transform-rules.ts";
import type { ViewHand } from "./view-hand.ts";

const BUTTONS = new Map([
  ["mod+z", "#mesh-edit-undo"],
  ["mod+shift+z", "#mesh-edit-redo"],
  ["1", '[data-mesh-mode="vert"]'],
  ["2", '[data-mesh-mode="edge"]'],
  ["3", '[data-mesh-mode="face"]'],
  ["g", '[data-mesh-modal="move"]'],
  ["r", '[data-mesh-modal="rotate"]'],
  ["s", '[data-mesh-modal="scale"]'],
  ["e", "#mesh-edit-extrude-move"],
  ["i", "#mesh-edit-inset"],
  ["b", "#mesh-edit-bevel"],
  ["delete", "#mesh-edit-delete"],
]);

interface KeysHost {
  readonly edited: EditedMesh;
  readonly modal: ModalTransform;
  readonly hand: ViewHand;
}

export function setupMeshKeys({ edited, modal, hand }: KeysHost, signal: AbortSignal): void {
  const box = byId("mesh-edit-dialog");

  function duringTransform(event: KeyboardEvent) {
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Escape") modal.cancel();
    else if (event.key === "Enter" || event.key === " ") modal.confirm();
    else if (event.key === "Control") modal.snap(true);
    else modal.press(typedKey(event));
  }

  function press(event: KeyboardEvent) {
    if (modal.isRunning()) {
      duringTransform(event);
      return;
    }
    if (isTyping(event)) return;
    const keys = keysOf(event);
    if (hand.isDragging() && keys in AXES) hand.lockAxis(keys as AxisName);
    else {
      const all = edited.selection.size ? "#mesh-edit-none" : "#mesh-edit-all";
      const target = box.querySelector<HTMLButtonElement>((keys === "a" ? all : BUTTONS.get(keys)) ?? ":not(*)");
      if (!target || (hand.isDragging() && keys !== "mod+z")) return;
      target.click();
    }
    event.preventDefault();
  }

  box.addEventListener("keydown", press, { capture: true, signal });
  box.addEventListener("keyup", ({ key }) => key === "Control" && modal.snap(false), { signal });
}
