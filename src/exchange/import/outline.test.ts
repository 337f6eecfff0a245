/*
 * Checks how outlines are taken from DXF and SVG and how they are then thinned out and centred.
 * The DXF files are built from rows of group codes and values, and the SVG shapes from plain
 * attribute tables, so no browser document is needed. Curves come back as many points, so most of
 * those cases compare only the width and height of the result.
 */
import { expect, test } from "vitest";
import type { Vec2 } from "../../core/model/types.ts";
import { outlineFromDXF } from "./dxf-outline.ts";
import { normalizeOutline, simplify } from "./outline.ts";
import { loopsOf, pathOf, unitOf } from "./svg-outline.ts";

/**
 * A DXF is a flat list in which a code and its value take a line each; code 0 starts a new entity.
 */
const dxf = (...rows: (string | number)[]) => [...rows, 0, "EOF"].join("\r\n");
/**
 * Codes 10 and 20 hold the start of the line, 11 and 21 its end.
 */
const line = (x1: number, y1: number, x2: number, y2: number) => [0, "LINE", 10, x1, 20, y1, 11, x2, 21, y2];
const circle = (count: number, radius: number) =>
  Array.from({ length: count }, (_, i): Vec2 => {
    const angle = (2 * Math.PI * i) / count;
    return [radius * Math.cos(angle), radius * Math.sin(angle)];
  });

test("a DXF gives its largest closed shape, with y downwards", () => {
  // The sides are out of order and some run backwards, so they form a loop only if they are joined
  // by their end points.
  const square = [...line(0, 0, 4, 0), ...line(0, 4, 0, 0), ...line(4, 0, 4, 4), ...line(0, 4, 4, 4)];
  // y points up in a DXF and down in an outline, so the corner 4, 4 becomes 4, −4.
  const corners = [
    [0, 0],
    [4, 0],
    [4, -4],
    [0, -4],
  ];
  // Its area is about 3.14 against 16 for the square. It comes first in the file, so the square
  // has to win by size and not by order.
  const small = [0, "CIRCLE", 10, 5, 20, 5, 40, 1];
  expect(outlineFromDXF(dxf(...small, ...square))).toMatchObject({ points: corners, mm: true });

  const polyline = corners.flatMap(([x = 0, y = 0]) => [10, x, 20, -y]);
  expect(outlineFromDXF(dxf(0, "LWPOLYLINE", 90, 4, ...polyline)).points).toEqual(corners);
  const vertices = corners.flatMap(([x = 0, y = 0]) => [0, "VERTEX", 10, x, 20, -y]);
  expect(outlineFromDXF(dxf(0, "POLYLINE", ...vertices, 0, "SEQEND")).points).toEqual(corners);
  expect(outlineFromDXF(dxf(...small)).points).toHaveLength(64);

  const broken = [0, "LWPOLYLINE", 10, "x", 20, 0, 10, 9, 20, 0, 10, 9, 20, 9];
  // In turn: no content at all, two lines that leave the shape open, and a polyline whose first x
  // isn't a number.
  for (const nothing of ["", dxf(...line(0, 0, 4, 0), ...line(4, 0, 4, 4)), dxf(...broken)]) {
    expect(() => outlineFromDXF(nothing)).toThrow("V DXF jsem nenašel uzavřený obrys");
  }
});

test("an outline keeps the points that make its shape, as many as can be worked with", () => {
  const round = simplify(circle(1500, 40), 150);
  expect(round.length).toBeLessThanOrEqual(150);
  expect(round.length).toBeGreaterThan(30);
  // The second point lies only 0.001 off a straight side and the last repeats the first, so both
  // have to go.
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
  expect(simplify(sides.slice(0, 2))).toEqual(sides.slice(0, 2));
});

test("an outline lies around the middle, in its own size or as wide as asked", () => {
  const points: Vec2[] = [
    [10, 10],
    [30, 10],
    [30, 20],
  ];
  // The box runs from 10 to 30 and from 10 to 20, so its middle 20, 15 moves to zero.
  expect(normalizeOutline(points)).toEqual([
    [-10, -5],
    [10, -5],
    [10, 5],
  ]);
  // The width of 20 becomes 50, and the factor 2.5 applies to the height too: −5 turns into −12.5.
  expect(normalizeOutline(points, 50)).toEqual([
    [-25, -12.5],
    [25, -12.5],
    [25, 12.5],
  ]);
});

