/** What a key types, but for the row of digits: there its place counts, or a Czech keyboard would have none. */
export const typedKey = ({ key, code }: Pick<KeyboardEvent, "key" | "code">): string =>
  /^Digit(\d)$/.exec(code)?.[1] ?? key;

/** The pressed keys as one word, such as "mod+shift+z"; `mod` is Ctrl or Command. With Alt it names nothing. */
export function keysOf(event: KeyboardEvent): string {
  const { ctrlKey, metaKey, shiftKey, altKey } = event;
  const pressed = typedKey(event).toLowerCase();
  if (altKey) return "";
  return ctrlKey || metaKey ? `mod+${shiftKey ? "shift+" : ""}${pressed}` : pressed;
}

/** Whether the key goes into a field, or to a handle that is moved by keys, and not to a command. */
export const isTyping = ({ target }: KeyboardEvent): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('input:not([type="checkbox"]), textarea, select, [role="separator"]'));
