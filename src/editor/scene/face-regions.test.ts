/*
 * Checks how triangles are grouped into flat regions and how those regions take their colours. A
 * cube with known triangle order gives the expected keys, and loose squares test when neighbours
 * count as joined.
 */
import { BoxGeometry, BufferGeometry, Float32BufferAttribute } from "three";
import { expect, test } from "vitest";
import { sampleBody } from "../../core/model/body-samples.ts";
import { colorGeometry, meshRegions } from "./face-regions.ts";

const cube = new BoxGeometry();

test.each([
  ["an index", cube],
  ["corners of its own for every triangle", cube.toNonIndexed()],
])("the sides of a cube with %s are its regions, named after their first triangle", (_, surface) => {
  expect(meshRegions(surface)).toEqual([0, 2, 4, 6, 8, 10].flatMap((first) => [`m:${first}`, `m:${first}`]));
});

test("flat faces at the same height are two regions unless an edge joins them", () => {
  const square = (x: number) => [x, 0, 0, x, 0, 1, x + 1, 0, 1, x, 0, 0, x + 1, 0, 1, x + 1, 0, 0];
  const regions = (...corners: number[]) =>
    new Set(meshRegions(new BufferGeometry().setAttribute("position", new Float32BufferAttribute(corners, 3)))).size;
  expect(regions(...square(0), ...square(2))).toBe(2);
  // The tiny gap survives the rounding to 32-bit floats, so the corners differ slightly and must
  // still count as one edge.
  expect(regions(...square(0), ...square(1 + 2e-7))).toBe(1);
});

test("a painted region takes its colour, the rest the part's", () => {
  const body = sampleBody({ color: "#000000", faceColors: { "m:2": "#ffffff" } });
  const colors = colorGeometry(cube, body, meshRegions(cube)).getAttribute("color");
  // Three corners a triangle, so `triangle * 3` is its first; red is 1 for white and 0 for black.
  const white = Array.from({ length: 12 }, (_, triangle) => colors.getX(triangle * 3) === 1);
  expect(white.flatMap((isWhite, triangle) => (isWhite ? [triangle] : []))).toEqual([2, 3]);
});