/**
 * Width and height, rounded to hundredths so that tiny errors of arcs and rotations don't matter.
 */
const sizeOf = (points: readonly Vec2[]) =>
  ([0, 1] as const).map((axis) => {
    const values = points.map((point) => point[axis]);
    return Math.round(100 * (Math.max(...values) - Math.min(...values))) / 100;
  });

test("a DXF has its true size: in its unit, with scaled blocks and rounded corners, or says that it may not", () => {
  const header = (unit: number) => [0, "SECTION", 2, "HEADER", 9, "$INSUNITS", 70, unit, 0, "ENDSEC"];
  const round = [0, "CIRCLE", 10, 0, 20, 0, 40, 1];
  const inches = outlineFromDXF(dxf(...header(1), ...round));
  // A radius of 1 inch is a diameter of 2 × 25.4 = 50.8 mm.
  expect([sizeOf(inches.points), inches.isGuess]).toEqual([[50.8, 50.8], undefined]);
  expect(outlineFromDXF(dxf(...header(0), ...round)).isGuess).toBe(true);

  const block = [0, "BLOCK", 2, "part", ...round, 0, "ENDBLK"];
  // The circle is 2 across. Scaled by 3 and 2 it is 6 × 4, and the turn by 90° makes that 4 × 6.
  const insert = [0, "INSERT", 2, "part", 10, 5, 20, 5, 41, 3, 42, 2, 50, 90];
  expect(sizeOf(outlineFromDXF(dxf(...block, ...insert)).points)).toEqual([4, 6]);

  // A slot of 30 × 10: two straight sides, two half circles.
  const slot = [10, 0, 20, 0, 10, 20, 20, 0, 42, 1, 10, 20, 20, 10, 10, 0, 20, 10, 42, 1];
  // Code 42 is the bulge of the side that follows, and 1 means a half circle. Its radius of 5 adds
  // 5 at either end of the straight 20.
  expect(sizeOf(outlineFromDXF(dxf(0, "LWPOLYLINE", ...slot)).points)).toEqual([30, 10]);
  // The remainder keeps the end angle below 360: an arc from 270 ends at 90 and so passes through
  // zero.
  const half = (x: number, from: number) => [0, "ARC", 10, x, 20, 5, 40, 5, 50, from, 51, (from + 180) % 360];
  const sides = [...line(0, 0, 20, 0), ...line(0, 10, 20, 10)];
  expect(sizeOf(outlineFromDXF(dxf(...half(20, 270), ...sides, ...half(0, 90))).points)).toEqual([30, 10]);
});

// Each row gives a shape, its attributes, its transform and the size of every loop expected. The
// ellipse is 16 × 4 and stands upright after its turn; a negative radius and a path with a fault
// before it closes give no loop.
test.each<[string, Record<string, string>, string, number[][]]>([
  [
    "path",
    { d: "M0 0h40v20H0z M10 5v10h20V5z" },
    "",
    [
      [40, 20],
      [20, 10],
    ],
  ],
  ["path", { d: "M0,0a5 5 0 0110 0 5 5 0 01-10 0z" }, "", [[10, 10]]],
  ["rect", { width: "30", height: "10", rx: "3" }, "translate(5 5) scale(2)", [[60, 20]]],
  ["ellipse", { cx: "4", rx: "8", ry: "2" }, "rotate(90)", [[4, 16]]],
  ["polygon", { points: "0,0 5,0 5,5" }, "scale(2) translate(9)", [[10, 10]]],
  ["circle", { r: "-1" }, "", []],
  ["path", { d: "M0 0h40 oops" }, "", []],
])("the loops of a %s: %j", (shape, attributes, transform, sizes) => {
  expect(
    loopsOf(
      pathOf(shape, (name) => attributes[name] ?? null),
      transform,
    ).map(sizeOf),
  ).toEqual(sizes);
});

// The unit is the width in mm divided by the width of the view box: 2in is 50.8 mm, and over 2
// units that makes 25.4. Pixels and percentages say nothing of the true size, so they give
// undefined.
test.each([
  ["2in", "0 0 2 1", 25.4],
  [" 5cm ", "0,0,100,100", 0.5],
  ["80mm", "-10 0 40 40", 2],
  ["300px", "0 0 300 100", undefined],
  ["100%", null, undefined],
])("a unit of an SVG %s wide that shows %j is %s mm", (width, viewBox, unit) => {
  expect(unitOf(width, viewBox)).toBe(unit);
});
