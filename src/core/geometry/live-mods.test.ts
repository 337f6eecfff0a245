/*
 * Runs applyLiveMods over sample solids and judges the triangles it gives back by their number and
 * by whether they weld into a closed mesh. Fixed values of noise3 are checked as well.
 */
import { expect, test } from "vitest";
import type { LiveMods } from "../model/types.ts";
import { applyLiveMods } from "./live-mods.ts";
import { fromTriangles, isClosed } from "./mesh-ops.ts";
import { box, looseTriangles, sphere } from "./mesh-samples.ts";
import { flatNormals } from "./normals.ts";
import { noise3 } from "./value-noise.ts";

const modified = (corners: Float32Array, mods: LiveMods) =>
  applyLiveMods(corners, mods, [20, 10, 40], flatNormals).positions;

test.each<[string, LiveMods, triangles: number]>([
  ["a twist refines a cube", { twist: 90 }, 12_288],
  ["noise refines it further", { noise: 2 }, 49_152],
  ["one step of smoothing", { subdiv: 1 }, 48],
  ["two steps of smoothing", { subdiv: 2 }, 192],
])("%s and it stays closed", (_, mods, triangles) => {
  const positions = modified(looseTriangles(box()), mods);
  // Five splits turn 12 triangles into 12 × 4⁵ = 12,288, with a longest edge of √2 / 32 ≈ 0.044.
  // That is enough for a twist (0.08), but noise asks for 0.04 and so gets a sixth.
  expect(positions.length / 9).toBe(triangles);
  expect(isClosed(fromTriangles(positions))).toBe(true);
});

test("copies share the budget for refinement", () => {
  const positions = modified(looseTriangles(box()), { twist: 90, array: { count: 20, dy: 15 } });
  // Twenty copies leave 120,000 / 20 = 6000 triangles for each, and one more split would make
  // 12,288. The positions hold a single copy.
  expect(positions.length / 9).toBe(3072);
});

test("a mesh that is too large for smoothing still gets the other modifiers", () => {
  const corners = looseTriangles(sphere(64, 32, 0.5));
  expect(modified(corners, { subdiv: 2 })).toEqual(corners);
  expect(modified(corners, { subdiv: 2, twist: 90 })).toEqual(modified(corners, { twist: 90 }));
});

// Noise is worked out anew from the coordinates on each call, so other values here would reshape
// parts.
test("the noise of a stored design looks the same for ever", () => {
  expect(noise3(1, 2, 3)).toBeCloseTo(0.382202742943, 10);
  expect(noise3(-4, 7, -2)).toBeCloseTo(0.913271256702, 10);
  expect(noise3(-12.3, 0.1, 8.9)).toBeCloseTo(0.149941319877, 10);
});
