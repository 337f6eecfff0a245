/** Which keys of a PC run which command: the written form of a key press, and the person's own choice of keys. */

/** A command that can have a key; `key` is the one that it comes with. */
export interface Binding {
  readonly id: string;
  readonly label: string;
  readonly key: string;
}

/** The key of each binding, empty for none. */
export type KeyMap = ReadonlyMap<string, string>;

type KeyPress = Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">;

const NAMES = new Map([
  [" ", "Mezerník"],
  ["Escape", "Esc"],
  ["Delete", "Del"],
  ["ArrowUp", "↑"],
  ["ArrowDown", "↓"],
  ["ArrowLeft", "←"],
  ["ArrowRight", "→"],
]);
const MODIFIERS = ["Control", "Shift", "Alt", "AltGraph", "Meta"];

/**
 * The press as it is written in menus, such as "Ctrl+S"; undefined for a modifier alone. Letters and digits are named by
 * their place on the keyboard, or a Czech one would have no digits.
 */
export function comboOf({ key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyPress): string | undefined {
  if (MODIFIERS.includes(key)) return undefined;
  const place = /^(?:Key([A-Z])|Digit(\d))$/.exec(code);
  const name = place?.[1] ?? place?.[2] ?? NAMES.get(key) ?? (key.length === 1 ? key.toUpperCase() : key);
  // A symbol is typed with or without Shift, depending on the keyboard.
  const isSymbol = name.length === 1 && !/[A-Z\d]/.test(name);
  const held = [(ctrlKey || metaKey) && "Ctrl", altKey && "Alt", shiftKey && !isSymbol && "Shift", name];
  return held.filter(Boolean).join("+");
}

/** The stored keys as they are, clashes included; a binding without a stored key has its own. */
export function readKeyMap(bindings: readonly Binding[], stored: string | null): KeyMap {
  const keys = parse(stored);
  return new Map(
    bindings.map(({ id, key }) => {
      const own = keys[id];
      return [id, typeof own === "string" ? own : key];
    }),
  );
}

export const writeKeyMap = (map: KeyMap): string => JSON.stringify(Object.fromEntries(map));

/** Gives the command a key, which the first other command that had it loses: `robbed` is that one. */
export function withKey(bindings: readonly Binding[], map: KeyMap, id: string, key: string) {
  const robbed = key ? bindings.find((other) => other.id !== id && map.get(other.id) === key) : undefined;
  const next = new Map(map).set(id, key);
  if (robbed) next.set(robbed.id, "");
  return { map: next as KeyMap, robbed };
}

/** Of several commands with the same key the first one has it. */
export const bindingOf = <B extends Binding>(bindings: readonly B[], map: KeyMap, key: string): B | undefined =>
  bindings.find(({ id }) => map.get(id) === key);

function parse(text: string | null): Readonly<Record<string, unknown>> {
  try {
    const stored: unknown = JSON.parse(text ?? "{}");
    return typeof stored === "object" && stored !== null ? (stored as Record<string, unknown>) : {};
  } catch {
    return {};
  }
}
