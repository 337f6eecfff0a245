import { expect, test } from "vitest";
import { readBindings } from "./bindings.ts";

test("bindings keep their order, and none leads out of the recipe", () => {
  const stored = {
    "3|right.pos.2": "a*2",
    "0|size.1": "b",
    "0|constructor.prototype.x": "1",
    "0|source.__proto__.x": "1",
    "x|size": "1",
    "1|radius": 5,
  };
  expect(readBindings(stored)).toEqual([
    { step: 3, path: "right.pos.2", expression: "a*2" },
    { step: 0, path: "size.1", expression: "b" },
  ]);
  expect(readBindings("0|size")).toEqual([]);
});
