/**
 * Single keys are commands of the PC workspace, so a field of its panes must not keep them for itself: Enter takes the
 * value and Escape leaves the one before; both give the keyboard back to the model.
 */
export function setupFieldKeys(pane: HTMLElement): void {
  let before = "";
  for (const type of ["focusin", "change"]) {
    pane.addEventListener(type, ({ target }) => {
      if (target instanceof HTMLInputElement) before = target.value;
    });
  }
  pane.addEventListener("keydown", ({ key, target }) => {
    if (!(target instanceof HTMLInputElement) || (key !== "Enter" && key !== "Escape")) return;
    if (key === "Escape" && target.matches("[type=number], [type=text]")) {
      target.value = before;
      target.dispatchEvent(new Event("input", { bubbles: true }));
    }
    target.blur();
  });
}
