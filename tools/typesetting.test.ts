/*
 * Pins which spaces typeset joins: those within a large number and before its mm, not those of a
 * drawn path.
 */
import { expect, test } from "vitest";
import { typeset } from "./typesetting.ts";

test.each([
  ["Zadej 1 až 1 000 mm.", "Zadej 1 až 1_000_mm."],
  ["Nejvýše 200 000 trojúhelníků", "Nejvýše 200_000 trojúhelníků"],
  ["Šířka 1 104 mm · výška 128 mm", "Šířka 1_104_mm · výška 128 mm"],
  ['<path d="M28 146H232V104 92"/>', '<path d="M28 146H232V104 92"/>'],
])("%s breaks between its words only", (text, lines) => {
  // A no-break space looks like a plain one, hence the underscore.
  expect(typeset(text).replaceAll("\u00A0", "_")).toBe(lines);
});
