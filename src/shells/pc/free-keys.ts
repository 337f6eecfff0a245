/**
 * Single keys are commands of the PC workspace, so nothing keeps the keyboard for itself: a control lets go when the mouse
 * has used it, and a field when Enter has taken its value or Escape has put back the one before.
 */
import { isPcEditor } from "../../core/platform/pc-layout.ts";

export function setupFreeKeys(): void {
  /** What the field showed before somebody began to type. */
  let before = "";
  const remember = ({ target }: Event) => {
    if (target instanceof HTMLInputElement) before = target.value;
  };
  document.addEventListener("focusin", remember);
  document.addEventListener("change", remember);

  document.addEventListener("change", () => letGo("dialog *"));
  // These two are still open after the click.
  document.addEventListener("click", () => letGo("dialog *, select, [type=color]"));
  /** Whoever moves by keys keeps the place: the browser marks it. */
  function letGo(unless: string): void {
    const control = document.activeElement;
    if (isPcEditor() && control instanceof HTMLElement && !control.matches(`:focus-visible, ${unless}`)) control.blur();
  }

  document.addEventListener("keydown", ({ key, target: field }) => {
    // A form has a use of its own for both keys.
    if (!isPcEditor() || !(field instanceof HTMLInputElement) || field.form) return;
    if (key !== "Enter" && key !== "Escape") return;
    if (key === "Escape" && field.matches("[type=number], [type=text]")) {
      field.value = before;
      field.dispatchEvent(new Event("input", { bubbles: true }));
    }
    field.blur();
  });
}
