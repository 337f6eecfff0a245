import { expect, test } from "vitest";
import { entriesOf } from "../../../tools/dictionaries.ts";
import { MENUS } from "./menu-entries.ts";

test("the menus are whole in English, also where a Czech text looks like an English one", () => {
  const known = new Set(entriesOf("i18n-en.json").map(({ czech }) => czech));
  const labels = MENUS.flatMap(([title, groups]) => [title, ...groups.flat().map(([label]) => label)]);
  expect(labels.filter((label) => !known.has(label))).toEqual([]);
});
