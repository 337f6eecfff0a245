/** Fields that would change the model under the kernel's hands; commands need it at rest of themselves. */
const LOCKED = '#editor-content aside input:not([type="checkbox"])';

/** Disables these controls, and gives each its earlier state back. A disabled control loses the focus, so that is given back too. */
export function createEditorLock(): (isLocked: boolean) => void {
  const wasDisabled = new Map<HTMLInputElement, boolean>();
  let focused: Element | null = null;
  return (isLocked) => {
    if (isLocked) focused = document.activeElement;
    for (const [control, state] of wasDisabled) control.disabled = state;
    wasDisabled.clear();
    for (const control of document.querySelectorAll<HTMLInputElement>(LOCKED)) {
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
