/** The pressed keys as one word, such as "mod+shift+z"; `mod` is Ctrl or Command. With Alt it names nothing. */
export function keysOf({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): string {
  const pressed = key.toLowerCase();
  if (altKey) return "";
  return ctrlKey || metaKey ? `mod+${shiftKey ? "shift+" : ""}${pressed}` : pressed;
}

/** Whether the key goes into a field, or to a handle that is moved by keys, and not to a command. */
export const isTyping = ({ target }: KeyboardEvent): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('input:not([type="checkbox"]), textarea, select, [role="separator"]'));
