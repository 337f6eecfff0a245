import { expect, test } from "vitest";
import { allPapers, doubledPapers, latestPapers, type Paper } from "./papers.ts";

const paper = (number: string, to?: string, at = "2030-01-01"): Paper => ({
  number,
  at,
  ...(to && { issued: { to, on: "1. 1. 2030", said: to } }),
});

test("two devices know together which number is on two documents that have left the house", () => {
  const phone = { a: paper("FA-1", "Anna"), b: paper("FA-2"), c: paper("FA-3", "Cyril") };
  const pc = { b: paper("FA-2", "Bedřich"), d: paper("FA-1", "Dana"), e: paper("FA-3") };
  const both = allPapers(phone, pc);
  expect(both.b?.issued?.to).toBe("Bedřich");
  expect(doubledPapers(both).map((same) => same.map(({ issued }) => issued?.to))).toEqual([["Anna", "Dana"]]);
  expect(allPapers(both, phone)).toBe(both);
});

test("a number that was typed on one device isn't undone by a new document on the other one", () => {
  const pc = { a: paper("FA-1"), b: paper("FA-2") };
  expect(allPapers(pc, { a: paper("FA-77") }, { a: paper("FA-1") })).toEqual({ a: paper("FA-77"), b: paper("FA-2") });
  expect(allPapers({ a: paper("FA-77") }, pc, { a: paper("FA-1") })).toEqual({ a: paper("FA-77"), b: paper("FA-2") });
});

test("the register keeps to the latest documents", () => {
  const days = Array.from({ length: 600 }, (_, day) => [`${day}`, paper("FA", "", String(1000 + day))]);
  const kept = Object.keys(latestPapers(Object.fromEntries(days)));
  expect([kept.length, kept.includes("599"), kept.includes("99")]).toEqual([500, true, false]);
});
