/*
 * Checks the gizmo's arithmetic with plain rays and one sample part, without a canvas or camera.
 * The first two tests turn rays into distances and angles, the others turn a hand's distance into
 * a new position, rotation or size.
 */
import { Ray, Vector3 } from "three";
import { expect, test } from "vitest";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { Transform } from "../state/transform-rules.ts";
import { axisParameter, continued, pulled, ringAngle, snapped } from "./gizmo-math.ts";

const box = sampleBody({ size: [40, 40, 40], pos: [0, 20, 0], rot: [0, 350, -350] });
/**
 * A ray through both points; the difference is normalized because it serves as a direction.
 */
const ray = (from: [number, number, number], to: [number, number, number]) =>
  new Ray(new Vector3(...from), new Vector3(...to).sub(new Vector3(...from)).normalize());
const X = new Vector3(1, 0, 0);
const Y = new Vector3(0, 1, 0);

test("a hand on an arrow goes as far as the ray through it passes the axis", () => {
  const origin = new Vector3(0, 20, 0);
  expect(axisParameter(ray([30, 100, 200], [30, 20, 0]), origin, X)).toBeCloseTo(30);
  expect(axisParameter(ray([200, 20, 0], [0, 20, 0]), origin, X), "seen from its end").toBe(0);
});

test("a hand on a ring goes on past half a turn", () => {
  const origin = new Vector3();
  // A ray straight down meets the ring's plane at (x, z) itself. NaN makes a missing angle fail
  // the comparison.
  const angleAt = (x: number, z: number) => ringAngle(ray([x, 100, z], [x, 0, z]), origin, Y) ?? Number.NaN;
  const turn = (from: number, to: number) => continued(to, from) - from;
  // About Y, from Z towards X.
  expect(turn(angleAt(0, 10), angleAt(10, 10))).toBeCloseTo(45);
  // A sideways step of a fifth of the radius turns by atan(1/5), about 11.31 degrees, from each
  // quarter. At [0, -10] the raw angle leaps between 180 and -180, which continued has to bridge.
  for (const [x, z] of [
    [10, 0],
    [-10, 0],
    [0, -10],
    [0, 10],
  ] as const) {
    expect(turn(angleAt(x, z), angleAt(x + z / 5, z - x / 5))).toBeCloseTo(11.31, 1);
  }
  expect(ringAngle(ray([0, 5, 0], [9, 5, 9]), origin, Y), "along the ring").toBeUndefined();
});

// In the fifth row the hand's 6 mm doubles to 12, snaps to 10 and makes 40 into 50. The third and
// last rows run into the limits of 5000 and 1.
test.each<[what: Transform, axis: 0 | 1 | 2, hand: number, step: number, expected: readonly number[]]>([
  ["pos", 0, 12, 5, [10, 20, 0]],
  ["pos", 1, 12.3456, 0, [0, 32.35, 0]],
  ["pos", 2, 1e5, 1, [0, 20, 5000]],
  ["rot", 1, 32, 15, [0, 20, -350]],
  ["size", 0, 6, 5, [50, 40, 40]],
  ["size", 0, -90, 1, [1, 40, 40]],
])("%s on axis %i by a hand that went %d with the step %d", (what, axis, hand, step, expected) => {
  const direction = new Vector3().setComponent(axis, 1);
  expect(pulled(box, { what, axis, direction, by: snapped(what, hand, step) })).toEqual(expected);
});

test("a handle that was only touched changes nothing, not even by rounding", () => {
  // Rounding to two decimals would make 1.23 of this; toBe asks for the very same array back.
  const body = { ...box, pos: [1.23456, 0, 0] } as const;
  expect(pulled(body, { what: "pos", axis: 0, direction: X, by: 0 })).toBe(body.pos);
});
