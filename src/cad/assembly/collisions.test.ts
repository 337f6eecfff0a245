/*
 * Checks the overlap search and the hinge pivot with 10 mm cubes and one door, whose results can
 * be worked out by hand. The real kernel measures the volumes behind a cache, and a counter inside
 * the cached function tells how often it is really asked. Later assertions in the first test rely
 * on the volumes that its first search left in that cache.
 */
import { expect, test } from "vitest";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { Body, Vec3 } from "../../core/model/types.ts";
import { recipeVolume } from "../kernel/recipe-analyze.ts";
import { loadKernel } from "../kernel/sample-kernel.ts";
import { findCollisions, rememberingVolumes, unmeasured } from "./collisions.ts";
import { type HingePlace, pivotOf } from "./hinge.ts";

const oc = await loadKernel();
const cube = (id: string, x: number, change: Partial<Body> = {}) =>
  sampleBody({ id, size: [10, 10, 10], pos: [x, 5, 0], ...change });

test("parts that overlap are found with the volume they share; a touch, a gap and hidden parts are none", async () => {
  let measured = 0;
  const volumeOf = rememberingVolumes(async (recipe) => {
    measured++;
    return recipeVolume(oc, recipe);
  });
  const turned = cube("turned", 8, { rot: [0, 720, 0] });
  const bodies = [cube("a", 0), turned, cube("touching", 18), cube("apart", 30), cube("hidden", 0, { hidden: true })];
  const mesh = cube("mesh", 0, { type: "mesh" });
  const { hits, checked } = await findCollisions([...bodies, mesh], volumeOf);
  // Near means closer than half the sum of both diagonals, here 17.3 mm: the pairs at 8, 10 and 12
  // mm count, a and touching at 18 mm don't.
  expect(checked).toBe(3);
  expect(hits.map(({ a, b }) => [a.id, b.id])).toEqual([["a", "turned"]]);
  // a ends at x = 5 and turned begins at x = 3, as two whole turns change nothing: 2 × 10 × 10
  // mm³.
  expect(hits[0]!.overlap).toBeCloseTo(200, 6);
  const [bent, mirrored] = [cube("bent", 0, { mods: { bend: 30 } }), cube("mirrored", 90, { mirrorX: true })];
  expect((await findCollisions([bodies[0]!, bent], volumeOf)).checked).toBe(0);
  // The mesh, the bent part and the mirrored one, which is measured itself but without its mirror
  // image.
  expect(unmeasured([...bodies, mesh, bent, mirrored])).toBe(3);

  const asked = measured;
  expect((await findCollisions(bodies, volumeOf, { with: bodies[2]! })).checked).toBe(2);
  expect(measured).toBe(asked);

  // On a hinge only what two parts share is another amount at every angle.
  const { hits: next } = await findCollisions([cube("a", 0), { ...turned, rot: [0, 30, 0] }], volumeOf);
  expect(next).toHaveLength(1);
  // Both cubes are looked up without their moves and are known, so only the new union is measured.
  expect(measured).toBe(asked + 1);
});

test("a hinge sits in the middle of a part, or at the end of its longer side across the axis", () => {
  const door = sampleBody({ size: [40, 10, 20], pos: [0, 5, 0] });
  const places: [number, HingePlace, Vec3][] = [
    [1, "center", [0, 5, 0]],
    [1, "min", [-20, 5, 0]],
    [0, "max", [0, 5, 10]],
  ];
  // Across axis 1 the door is longer in x (40 against 20), so its end lies 20 from the middle;
  // across axis 0 it is longer in z.
  for (const [axis, place, pivot] of places) expect(pivotOf(door, axis, place)).toEqual(pivot);
});
