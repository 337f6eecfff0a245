import { expect, test } from "vitest";
import { COMMANDS } from "../../core/platform/command-table.ts";
import { EDITOR_KEYS } from "../editor-keys.ts";
import { KEYPAD, KEYPAD_VIEWS, keyInForce, BINDINGS as OFFERED } from "./key-bindings.ts";
import { bindingOf, comboOf, readKeyMap, withKey, writeKeyMap } from "./key-map.ts";

const press = (code: string, key: string, held = "") => ({
  code,
  key,
  ctrlKey: held.includes("c"),
  metaKey: held.includes("m"),
  altKey: held.includes("a"),
  shiftKey: held.includes("s"),
});

test.each([
  ["a letter", press("KeyG", "g"), "G"],
  ["Shift with a letter", press("KeyA", "A", "s"), "Shift+A"],
  ["Command counts as Ctrl", press("KeyS", "s", "m"), "Ctrl+S"],
  ["all held, in one order", press("KeyS", "S", "sac"), "Ctrl+Alt+Shift+S"],
  ["the place counts, on a keyboard with Y and Z swapped", press("KeyZ", "y"), "Z"],
  ["the place counts, on a Czech row of digits", press("Digit2", "ě"), "2"],
  ["a symbol has no Shift", press("Slash", "?", "s"), "?"],
  ["a symbol on another key", press("Comma", "?", "s"), "?"],
  ["a letter that no US keyboard has", press("Semicolon", "ů"), "Ů"],
  ["a named key keeps its Shift", press("Tab", "Tab", "s"), "Shift+Tab"],
  ["the space bar", press("Space", " "), "Mezerník"],
  ["Delete", press("Delete", "Delete"), "Del"],
  ["a modifier alone", press("ShiftLeft", "Shift", "s"), undefined],
  ["the right Alt of many keyboards, which comes with Ctrl", press("AltRight", "AltGraph", "ca"), undefined],
])("a key press is written down: %s", (_, event, combo) => {
  expect(comboOf(event)).toBe(combo);
});

test("every key that a menu shows is answered, and none by two commands", () => {
  const keys = OFFERED.flatMap(({ key }) => key || []);
  expect(keys).toEqual([...new Set(keys)]);
  const answered: readonly string[] = [
    ...OFFERED.map(({ command }) => command),
    ...[EDITOR_KEYS, KEYPAD, KEYPAD_VIEWS].flatMap((fixed) => [...fixed.values()]),
  ];
  const shown = Object.entries(COMMANDS).filter(([name, { key }]) => key && !answered.includes(name));
  expect(shown.filter(([, { key }]) => key !== "Esc" && !keys.includes(key!))).toEqual([]);
});

test("a key is shown beside the command that has it now", () => {
  const map = readKeyMap(OFFERED, '{"measure":"Ctrl+D","fit":"","cut":"G"}');
  const shown = (["measure", "duplicate", "fit", "translate", "cut", "undo", "quote", "moreShapes"] as const).map(
    (command) => [command, keyInForce(map, command)],
  );
  expect(Object.fromEntries(shown)).toEqual({
    ...{ measure: "Ctrl+D", duplicate: "", fit: "", translate: "G", cut: "" },
    ...{ undo: "Ctrl+Z", quote: "", moreShapes: "Shift+A" },
  });
});

const BINDINGS = [
  { id: "translate", label: "Nástroj Posun", key: "G" },
  { id: "measure", label: "Měření", key: "M" },
  { id: "quote", label: "Cenová nabídka z modelu", key: "" },
];

test("a key that is taken leaves its other command, and the choice outlasts the page", () => {
  const { map, robbed } = withKey(BINDINGS, readKeyMap(BINDINGS, null), "measure", "G");
  expect(robbed?.label).toBe("Nástroj Posun");
  expect(Object.fromEntries(readKeyMap(BINDINGS, writeKeyMap(map)))).toEqual({
    translate: "",
    measure: "G",
    quote: "",
  });
  expect(withKey(BINDINGS, map, "measure", "G").robbed, "its own key again").toBeUndefined();
  expect(withKey(BINDINGS, map, "measure", "").robbed, "two without a key don't clash").toBeUndefined();
});

test.each([
  ["unreadable", "{", ["G", "M", ""]],
  ["no object", "null", ["G", "M", ""]],
  ["a number and an unknown command", '{"translate":7,"constructor":"G","measure":""}', ["G", "", ""]],
  ["clashes are kept, and the first command has the key", '{"measure":"G","quote":"G"}', ["G", "G", "G"]],
])("stored keys are taken as they are: %s", (_, stored, keys) => {
  const map = readKeyMap(BINDINGS, stored);
  expect([...map.values()]).toEqual(keys);
  expect(bindingOf(BINDINGS, map, "G")?.id).toBe("translate");
});
