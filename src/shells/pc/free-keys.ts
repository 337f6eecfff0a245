/**
 * Single keys are commands of the PC workspace, so nothing keeps the keyboard for itself: a control lets go when the mouse
 * has used it, as a field does after Enter and Escape.
 */
import { isPcEditor } from "../../core/platform/pc-layout.ts";

/** Whether the tab key has led to the control that has the focus. */
let isWalking = false;

/** Who goes from control to control by the tab key goes on so, also where the key would be a command. */
export const isNextControl = ({ key }: KeyboardEvent): boolean =>
  key === "Tab" && isWalking && document.activeElement !== document.body;

export function setupFreeKeys(): void {
  document.addEventListener("keydown", ({ key }) => {
    if (key === "Tab") isWalking = true;
  });
  document.addEventListener(
    "pointerdown",
    () => {
      isWalking = false;
    },
    { capture: true },
  );
  document.addEventListener("change", () => letGo("dialog *"));
  // These two are still open after the click.
  document.addEventListener("click", () => letGo("dialog, dialog *, select, [type=color]"));
  /** Whoever moves by keys keeps the place: the browser marks it. */
  function letGo(unless: string): void {
    const control = document.activeElement;
    if (isPcEditor() && control instanceof HTMLElement && !control.matches(`:focus-visible, ${unless}`)) control.blur();
  }
}
