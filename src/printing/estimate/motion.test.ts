import { expect, test } from "vitest";
import { junctionV2, polylineTime, segTime, straightTime } from "./motion.ts";

test.each([
  ["at one speed", segTime(50, 100, 1000, 500, 100, 100), 0.5],
  ["from rest to rest, too short for the full speed", segTime(10, 100, 1000, 500, 0, 0), 0.2449],
  ["entered faster than allowed", segTime(50, 100, 1000, 500, 300, 100), 0.5],
  ["of no length", segTime(0, 100, 1000, 500, 0, 0), 0],
])("a segment %s", (_, time, expected) => expect(time).toBeCloseTo(expected, 4));

test("corners are passed the slower the sharper they are", () => {
  expect(junctionV2(1, 0, 1, 0, 10_000, 9)).toBe(1e12);
  expect(junctionV2(1, 0, 0, 1, 10_000, 9)).toBeCloseTo(81);
  expect(junctionV2(1, 0, -1, 0, 10_000, 9)).toBeLessThan(0.1);
});

test("a path takes longer for its corners, and no longer for points that cut its sides", () => {
  const time = (...points: number[]) => polylineTime(points, 100, 1000, 500, 9);
  const straight = time(0, 0, 20, 0);
  expect(straight).toBeCloseTo(straightTime(20, 100, 1000, 500));
  expect(time(0, 0, 5, 0, 5, 0, 12, 0, 20, 0)).toBeCloseTo(straight, 2);
  expect(time(0, 0, 10, 0, 10, 10)).toBeGreaterThan(straight * 1.2);
  expect(time(0, 0, 0, 0)).toBe(0);
});

test("each segment of a path may have a speed of its own", () => {
  const path = [0, 0, 50, 0, 100, 0];
  const times: number[] = [];
  const total = polylineTime(path, [100, 50], 10_000, 5000, 9, times);
  expect(total).toBeCloseTo(0.5 + 1, 1);
  expect(times.map((time) => Math.round(time * 10))).toEqual([5, 10]);
});
