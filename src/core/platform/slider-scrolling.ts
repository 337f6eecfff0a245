/**
 * A finger that scrolls may begin on a slider, and browsers on Android move the thumb at the first touch. So the thumb stays
 * until the finger is lifted or moves on: from there the browser itself tells sliding from scrolling.
 */
export function setupSliderScrolling(): void {
  /** Under a finger that rests; `wanted` is where the thumb would go. */
  let touch: { slider: HTMLInputElement; value: string; isTap: boolean; wanted?: string } | undefined;

  const begin = ({ target, cancelable }: TouchEvent) => {
    const isSlider = target instanceof HTMLInputElement && target.type === "range";
    // A touch that stops a page gliding on can't be cancelled.
    touch = isSlider ? { slider: target, value: target.value, isTap: cancelable } : undefined;
  };
  const moveOn = () => {
    touch = undefined;
  };
  const hold = (event: Event) => {
    if (!touch || event.target !== touch.slider) return;
    event.stopImmediatePropagation();
    if (touch.isTap) touch.wanted = touch.slider.value;
    touch.slider.value = touch.value;
  };
  const lift = () => {
    const { slider, wanted } = touch ?? {};
    touch = undefined;
    if (!slider || wanted === undefined) return;
    slider.value = wanted;
    slider.dispatchEvent(new Event("input", { bubbles: true }));
  };
  window.addEventListener("touchstart", begin, { capture: true, passive: true });
  window.addEventListener("touchmove", moveOn, { capture: true, passive: true });
  window.addEventListener("input", hold, { capture: true });
  window.addEventListener("pointerup", lift, { capture: true });
  window.addEventListener("pointercancel", moveOn, { capture: true });
}
