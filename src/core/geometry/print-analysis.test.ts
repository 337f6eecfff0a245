/*
 * Checks the triangle counts of the print analysis on boxes whose slopes and gaps are known. Each
 * shape is placed by a matrix, its world corners become the ground, and painting with the floor at
 * 0 gives the counts.
 */
import { BoxGeometry, BufferGeometry, Float32BufferAttribute, Matrix4 } from "three";
import { expect, test } from "vitest";
import { type Ground, groundOf } from "./ground.ts";
import { buildPrintAnalysisGeometry } from "./print-analysis.ts";

const lifted = (height: number) => new Matrix4().makeTranslation(0, height, 0);
/**
 * Both branches make a copy, so the matrix never moves the shape itself and a test can place one
 * shape several times.
 */
const cornersOf = (shape: BufferGeometry, world: Matrix4) =>
  (shape.index ? shape.toNonIndexed() : shape.clone()).applyMatrix4(world).getAttribute("position").array;
const paint = (shape: BufferGeometry, world: Matrix4, others: readonly Ground[] = []) =>
  buildPrintAnalysisGeometry(shape, groundOf(cornersOf(shape, world))).paint(0, others);
/**
 * At 50° one side faces down with a slope of -sin 50° = -0.77, between the two limits, while the
 * former bottom has only -0.64 and isn't looked at. At 60° the side reaches -0.87 and is critical.
 */
const tilted = (degrees: number) => lifted(50).multiply(new Matrix4().makeRotationZ((degrees / 180) * Math.PI));

test.each([
  ["stands on the bed", lifted(5), { critTris: 0, warnTris: 0 }],
  ["hangs 5 mm above the lowest body", lifted(10), { critTris: 2, warnTris: 0 }],
  ["shows a side 50° from the vertical", tilted(50), { critTris: 0, warnTris: 2 }],
  ["shows a side 60° from the vertical", tilted(60), { critTris: 2, warnTris: 0 }],
])("a cube that %s", (_, world, expected) => {
  expect(paint(new BoxGeometry(10, 10, 10), world)).toMatchObject({ totalTris: 12, ...expected });
});

test("a post on a plate doesn't hang, also where both came as one part", () => {
  const plate = cornersOf(new BoxGeometry(40, 10, 40), lifted(5));
  const post = new BoxGeometry(10, 10, 10);
  const both = new BufferGeometry().setAttribute(
    "position",
    new Float32BufferAttribute([...plate, ...cornersOf(post, lifted(15))], 3),
  );
  // The corners are already in world coordinates, hence the identity matrix.
  expect(paint(both, new Matrix4()).critTris).toBe(0);
  expect(paint(post, lifted(15), [groundOf(plate)]).critTris).toBe(0);
  // The plate's top is at 10 and the post's bottom now at 11, so the gap makes its two bottom
  // triangles hang.
  expect(paint(post, lifted(16), [groundOf(plate)]).critTris).toBe(2);
});

test("a plate under 0.8 mm is thin and counts no overhangs", () => {
  const plate = (height: number) => {
    // Scales first, then lifts, so both plates float well above the floor and only thinness can
    // keep the count at zero.
    const world = lifted(3).multiply(new Matrix4().makeScale(10, height, 10));
    return paint(new BoxGeometry(1, 1, 1), world);
  };
  expect(plate(0.5)).toMatchObject({ isThinBody: true, critTris: 0, warnTris: 0 });
  expect(plate(0.8)).toMatchObject({ isThinBody: false, critTris: 2 });
});
