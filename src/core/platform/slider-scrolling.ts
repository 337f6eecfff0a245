/**
 * A finger that scrolls may begin on a slider, and browsers on Android move the thumb at the first touch. So nobody hears
 * of a new value before the finger has gone along the slider or was lifted; when it scrolls, the thumb goes back.
 */
export function setupSliderScrolling(): void {
  let touch: { slider: HTMLInputElement; value: string; x: number; y: number; means?: "slide" | "scroll" } | undefined;

  function follow({ type, target, clientX: x, clientY: y, pointerType }: PointerEvent): void {
    if (type === "pointerdown") {
      const isTouched = pointerType === "touch" && target instanceof HTMLInputElement && target.type === "range";
      touch = isTouched ? { slider: target, value: target.value, x, y } : undefined;
    } else if (!touch || touch.means || target !== touch.slider) {
      return;
    } else if (type === "pointercancel") {
      touch.means = "scroll";
      touch.slider.value = touch.value;
    } else if (type === "pointerup" || Math.abs(x - touch.x) > Math.abs(y - touch.y)) {
      touch.means = "slide";
      touch.slider.dispatchEvent(new Event("input", { bubbles: true }));
    }
  }
  for (const type of ["pointerdown", "pointermove", "pointerup", "pointercancel"] as const) {
    window.addEventListener(type, follow, { capture: true });
  }
  const hold = (event: Event) => {
    if (event.target === touch?.slider && !touch?.means) event.stopImmediatePropagation();
  };
  window.addEventListener("input", hold, { capture: true });
  // The lifted finger reports a change after all.
  const forget = (event: Event) => {
    if (event.target !== touch?.slider || touch?.means !== "scroll") return;
    event.stopImmediatePropagation();
    touch = undefined;
  };
  window.addEventListener("change", forget, { capture: true });
}
