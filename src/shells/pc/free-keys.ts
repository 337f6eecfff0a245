/**
 * Single keys are commands of the PC workspace, so nothing keeps the keyboard for itself: a control lets go when the mouse
 * has used it, as a field does after Enter and Escape.
 */
import { isPcEditor } from "../../core/platform/pc-layout.ts";

export function setupFreeKeys(): void {
  document.addEventListener("change", () => letGo("dialog *"));
  // These two are still open after the click.
  document.addEventListener("click", () => letGo("dialog *, select, [type=color]"));
  /** Whoever moves by keys keeps the place: the browser marks it. */
  function letGo(unless: string): void {
    const control = document.activeElement;
    if (isPcEditor() && control instanceof HTMLElement && !control.matches(`:focus-visible, ${unless}`)) control.blur();
  }
}
