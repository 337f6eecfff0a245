/*
 * Checks that modifiers without effect drop out of a body's record, and how typed rows are brought
 * into range.
 */
import { expect, test } from "vitest";
import { sampleBody } from "../../core/model/body-samples.ts";
import { arrayFor, withMods, withTaper } from "./modifiers.ts";

const twisted = sampleBody({ mods: { twist: 90, noise: 1 } });

test("a modifier that is off leaves the part, and the last one takes the whole record along", () => {
  expect(withMods(twisted, { twist: 0 }).mods).toEqual({ noise: 1 });
  // An array with a count of 1 is off in spite of its distance, so no key is left.
  expect("mods" in withMods(twisted, { twist: 0, noise: 0, array: { count: 1, dx: 5 } })).toBe(false);
  expect(withTaper(twisted, 0.05).taper).toBe(0.05);
  expect("taper" in withTaper(sampleBody({ taper: 0.3 }), 0)).toBe(false);
});

test("copies without a distance stand side by side", () => {
  // The default step is 1.2 widths: 24 for a width of 20.
  expect(arrayFor(twisted, { count: 3 })).toEqual({ count: 3, dx: 24, dy: 0, dz: 0 });
  // One distance is enough to keep `dx` at 0.
  expect(arrayFor(twisted, { count: 99, dy: -4 })).toEqual({ count: 20, dx: 0, dy: -4, dz: 0 });
  expect(arrayFor(twisted, { count: Number.NaN })).toMatchObject({ count: 1 });
});
