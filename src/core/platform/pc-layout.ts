import { isInSight } from "./in-sight.ts";
import { nativeHost } from "./native-host.ts";

const touch = "(pointer: coarse)";

/** Whether the page is touched, so that a field which gets the focus opens a keyboard over it. */
export const hasFinger = (): boolean => matchMedia(touch).matches;

/** Keeps the class `pc` on the page while it has the room and the pointer of a PC, outside the Android app. */
export function followPcLayout(): void {
  const wide = matchMedia("(min-width: 1000px)");
  const touches = matchMedia(touch);
  const apply = () =>
    document.documentElement.classList.toggle("pc", wide.matches && !touches.matches && !nativeHost());
  wide.addEventListener("change", apply);
  touches.addEventListener("change", apply);
  apply();
}

/** Whether the page is used by mouse and keyboard; the texts and the focus of a form follow it. */
export const hasMouse = (): boolean => document.documentElement.classList.contains("pc");

/** Whether the PC workspace is set up: its own tools are on the screen then, and a mouse works on the model. */
export const isPcShell = (): boolean => document.body.classList.contains("pc-shell");

/** Whether an open project is being edited in the PC workspace. */
export const isPcEditor = (): boolean => isPcShell() && isInSight("design");
