/** Everything outside a dialog that covers the page lies under it, and cannot be pressed. */
export const topDialog = () => [...document.querySelectorAll<HTMLDialogElement>("dialog:modal")].at(-1);

/** Keeps an element in the topmost dialog, also when one opens or closes later; the returned function does it at once. */
export function keptOnTop(element: HTMLElement): () => void {
  function lift() {
    const home = topDialog() ?? document.body;
    if (element.parentElement !== home) home.append(element);
  }
  // These events don't bubble, so they are caught on their way down.
  for (const name of ["toggle", "close"]) document.addEventListener(name, lift, { capture: true });
  return lift;
}
