/** What a press means while a dialog opens or closes under it. */
import { drop, on } from "./page-events.ts";
import { topDialog } from "./top-layer.ts";

/** The finger or the button of a mouse that is down. */
let held: PointerEvent | undefined;

export function followDialogPresses(): void {
  for (const type of ["pointerdown", "pointerup", "pointercancel"] as const) {
    const follow = (event: PointerEvent) => {
      held = type === "pointerdown" ? event : undefined;
    };
    window.addEventListener(type, follow, { capture: true });
  }
  endWithFirstHalf();
  window.addEventListener("keydown", keepInside, { capture: true });
  document.addEventListener("cancel", breakOffFirst, { capture: true });
}

/** What the hand has begun ends as if nothing had happened. */
const breakOff = () => held?.target?.dispatchEvent(new PointerEvent("pointercancel", held));

/**
 * The second half of a double click, and a key that is held down, mean what was there at first. Once that has sent a form,
 * opened or closed a dialog or done its work otherwise, the rest does nothing.
 */
function endWithFirstHalf(): void {
  let last = "";
  let spent = "";
  const spend = () => {
    spent = last;
  };
  new MutationObserver((changes) => {
    if (changes.some(({ target }) => target instanceof HTMLDialogElement)) spend();
  }).observe(document.body, { subtree: true, attributeFilter: ["open"] });
  document.addEventListener("submit", spend);
  on("zelvorn:work-done", spend);

  function follow(event: KeyboardEvent | MouseEvent) {
    const isKey = event instanceof KeyboardEvent;
    const hand = isKey ? "key" : "mouse";
    if (spent === hand && (isKey ? event.repeat : event.detail > 1)) {
      drop(event);
      // What lies behind a closed dialog has heard of the finger already.
      if (event.type === "mousedown") breakOff();
    } else if (event.type.endsWith("down")) {
      last = hand;
      spent = "";
    }
  }
  for (const type of ["keydown", "mousedown", "mouseup", "click", "dblclick"] as const) {
    window.addEventListener(type, follow, { capture: true });
  }
}

/** A button that its own press has disabled lets go of the keyboard, but the next key still belongs to its dialog. */
function keepInside(event: KeyboardEvent): void {
  const box = topDialog();
  if (!box || event.target !== document.body) return;
  event.stopImmediatePropagation();
  box.focus({ preventScroll: true });
  if (!box.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault();
}

/** Escape breaks off what a hand is drawing in a dialog, and only the next one closes it. */
function breakOffFirst(event: Event): void {
  if (!(event.target instanceof HTMLDialogElement) || !(held?.target instanceof HTMLCanvasElement)) return;
  // Nor does the dialog's own room hear of it, which may close it.
  drop(event);
  breakOff();
}
