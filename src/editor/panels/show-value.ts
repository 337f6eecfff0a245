const shown = new WeakMap<HTMLInputElement, string>();

/**
 * Writes a value into a field only when it is another one than last time, so that a redraw never takes away half a word.
 * After an action of its own the field shows the value again `anyway`.
 */
export function showValue(field: HTMLInputElement, value: string, anyway = false): void {
  if (shown.get(field) === value && !anyway) return;
  shown.set(field, value);
  field.value = value;
}
