/** The keys of the mesh editor: those of a transform while it runs, and those of its commands otherwise. */
import { byId } from "../../core/platform/elements.ts";
import { isTyping, keysOf, typedKey } from "../../core/platform/keys.ts";
import type { ModalTransform } from "./modal-transform.ts";
import { AXES, type AxisName } from "./transform-rules.ts";
import type { ViewHand } from "./view-hand.ts";

interface KeysHost {
  readonly modal: ModalTransform;
  readonly hand: ViewHand;
  /** Does what a key stands for; false of a key without a meaning. */
  run(keys: string): boolean;
}

export function setupMeshKeys({ modal, hand, run }: KeysHost, signal: AbortSignal): void {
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
    else if (!run(keys)) return;
    event.preventDefault();
  }

  box.addEventListener("keydown", press, { capture: true, signal });
  box.addEventListener("keyup", ({ key }) => key === "Control" && modal.snap(false), { signal });
}
