import { hasEntry } from "./number-field.ts";

/** What a key types, but for the row of digits: there its place counts, or a Czech keyboard would have none. */
export const typedKey = ({ key, code }: Pick<KeyboardEvent, "key" | "code">): string =>
  /^Digit(\d)$/.exec(code)?.[1] ?? key;

/** On an Apple keyboard the texts speak of the key that its owner presses for all that is Ctrl elsewhere. */
export const forKeyboard = (text: string, isApple = IS_APPLE): string =>
  isApple ? text.replace(/\bCtrl\b/g, "⌘") : text;
const IS_APPLE = /Mac|iPhone|iPad/.test(globalThis.navigator?.platform);

/** On a Mac a press with Ctrl is the right button's. Firefox says so itself. */
export function followMenuPresses(): void {
  if (!IS_APPLE) return;
  const follow = (event: MouseEvent) => {
    if (event.ctrlKey && event.button === 0) Object.defineProperty(event, "button", { value: 2 });
  };
  for (const type of ["pointerdown", "mousedown"] as const) window.addEventListener(type, follow, { capture: true });
}

/** The pressed keys as one word, such as "mod+shift+z"; `mod` is Ctrl or Command. With Alt it names nothing. */
export function keysOf(event: KeyboardEvent): string {
  const { ctrlKey, metaKey, shiftKey, altKey } = event;
  const pressed = typedKey(event).toLowerCase();
  if (altKey) return "";
  return ctrlKey || metaKey ? `mod+${shiftKey ? "shift+" : ""}${pressed}` : pressed;
}

const UNDO = /^mod\+(shift\+)?[zy]$/;

/**
 * Whether the key goes into a field, or to a handle that is moved by keys, and not to a command. Undo and redo are the
 * model's wherever the focus is, unless something is half typed.
 */
export function isTyping(event: KeyboardEvent): boolean {
  const { target } = event;
  if (!(target instanceof HTMLElement)) return false;
  if (target.isContentEditable) return true;
  if (UNDO.test(keysOf(event))) return hasEntry(target);
  return target.matches('input:not([type="checkbox"]), textarea, select, [role="separator"]');
}

/**
 * Where a browser or a password manager fills in a field, or somebody picks what is on offer there, an event tells of a key that
 * nobody has pressed. It has no name, and no command is meant.
 */
export function dropUnnamedKeys(): void {
  const follow = (event: Event) => {
    if (!(event instanceof KeyboardEvent)) event.stopImmediatePropagation();
  };
  for (const type of ["keydown", "keyup"]) window.addEventListener(type, follow, { capture: true });
}
