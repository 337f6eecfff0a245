/** What a press means while a dialog opens or closes under it. */

export function followDialogPresses(): void {
  stopLatePresses();
  breakOffFirst();
}

/** In ms and px: presses that follow one another so closely make a double click, or belong to somebody impatient. */
const [SOON, NEAR] = [400, 8];

/**
 * The presses of a double click mean what lay under the first one. Once a dialog has opened or closed there, the rest of them
 * do nothing: they neither reach the model behind, nor answer the next question, nor close two dialogs at once.
 */
function stopLatePresses(): void {
  let changed = 0;
  let first = 0;
  let press: PointerEvent | undefined;
  let isLate = false;
  new MutationObserver((changes) => {
    if (changes.some(({ target }) => target instanceof HTMLDialogElement)) changed = performance.now();
  }).observe(document.body, { subtree: true, attributeFilter: ["open"] });

  const isNear = (event: MouseEvent) =>
    press !== undefined && Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) <= NEAR;
  function follow(next: PointerEvent) {
    if (!press || next.timeStamp - press.timeStamp > SOON || !isNear(next)) first = next.timeStamp;
    press = next;
    isLate = changed > first;
  }
  function dropLate(event: MouseEvent) {
    // A key presses buttons, too, and that happens nowhere near.
    if (!isLate || !isNear(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  window.addEventListener("pointerdown", follow, { capture: true });
  for (const type of ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick"] as const) {
    window.addEventListener(type, dropLate, { capture: true });
  }
}

/** Escape breaks off what a hand is drawing in a dialog, and only the next one closes it. */
function breakOffFirst(): void {
  let press: PointerEvent | undefined;
  const follow = (event: PointerEvent) => {
    press = event.type === "pointerdown" ? event : undefined;
  };
  for (const type of ["pointerdown", "pointerup", "pointercancel"] as const) {
    window.addEventListener(type, follow, { capture: true });
  }
  const keepOpen = (event: Event) => {
    if (!(event.target instanceof HTMLDialogElement) || !(press?.target instanceof HTMLCanvasElement)) return;
    event.preventDefault();
    // Nor does the dialog's own room hear of it, which may close it.
    event.stopImmediatePropagation();
    press.target.dispatchEvent(new PointerEvent("pointercancel", press));
  };
  document.addEventListener("cancel", keepOpen, { capture: true });
}
