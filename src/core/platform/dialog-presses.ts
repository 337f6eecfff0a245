/** What a press means that comes too soon after another one, or while a dialog opens or closes under it. */

export function followDialogPresses(): void {
  stopLatePresses();
  sendOnce();
  breakOffFirst();
}

/** In ms and px: presses that follow one another so closely make a double click, or belong to somebody impatient. */
const [SOON, NEAR] = [400, 8];

/**
 * A double click, Enter twice at once, and a key that is held down mean what was there at first. Once that has opened or closed
 * a dialog, the rest does nothing: it neither reaches the model behind, nor answers the next question, nor fills in what has
 * just opened.
 */
function stopLatePresses(): void {
  let changed = 0;
  let first = 0;
  let press: PointerEvent | undefined;
  let key: KeyboardEvent | undefined;
  let isLate = false;
  new MutationObserver((changes) => {
    if (changes.some(({ target }) => target instanceof HTMLDialogElement)) changed = performance.now();
  }).observe(document.body, { subtree: true, attributeFilter: ["open"] });

  const isNear = (event: MouseEvent) =>
    press !== undefined && Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) <= NEAR;
  function followPointer(next: PointerEvent) {
    if (!press || next.timeStamp - press.timeStamp > SOON || !isNear(next)) first = next.timeStamp;
    press = next;
    isLate = changed > first;
  }
  function followKey(event: KeyboardEvent) {
    // Whoever has used a key meanwhile has seen what lies there.
    press = undefined;
    const isSecondEnter = event.key === "Enter" && key?.key === "Enter" && event.timeStamp - key.timeStamp <= SOON;
    key = event;
    if (!event.repeat && !isSecondEnter) first = event.timeStamp;
    else if (changed > first) drop(event);
  }
  window.addEventListener("pointerdown", followPointer, { capture: true });
  window.addEventListener("keydown", followKey, { capture: true });
  for (const type of ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick"] as const) {
    // What the app presses itself lies nowhere near.
    window.addEventListener(type, (event) => isLate && isNear(event) && drop(event), { capture: true });
  }
}

/** A double click sends a form once, however quickly that was done. */
function sendOnce(): void {
  window.addEventListener("click", (event) => {
    const pressed = event.target instanceof Element && event.target.closest("button");
    if (event.detail > 1 && pressed && pressed.form && pressed.type === "submit") event.preventDefault();
  });
}

function drop(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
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
    // Nor does the dialog's own room hear of it, which may close it.
    drop(event);
    press.target.dispatchEvent(new PointerEvent("pointercancel", press));
  };
  document.addEventListener("cancel", keepOpen, { capture: true });
}
