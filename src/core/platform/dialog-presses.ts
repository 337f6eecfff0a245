/** What a press means while a dialog opens or closes under it. */

export function followDialogPresses(): void {
  endWithFirstHalf();
  keepKeysInside();
  breakOffFirst();
}

/**
 * The second half of a double click, and a key that is held down, mean what was there at first. Once that has opened or closed a
 * dialog, the rest does nothing there; nor does it send a form again.
 */
function endWithFirstHalf(): void {
  let isSpent = false;
  new MutationObserver((changes) => {
    isSpent ||= changes.some(({ target }) => target instanceof HTMLDialogElement);
  }).observe(document.body, { subtree: true, attributeFilter: ["open"] });

  function follow(event: KeyboardEvent | MouseEvent) {
    const isRest = event instanceof KeyboardEvent ? event.repeat : event.detail > 1;
    const isFirst = event.type === "keydown" || event.type === "mousedown";
    if (!isRest) isSpent &&= !isFirst;
    else if (isSpent) drop(event);
    else if (event.type === "click" && (event.target as Element).closest("form [type=submit]")) event.preventDefault();
  }
  for (const type of ["keydown", "mousedown", "mouseup", "click", "dblclick"] as const) {
    window.addEventListener(type, follow, { capture: true });
  }
}

/** A button that its own press has disabled lets go of the keyboard, but the next key still belongs to its dialog. */
function keepKeysInside(): void {
  function follow(event: KeyboardEvent) {
    const box = [...document.querySelectorAll<HTMLDialogElement>("dialog:modal")].at(-1);
    if (!box || event.target !== document.body) return;
    event.stopImmediatePropagation();
    box.focus({ preventScroll: true });
    if (!box.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault();
  }
  window.addEventListener("keydown", follow, { capture: true });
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
