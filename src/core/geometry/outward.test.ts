/*
 * Turns chosen boxes inside out, alone and nested, and checks by the enclosed volume which shells
 * get turned back.
 */
import { BoxGeometry } from "three";
import { expect, test } from "vitest";
import { volumeInside } from "./enclosure.ts";
import { facingOutwards } from "./outward.ts";

const box = (size: number, x = 0) => [
  ...new BoxGeometry(size, size, size).translate(x, 0, 0).toNonIndexed().getAttribute("position").array,
];
/**
 * Swaps the second and third corner of every triangle, which reverses its winding: place 3 of nine
 * reads from place 6.
 */
const inverted = (corners: number[]) =>
  corners.map((_, i) => corners[i - (i % 9) + [0, 1, 2, 6, 7, 8, 3, 4, 5][i % 9]!]!);

// A hollow counts negative: 1000 - 512 = 488, and a body of 64 inside it makes 552.
test.each([
  ["a body that is inside out", inverted(box(10)), 1000],
  ["one of two bodies", [...box(10), ...inverted(box(10, 20))], 2000],
  ["a hollow body stays hollow", [...box(10), ...inverted(box(8))], 488],
  ["a hollow body that is inside out", inverted([...box(10), ...inverted(box(8))]), 488],
  ["one of two bodies that touch", [...box(10), ...inverted(box(10, 10))], 2000],
  ["one of two bodies that overlap", [...box(10), ...inverted(box(8, -4))], 1512],
  ["a body in a hollow", [...box(10), ...inverted(box(8)), ...inverted(box(4))], 552],
  ["a body beside a hollow one", [...box(10), ...inverted(box(8)), ...inverted(box(10, 20))], 1488],
])("%s", (_, corners, volume) => {
  expect(volumeInside(facingOutwards(Float64Array.from(corners)))).toBeCloseTo(volume);
});

test("an open surface, such as a landscape, stays as it is", () => {
  const rim = [
    [0, 0, 0],
    [0, 0, 10],
    [10, 0, 10],
    [10, 0, 0],
  ];
  // Four triangles from the rim to a middle point, a hill or a pit.
  const surface = (middle: number) =>
    Float64Array.from(rim.flatMap((corner, i) => [...corner, ...rim[(i + 1) % 4]!, 5, middle, 5]));
  // The opening of 100 allows a doubt of about 482, more than either shape encloses.
  for (const middle of [3, -3]) expect(facingOutwards(surface(middle))).toEqual(surface(middle));
});
