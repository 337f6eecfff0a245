/*
 * Compares creased normals with flat ones on folds and cubes, since both agree exactly when no
 * corner is averaged across an edge.
 */
import { expect, test } from "vitest";
import type { Vec3 } from "../model/types.ts";
import { box, looseTriangles } from "./mesh-samples.ts";
import { creasedNormals, flatNormals } from "./normals.ts";

/** Two squares that meet in the Z axis; the second one rises by `slope` a unit. */
const fold = (slope: number) =>
  Float32Array.of(
    ...[0, 0, 0, 0, 0, 1, -1, 0, 0, -1, 0, 0, 0, 0, 1, -1, 0, 1],
    ...[0, 0, 0, 1, slope, 0, 0, 0, 1, 0, 0, 1, 1, slope, 0, 1, slope, 1],
  );
/**
 * Slope of a fold of that many degrees. rise(50) is about 1.19; a scale of [100, 1, 100] leaves
 * 0.0119, under one degree and so smooth.
 */
const rise = (degrees: number) => Math.tan((degrees * Math.PI) / 180);

// An undefined angle or scale falls back to the defaults: 40 degrees, unscaled.
test.each<[string, Float32Array, angle: number | undefined, scale: Vec3 | undefined, smooth: boolean]>([
  ["a fold of 30 degrees", fold(rise(30)), undefined, undefined, true],
  ["a fold of 50 degrees", fold(rise(50)), undefined, undefined, false],
  ["a fold of 50 degrees at an angle of 60", fold(rise(50)), 60, undefined, true],
  ["a fold that is steep only in the unit box", fold(rise(50)), undefined, [100, 1, 100], true],
  ["a fold that is shallow only in the unit box", fold(rise(5)), undefined, [1, 100, 1], false],
  ["a cube", looseTriangles(box()), undefined, undefined, false],
  ["a cube at exactly its own angle", looseTriangles(box()), 90, undefined, true],
  ["a full fold at 180 degrees", looseTriangles(box(1, 0, 1)), 180, undefined, true],
])("%s: smooth is %5$s", (_, positions, angle, scale, smooth) => {
  // Exact equality works because both paths normalize the same cross products when nothing is
  // blended.
  const same = creasedNormals(positions, angle, scale).every((value, i) => value === flatNormals(positions)[i]);
  expect(same).toBe(!smooth);
});
