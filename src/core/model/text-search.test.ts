import { expect, test } from "vitest";
import { fold, matchesQuery } from "./text-search.ts";

test.each([
  [undefined, ""],
  [0, ""],
  ["Straße", "strasse"],
  ["Łódź", "lodz"],
  [" PLA+ (Silk) – Žlutá ", "pla silk zluta"],
])("%s folds to «%s»", (text, folded) => expect(fold(text)).toBe(folded));

test("a search needs every word, in any order and inside words, and an empty one finds everything", () => {
  expect(matchesQuery("cerna pla", "PLA", ["Černá", undefined])).toBe(true);
  expect(matchesQuery("pla", "Plastic")).toBe(true);
  expect(matchesQuery("pla petg", "PLA")).toBe(false);
  expect(matchesQuery(" – ", undefined)).toBe(true);
  expect(matchesQuery("a", undefined, [])).toBe(false);
});
