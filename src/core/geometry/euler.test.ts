/*
 * Turns a body by known angles, has `anglesOf` recover them, and compares where points land,
 * because on end different angles can describe the same turn.
 */
import { expect, test } from "vitest";
import type { Vec3 } from "../model/types.ts";
import { anglesOf } from "./euler.ts";
import { length, subtract, turned } from "./vectors.ts";

test("a body that stands on end, or almost so, is turned exactly as was asked", () => {
  // Offsets up to 1e-8° fall under the on-end limit in `anglesOf`; from 1e-6° on, the general
  // branch answers.
  for (const off of [0, 1e-12, 1e-8, 1e-6, 1e-3, 0.02, 1, 40]) {
    for (const rot of [90 - off, off - 90].map((aboutY): Vec3 => [70, aboutY, -25])) {
      const angles = anglesOf((point) => turned(point, rot));
      const places: Vec3[] = [
        [300, 0, 0],
        [0, 300, 0],
        [0, 0, 300],
      ];
      const gaps = places.map((place) => length(subtract(turned(place, angles), turned(place, rot))));
      expect(Math.max(...gaps), `${off}° off`).toBeLessThan(1e-6);
    }
  }
});
