import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DOCUMENT_NUMBERS } from "../model/record-joins.ts";
import { addNumbers, givenNumbers, keepNumbers } from "./given-numbers.ts";
import { writeSettingRecords } from "./shared-settings.ts";

beforeEach(() => {
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
});
afterEach(() => vi.unstubAllGlobals());

test("a restored backup, of the workshop or of everything, gives no number out again", () => {
  const paper = { number: "FA-2030-007", at: "2030" };
  keepNumbers({ counters: { "FA-2030": 7 }, papers: { a: paper } });
  addNumbers({ counters: { "FA-2030": 3, "NA-2030": 1 }, papers: { b: { ...paper, number: "FA-2030-003" } } });
  writeSettingRecords([{ key: DOCUMENT_NUMBERS, value: { "FA-2030": 2, "ZF-2030": 4 } }]);
  const { counters, papers } = givenNumbers();
  expect(counters).toEqual({ "FA-2030": 7, "NA-2030": 1, "ZF-2030": 4 });
  expect(Object.keys(papers).sort()).toEqual(["a", "b"]);
});
