import { BoxGeometry, type BufferGeometry, ConeGeometry, Matrix4, SphereGeometry } from "three";
import { expect, test } from "vitest";
import { buildMesh, csArea, isUprightBetween, polyArea, polyLen, scanLengths, sliceMesh } from "./mesh-slicing.ts";

const soupOf = (geometry: BufferGeometry): number[] => [...geometry.toNonIndexed().getAttribute("position").array];
const box = (size: number, x = 0, y = 0): number[] => soupOf(new BoxGeometry(size, size, size).translate(x, y, 0));
const insideOut = (soup: readonly number[]): number[] => {
  const corners = Array.from({ length: soup.length / 3 }, (_, i) => soup.slice(i * 3, i * 3 + 3));
  return corners.flatMap((_, i) => corners[[0, 2, 1][i % 3]! + i - (i % 3)]!);
};
const cut = (soup: readonly number[], y = 0) => sliceMesh(buildMesh(soup), y);

test.each([
  ["a cube", box(10), [100]],
  ["a hollow cube", [...box(10), ...insideOut(box(8))], [100, -64]],
  ["cubes that overlap", [...box(10), ...box(10, 5)], [100, 100]],
  ["a cube with one side missing", box(10).slice(18), [100]],
  ["a cube with one triangle turned inside out", [...insideOut(box(10).slice(0, 9)), ...box(10).slice(9)], [100]],
  ["a cube that begins in the plane", box(10, 0, 5), []],
  ["a cube that ends in the plane", box(10, 0, -5), [100]],
  ["no triangle", [], []],
])("outlines of %s", (_, soup, areas) => {
  expect(cut(soup).map((loop) => Math.round(polyArea(loop)))).toEqual(areas);
});

test("faces whose common corners lie a little apart enclose the same area", () => {
  let seed = 1;
  const shake = () => {
    seed = (seed * 16_807) % 2_147_483_647;
    return seed / 2_147_483_647 - 0.5;
  };
  for (const gap of [0.00002, 0.01]) {
    const torn = soupOf(new SphereGeometry(10, 48, 24)).map((value) => value + gap * shake());
    for (const height of [0, 0.1, 5.03, 9.8]) {
      const area = csArea(cut(torn, height));
      expect(area / csArea(cut(soupOf(new SphereGeometry(10, 48, 24)), height))).toBeCloseTo(1, 1);
    }
  }
});

test("a surface that encloses nothing is refused, and neither the tip of a cone nor the edge of a roof", () => {
  expect(() => cut(box(10).slice(0, 18))).toThrow("Povrch modelu není uzavřený");
  const cone = soupOf(new ConeGeometry(5, 20, 48));
  expect(csArea(cut(cone, 9.99))).toBeLessThan(0.01);
  const roof = soupOf(new BoxGeometry(20, 10, 10).rotateX(Math.PI / 4));
  for (const shift of [0, 0.00001])
    expect(
      csArea(
        cut(
          roof.map((value, i) => value + shift * (i % 2)),
          Math.SQRT2 * 5 - 0.0002,
        ),
      ),
    ).toBeLessThan(0.1);
});

test("bodies that share a side enclose both areas, however their outlines are joined", () => {
  const loops = cut([...box(10), ...box(10, 10), ...box(10, 20)]);
  expect(csArea(loops)).toBeCloseTo(300);
});

test.each([
  ["a cube", box(10), true],
  [
    "a leaning cube",
    soupOf(new BoxGeometry(10, 10, 10).applyMatrix4(new Matrix4().makeShear(0, 0, 0.01, 0, 0, 0))),
    false,
  ],
  ["a cube on which another one begins", [...box(10), ...box(2, 0, 2)], false],
])("cuts of %s don't change with the height: %s", (_, soup, same) => {
  expect(isUprightBetween(buildMesh(soup), 0, 2)).toBe(same);
});

test("an outline has the length of its sides, a fine ball that of its circle", () => {
  expect(polyLen(cut(box(10))[0]!)).toBeCloseTo(40);
  const [circle, ...more] = cut(soupOf(new SphereGeometry(10, 96, 48)), 0.01);
  expect(more).toEqual([]);
  expect(polyLen(circle!)).toBeCloseTo(2 * Math.PI * 10, 1);
});

test("lines fill an area at their spacing, at any angle, and leave its holes out", () => {
  const loops = cut([...box(10), ...insideOut(box(4))]);
  expect(scanLengths(cut(box(10)), 1, 0)).toEqual(Array(10).fill(10));
  const straight = scanLengths(loops, 1, 0);
  expect(straight).toHaveLength(14);
  for (const angle of [0, Math.PI / 4, 1]) {
    const covered = scanLengths(loops, 0.1, angle).reduce((sum, length) => sum + length, 0) * 0.1;
    expect(covered).toBeCloseTo(84, 0);
  }
  expect(scanLengths([], 1, 0)).toEqual([]);
});
