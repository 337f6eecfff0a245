import openLibrary from "manifold-3d";
import { BoxGeometry, type BufferGeometry } from "three";
import { expect, test } from "vitest";
import type { EstimateProfile } from "../printing-interface.ts";
import { estimatePrint } from "./print-estimate.ts";
import { KOBRA3V2_PROFILE } from "./profile.ts";

const library = await openLibrary();
library.setup();

const soupOf = (geometry: BufferGeometry) => geometry.toNonIndexed().getAttribute("position").array;
const box = (width: number, height: number, depth = width) => soupOf(new BoxGeometry(width, height, depth));
const estimate = (soup: ArrayLike<number>, overrides: Partial<EstimateProfile> = {}) =>
  estimatePrint(library, soup, { ...KOBRA3V2_PROFILE, ...overrides });

test("a solid block weighs what its volume does", async () => {
  const { grams, meters, layers } = await estimate(box(20, 20), { topLayers: 100 });
  expect(layers).toBe(100);
  // Lines are round at their sides.
  expect(grams / (8 * 1.24)).toBeGreaterThan(0.9);
  expect(grams / (8 * 1.24)).toBeLessThan(1);
  expect(meters).toBeCloseTo(grams / 1.24 / (Math.PI * 0.875 ** 2), 1);
});

test.each([0.3, 0.5, 0.8, 1.3])("a wall of %d mm weighs no more than its volume", async (thickness) => {
  const { grams } = await estimate(box(60, 40, thickness));
  const solid = (60 * 40 * thickness * 1.24) / 1000;
  expect(grams).toBeLessThanOrEqual(solid + 0.01);
  expect(grams).toBeGreaterThan(0.9 * solid);
});

test("ribs that are too thin for a whole line weigh something, too", async () => {
  const ribs = [0, 1, 2, 3].flatMap((i) => [...soupOf(new BoxGeometry(0.4, 10, 40).translate(5 * i, 0, 25))]);
  const { grams } = await estimate([...box(20, 10), ...ribs]);
  const alone = await estimate(box(20, 10));
  expect((grams - alone.grams) / ((4 * 0.4 * 10 * 35 * 1.24) / 1000)).toBeCloseTo(1, 0);
});

test("the layers of a block: solid below and above, walls and sparse infill between them", async () => {
  const progress: number[] = [];
  const result = await estimatePrint(library, box(20, 20), KOBRA3V2_PROFILE, { onProgress: (p) => progress.push(p) });
  const { features, seconds } = result;
  expect(Object.keys(features)).toEqual([
    "Outer wall",
    "Inner wall",
    "Bottom surface",
    "Travel",
    "Internal solid infill",
    "Sparse infill",
    "Internal Bridge",
    "Top surface",
  ]);
  // Four sides less the width of the line, on each layer.
  expect(features["Outer wall"]?.mm).toBeCloseTo(99 * 4 * 19.58 + 4 * 19.5, 0);
  // One layer each of some 18 × 18 mm.
  for (const name of ["Top surface", "Internal Bridge"] as const) {
    expect((features[name]?.mm ?? 0) * 0.42, name).toBeCloseTo(18.5 ** 2, -2);
  }
  const sum = Object.values(features).reduce((total, feature) => total + feature.seconds, 0);
  expect(sum).toBeCloseTo(seconds / KOBRA3V2_PROFILE.timeScale - KOBRA3V2_PROFILE.startSeconds);
  expect(progress).toEqual([0, 0.2, 0.4, 0.6, 0.8]);
});

test("a lid over a hollow is a bridge, and without infill there is none", async () => {
  const hollow = [...box(30, 10), ...soupOf(new BoxGeometry(26, 6, 26).scale(-1, 1, 1))];
  const { features } = await estimate(hollow, { infill: 0 });
  // It is held by 2 mm at each side.
  expect((features.Bridge?.mm ?? 0) * 0.4).toBeCloseTo(22 ** 2, -2);
  expect(features["Sparse infill"]).toBeUndefined();
});

test("more infill takes no less time, and to the full as long as solid layers", async () => {
  const seconds: number[] = [];
  for (const infill of [0.15, 0.3, 0.5, 1]) seconds.push((await estimate(box(40, 10), { infill })).seconds);
  expect(seconds).toEqual(seconds.toSorted((a, b) => a - b));
  const solid = await estimate(box(40, 10), { topLayers: 50 });
  expect(seconds.at(-1)! / solid.seconds).toBeCloseTo(1, 1);
});

test("bodies side by side cost as much as each alone, also when they share a side", async () => {
  const half = await estimate(box(20, 10));
  const apart = await estimate([...box(20, 10), ...soupOf(new BoxGeometry(20, 10, 20).translate(30, 0, 0))]);
  const joined = await estimate([...box(20, 10), ...soupOf(new BoxGeometry(20, 10, 20).translate(20, 0, 0))]);
  const whole = await estimate(box(40, 10, 20));
  expect(apart.grams).toBeCloseTo(2 * half.grams, 1);
  expect(joined.grams).toBeCloseTo(whole.grams, 1);
});

test("short layers are slowed down for cooling", async () => {
  const tower = box(5, 20);
  const quick = await estimate(tower, { slowLayerTime: 0 });
  const cooled = await estimate(tower);
  expect(cooled.seconds).toBeGreaterThan(1.5 * quick.seconds);
  expect(cooled.grams).toBe(quick.grams);
});

test("models that are too flat", async () => {
  expect(await estimate(box(20, 0.1))).toMatchObject({ layers: 1, grams: 0, seconds: expect.closeTo(2.295, 5) });
  await expect(estimate([])).rejects.toThrow("Model nemá výšku.");
  await expect(estimate(box(20, 20), { layerHeight: 0 })).rejects.toThrow("Výška vrstvy");
});
