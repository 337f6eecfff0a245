/** Controls of the editor that would change the model under the kernel's hands. */
const LOCKED = [
  '#editor-content aside input:not([type="checkbox"])',
  "#editor-content aside [data-add]",
  ...["sketch-new", "duplicate", "remove", "undo", "redo", "hole-add"].map((id) => `#${id}`),
].join();

type Control = HTMLButtonElement | HTMLInputElement;

/** Disables these controls, and gives each its earlier state back. A disabled control loses the focus, so that is given back too. */
export function createEditorLock(): (isLocked: boolean) => void {
  const wasDisabled = new Map<Control, boolean>();
  let focused: Element | null = null;
  return (isLocked) => {
    if (isLocked) focused = document.activeElement;
    for (const [control, state] of wasDisabled) control.disabled = state;
    wasDisabled.clear();
    for (const control of document.querySelectorAll<Control>(LOCKED)) {
      if (!isLocked) break;
      wasDisabled.set(control, control.disabled);
      control.disabled = true;
    }
    for (const submit of document.querySelectorAll<HTMLButtonElement>(".cad-submit, #cad-edge-preview")) {
      submit.disabled = isLocked;
    }
    const isFocusLost = !isLocked && document.activeElement === document.body;
    if (isFocusLost && focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  };
}
