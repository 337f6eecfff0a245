import { expect, test } from "vitest";
import type { Vec2 } from "../../../core/model/types.ts";
import { type Pixels, straighten, straightenedSize } from "./straightened-pixels.ts";

/** Every pixel says where it is: its column in red, its row in green. */
function map(width: number, height: number): Pixels {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let at = 0; at < width * height; at++) data.set([at % width, Math.floor(at / width), 0, 255], 4 * at);
  return { data, width, height };
}

test("a surface seen at an angle is filled from between its corners", () => {
  const photo = map(201, 101);
  // A trapezoid whose far side looks half as long.
  const corners: Vec2[] = [
    [0.25, 0.2],
    [0.75, 0.2],
    [1, 0.8],
    [0, 0.8],
  ];
  const size = { width: 151, height: 79 };
  const result = { data: new Uint8ClampedArray(size.width * size.height * 4), ...size };
  straighten(photo, corners, result);
  const at = (column: number, row: number) => [...result.data.slice(4 * (row * size.width + column)).slice(0, 2)];
  expect(at(0, 0)).toEqual([50, 20]);
  expect(at(150, 0)).toEqual([150, 20]);
  expect(at(150, 78)).toEqual([200, 80]);
  // The middle of the far half is nearer to the far side on the photo than the middle between the sides.
  const [column, row] = at(75, 39) as [number, number];
  expect(column).toBe(100);
  expect(row).toBeLessThan(45);
});

test.each([
  [0, 0, 0.75],
  [25, 0, 0.68],
  [25, 15, 0.85],
  [40, 30, 0.75],
])("a sheet of 60 × 40 mm keeps its shape, tilted by %d° and turned by %d°, with a lens of %d", (tilt, turn, lens) => {
  const photo = { width: 4000, height: 3000 };
  const [a, b] = [(tilt * Math.PI) / 180, (turn * Math.PI) / 180];
  const corners = [
    [-30, -20],
    [30, -20],
    [30, 20],
    [-30, 20],
  ].map(([u = 0, v = 0]): Vec2 => {
    const [x, y] = [Math.cos(b) * u - Math.sin(b) * v, Math.sin(b) * u + Math.cos(b) * v];
    const away = 200 + Math.sin(a) * y;
    const focal = lens * photo.width;
    return [0.5 + (focal * x) / away / photo.width, 0.5 + (focal * Math.cos(a) * y) / away / photo.height];
  });
  const { width, height } = straightenedSize(corners, photo);
  expect(Math.abs(width / height / 1.5 - 1)).toBeLessThan(0.025);
  expect(width).toBeLessThanOrEqual(1200);
});
