import { expect, test } from "vitest";
import { entriesOf } from "../../../tools/dictionaries.ts";
import { MENUS } from "../../shells/pc/menu-entries.ts";
import { PRESETS } from "../model/preset-schema.ts";
import { COMMANDS } from "./command-table.ts";

test("every command and shape is called something in English too, also where a Czech word looks like an English one", () => {
  const known = new Set(entriesOf("i18n-en.json").map(({ czech }) => czech));
  const names = Object.values(COMMANDS).flatMap(({ label, keys, rail, shelf, context, insert }) =>
    [label, keys, rail, shelf, context, insert].filter((name) => name !== undefined),
  );
  expect(
    [...MENUS.map(([title]) => title), ...PRESETS.map(({ name }) => name), ...names].filter((name) => !known.has(name)),
  ).toEqual([]);
});
