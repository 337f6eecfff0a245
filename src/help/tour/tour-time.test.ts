/*
 * Checks that fractions are cut off, minutes carry over, and unusable numbers read as zero.
 */
import { expect, test } from "vitest";
import { tourTime } from "./tour-time.ts";

test.each([
  [7.9, "0:07"],
  [90, "1:30"],
  [Number.NaN, "0:00"],
  [-1, "0:00"],
])("%s s is shown as %s", (seconds, text) => expect(tourTime(seconds)).toBe(text));
