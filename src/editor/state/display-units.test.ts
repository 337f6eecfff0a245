/*
 * Checks that lengths are converted before rounding: 0.5 mm is 0.0197 in, which one decimal would
 * show as 0.
 */
import { expect, test } from "vitest";
import { sizeText } from "./display-units.ts";

test.each([
  ["mm", "40 × 25.4 × 0.5 mm"],
  ["cm", "4 × 2.5 × 0.1 cm"],
  ["in", "1.6 × 1 × 0.0197 in"],
] as const)("a part's size is read with the unit of its numbers: %s", (unit, text) => {
  expect(sizeText([40, 25.4, 0.5], { unit, precision: 1 })).toBe(text);
});
