import { expect, test } from "vitest";
import { plainNumber } from "./typed-number.ts";

test.each([
  [",", "."],
  ["62,5", "62.5"],
  ["62.5", "62.5"],
  ["1 234,5", "1234.5"],
  ["1.234,5", "1234.5"],
  ["1,234.5", "1234.5"],
  ["1,234,567", "1234567"],
  ["−3,5 ", "-3.5"],
  ["-", "-"],
])("%j is typed as %j", (typed, plain) => {
  expect(plainNumber(typed)).toBe(plain);
});
