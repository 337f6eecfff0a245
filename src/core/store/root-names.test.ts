import { expect, test } from "vitest";
import { uniqueRootName } from "./root-names.ts";

test.each([
  [" Držák ", [], "Držák"],
  ["Držák", ["držák"], "Držák(1)"],
  ["Držák(1)", ["Držák(1)"], "Držák(2)"],
  ["(3)", ["(3)"], "(3)(1)"],
  ["", ["Nový projekt"], "Nový projekt(1)"],
  ["x".repeat(120), ["x".repeat(100)], `${"x".repeat(97)}(1)`],
])("%s beside %s becomes %s", (wanted, existing, name) => {
  expect(uniqueRootName(wanted, existing)).toBe(name);
});
