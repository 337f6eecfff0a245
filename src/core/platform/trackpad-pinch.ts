/** A pinch in the way of Safari on a Mac, which knows no standard for it. */
interface Pinch extends MouseEvent {
  readonly scale: number;
}

/**
 * On a trackpad two fingers zoom what they are over. Most browsers tell of it as of a wheel that is turned with Ctrl; Safari has
 * events of its own, and magnifies the whole page: there a 3D view and a drawing get what the others send.
 */
export function followTrackpadPinch(): void {
  // Fingers on the screen itself are followed one by one.
  if (navigator.maxTouchPoints) return;
  let last = 1;
  function follow(event: Event): void {
    if (!(event.target instanceof HTMLCanvasElement)) return;
    event.preventDefault();
    const { type, scale, clientX, clientY } = event as Pinch;
    const deltaY = type === "gesturechange" ? -100 * Math.log(scale / last) : 0;
    last = scale;
    const turn = { deltaY, clientX, clientY, ctrlKey: true, bubbles: true, cancelable: true };
    if (deltaY) event.target.dispatchEvent(new WheelEvent("wheel", turn));
  }
  for (const type of ["gesturestart", "gesturechange"]) document.addEventListener(type, follow, { passive: false });
}
