/** What a press means while a dialog opens or closes under it. */

export function followDialogPresses(): void {
  stopSecondPresses();
  breakOffFirst();
}

/** In ms and px: two presses that are no farther apart make a double click. */
const [SOON, NEAR] = [400, 8];

/** Where a double click closes a dialog with its first press, the second one does nothing to what lies behind. */
function stopSecondPresses(): void {
  let last: PointerEvent | undefined;
  let rest = new AbortController();
  function follow(press: PointerEvent) {
    rest.abort();
    const before = last;
    last = press;
    const closed = before?.target instanceof Element && before.target.closest("dialog:not([open])");
    if (!before || !closed || document.querySelector("dialog:modal")) return;
    const distance = Math.hypot(press.clientX - before.clientX, press.clientY - before.clientY);
    if (distance > NEAR || press.timeStamp - before.timeStamp > SOON) return;
    rest = new AbortController();
    const options = { capture: true, signal: AbortSignal.any([rest.signal, AbortSignal.timeout(SOON)]) };
    for (const type of ["mousedown", "pointerup", "mouseup", "click", "dblclick"]) {
      window.addEventListener(type, drop, options);
    }
    drop(press);
  }
  window.addEventListener("pointerdown", follow, { capture: true });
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
    press.target.dispatchEvent(new PointerEvent("pointercancel", press));
  };
  document.addEventListener("cancel", keepOpen, { capture: true });
}

function drop(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}
