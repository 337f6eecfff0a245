/*
 * Checks `turnedAbout` by the angles it writes and by where the part's up direction ends.
 */
import { Euler, MathUtils, Vector3 } from "three";
import { expect, test } from "vitest";
import { mapped } from "../../core/model/axes.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { turnedAbout } from "./turns.ts";

const upOf = (rot: Vec3) => new Vector3(0, 1, 0).applyEuler(new Euler(...mapped(rot, MathUtils.degToRad)));

// Exact equality matters: read back from a quaternion, a turn of 120 about the middle axis would
// be 180, 60, 180.
test("a turn only adds to its own angle wherever that says the same", () => {
  expect(turnedAbout([0, 0, 0], 1, 120)).toEqual([0, 120, 0]);
  expect(turnedAbout([0, 350, 0], 1, 30)).toEqual([0, 20, 0]);
  expect(turnedAbout([0, -350, 0], 1, -30)).toEqual([0, -20, 0]);
  const own = new Vector3(0, 0, 1).applyEuler(new Euler(0.5, 0.5, 0));
  expect(turnedAbout(mapped([0.5, 0.5, 0], MathUtils.radToDeg), 2, 15, own)[2], "about the part's own axis").toBe(15);
});

test("a tilted part turns on the bed, and does not roll", () => {
  const tilted: Vec3 = [90, 0, 30];
  const turned = turnedAbout(tilted, 1, 40);
  expect(upOf(turned).y).toBeCloseTo(upOf(tilted).y);
  expect(upOf(turned).angleTo(upOf(tilted))).toBeGreaterThan(0.5);
  const back = turnedAbout(turned, 1, -40);
  for (const axis of [0, 1, 2] as const) expect(back[axis]).toBeCloseTo(tilted[axis], 4);
});
