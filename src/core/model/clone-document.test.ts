/*
 * Copies a parsed record, changes the copy and looks back at the original.
 */
import { expect, test } from "vitest";
import { cloneDocument } from "./clone-document.ts";

test("a copy is equal, shares no record, and takes over no prototype from a file", () => {
  // JSON.parse makes __proto__ an own key, where an object literal would set the prototype.
  const read = JSON.parse('{"bodies":[{"pos":[1,2,3],"__proto__":{"mods":{"array":{"count":1e9}}}}]}');
  const copy = cloneDocument(read);
  copy.bodies[0].pos[0] = 9;
  expect(read.bodies[0].pos).toEqual([1, 2, 3]);
  expect(copy.bodies[0].mods).toBeUndefined();
  expect(Object.getPrototypeOf(copy.bodies[0])).toBe(Object.prototype);
});
