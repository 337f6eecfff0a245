import type { OrbitControls } from "three/addons/controls/OrbitControls.js";

const passedOn = new WeakSet<Event>();

/** Whether this press was already looked at, and only repeated for the camera. */
export const isForCamera = (press: PointerEvent): boolean => passedOn.has(press);

/**
 * A finger joins a pointer that was drawing: from now on both turn and zoom the view. The camera did not see the first
 * one's press, so it is repeated where that finger is now. A pen or a mouse has no part in a gesture of fingers.
 */
export function giveToCamera(controls: OrbitControls, first: PointerEvent): void {
  controls.enabled = true;
  if (first.pointerType !== "touch") return;
  const press = new PointerEvent("pointerdown", first);
  passedOn.add(press);
  controls.domElement?.dispatchEvent(press);
}
