/*
 * Checks the geometry of outlines on shapes small enough to work out by hand. Points go straight
 * into the simplifying and centring, a DXF text runs through the whole reading, and SVG shapes
 * come as a plain lookup of lengths, so that no element is needed. Curves are compared by size or
 * area, since their exact points depend on how finely they are divided.
 */
import { expect, test } from "vitest";
import type { Vec2 } from "../../core/model/types.ts";
import { area, normalizeOutline, simplify } from "./outline.ts";
import { readOutline } from "./sketch-outline.ts";
import { hasLength } from "./svg-outline.ts";
import { pathOf, strokesOf } from "./svg-path.ts";

const circle = (count: number, radius: number) =>
  Array.from({ length: count }, (_, i): Vec2 => {
    const angle = (2 * Math.PI * i) / count;
    return [radius * Math.cos(angle), radius * Math.sin(angle)];
  });

test("an outline keeps the points that make its shape, as many as can be worked with", () => {
  // At the first tolerance of 0.01 about 256 points would stay, so it has to grow once, to 0.016,
  // which leaves about 128.
  const round = simplify(circle(1500, 40), 150);
  expect(round.length).toBeLessThanOrEqual(150);
  expect(round.length).toBeGreaterThan(30);
  const sides: Vec2[] = [
    [0, 0],
    [5, 0.001],
    [10, 0],
    [10, 4],
    [0, 4],
    [0, 0],
  ];
  expect(simplify(sides)).toEqual([
    [0, 0],
    [10, 0],
    [10, 4],
    [0, 4],
  ]);
  // Two points are both ends, which outlast any tolerance, and too few to count as closed.
  expect(simplify(sides.slice(0, 2))).toEqual(sides.slice(0, 2));
});

test("an outline with more details than can be worked with tells how far it strays from them", () => {
  const strayed = (teeth: number) => {
    // Four points a tooth, two at radius 30 and two at 33: 30 teeth make 120 points, which all
    // stay, but 40 make 160, over the limit of 150.
    const points = circle(4 * teeth, 30).map(([x, y], i) => (i % 4 < 2 ? [x, y] : [1.1 * x, 1.1 * y]));
    const vertices = points.flatMap(([x, y]) => [10, x, 20, y]);
    return readOutline("kolo.DXF", [0, "LWPOLYLINE", 70, 1, ...vertices, 0, "EOF"].join("\n")).strayed;
  };
  expect(strayed(30)).toBeLessThan(0.01);
  expect(strayed(40)).toBeGreaterThan(0.5);
});

test("an outline lies around the middle, in its own size or as wide as asked", () => {
  const points: Vec2[] = [
    [10, 10],
    [30, 10],
    [30, 20],
  ];
  expect(normalizeOutline(points)).toEqual([
    [-10, -5],
    [10, -5],
    [10, 5],
  ]);
  // The width grows from 20 to 50, so both axes are scaled by 2.5.
  expect(normalizeOutline(points, 50)).toEqual([
    [-25, -12.5],
    [25, -12.5],
    [25, 12.5],
  ]);
});

const sizeOf = (points: readonly Vec2[]) =>
  ([0, 1] as const).map((axis) => {
    const values = points.map((point) => point[axis]);
    return Math.round(100 * (Math.max(...values) - Math.min(...values))) / 100;
  });

test.each<[string, Record<string, number>, number[][]]>([
  ["line", { x2: 5, y2: 3 }, [[5, 3]]],
  ["rect", { width: 30, height: 10, rx: 3 }, [[30, 10]]],
  ["ellipse", { cx: 4, rx: 8, ry: 2 }, [[16, 4]]],
  ["circle", { r: -1 }, []],
])("the size of a %s with %j", (shape, lengths, sizes) => {
  expect(strokesOf(pathOf(shape, (name) => lengths[name] ?? 0))?.map(({ points }) => sizeOf(points))).toEqual(sizes);
});

test("a rectangle is round at all four corners", () => {
  const lengths: Record<string, number> = { width: 30, height: 10, rx: 3 };
  const [rect] = strokesOf(pathOf("rect", (name) => lengths[name] ?? 0)) ?? [];
  // Each round corner takes away about 1.93, so even a single sharp one would miss the tolerance
  // of 0.5.
  expect(area(rect?.points ?? [])).toBeCloseTo(300 - (4 - Math.PI) * 9, 0);
});

test("each part of a path is a shape of its own, and a damaged one is no shape at all", () => {
  const sizes = (path: string) => strokesOf(path)?.map(({ points, isClosed }) => [...sizeOf(points), isClosed]);
  expect(sizes("M0 0h40v20H0z M10 5v10h20V5")).toEqual([
    [40, 20, true],
    [20, 10, false],
  ]);
  // Flags of an arc may be written without a space: "0110" is 0, 1 and 10.
  expect(sizes("M0,0a5 5 0 0110 0 5 5 0 01-10 0z")).toEqual([[10, 10, true]]);
  expect(sizes("M0 0h40 oops")).toBeUndefined();
});

test.each([
  ["2in", "0 0 2 1", true],
  [" 5cm ", "0,0,100,100", true],
  ["300px", "0 0 300 100", false],
  ["80mm", null, false],
  ["100%", "0 0 9 9", false],
])("whether an SVG %s wide that shows %j has a size in the world: %s", (width, viewBox, expected) => {
  expect(hasLength(width, viewBox)).toBe(expected);
});
