const shown = new WeakMap<HTMLInputElement, string>();

/** Writes a value into a field only when it is another one than last time, so that a redraw never takes away half a word. */
export function showValue(field: HTMLInputElement, value: string): void {
  if (shown.get(field) === value) return;
  shown.set(field, value);
  field.value = value;
}
