/** A pinch on a trackpad as Safari tells of it. */
interface Pinch extends MouseEvent {
  readonly scale: number;
}

/**
 * Most browsers tell of a pinch on a trackpad as of a wheel that is turned with Ctrl, and magnify the page where nobody has a use
 * for it. Safari has events of its own: they become such a turn here.
 */
export function followTrackpadPinch(): void {
  // Fingers on the screen itself are followed one by one.
  if (navigator.maxTouchPoints) return;
  let last = 1;
  function follow(event: Event): void {
    const { type, target, scale, clientX, clientY } = event as Pinch;
    const deltaY = type === "gesturestart" ? 0 : -100 * Math.log(scale / last);
    last = scale;
    const turn = new WheelEvent("wheel", { deltaY, clientX, clientY, ctrlKey: true, bubbles: true, cancelable: true });
    if (!target?.dispatchEvent(turn)) event.preventDefault();
  }
  for (const type of ["gesturestart", "gesturechange"]) document.addEventListener(type, follow, { passive: false });
}
