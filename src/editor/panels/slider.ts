import { byId, input, showFill } from "../../core/platform/elements.ts";

interface Slider {
  /** Writes a value only when it is another one than last time, or it would be taken out of a hand that drags. */
  show(value: number, anyway?: boolean): void;
}

/** A slider with its value beside it. The value follows the thumb; the part changes once it is let go. */
export function setupSlider(id: string, unit: string, apply: (value: number) => void): Slider {
  const field = input(id);
  let last: number | undefined;
  function say(value: number): void {
    byId(`${id}-val`).textContent = `${value}${unit}`;
    showFill(field);
  }
  field.oninput = () => say(field.valueAsNumber);
  field.onchange = () => apply(field.valueAsNumber);
  return {
    show(value, anyway = false) {
      if (value === last && !anyway) return;
      last = value;
      field.value = String(value);
      say(value);
    },
  };
}
