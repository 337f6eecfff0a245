import type { OrbitControls } from "three/addons/controls/OrbitControls.js";

const passedOn = new WeakSet<Event>();

/** Whether this press was already looked at, and only repeated for the camera. */
export const isForCamera = (press: PointerEvent): boolean => passedOn.has(press);

/**
 * A second finger joins one that was drawing: from now on both turn and zoom the view. The camera did not see the first
 * one's press, so it is repeated where that finger is now.
 */
export function giveToCamera(controls: OrbitControls, firstFinger: PointerEvent): void {
  controls.enabled = true;
  const press = new PointerEvent("pointerdown", firstFinger);
  passedOn.add(press);
  controls.domElement?.dispatchEvent(press);
}
