import { expect, test } from "vitest";
import type { Vec2 } from "../../core/model/types.ts";
import { outlineFromDXF } from "./dxf-outline.ts";
import { normalizeOutline, simplify } from "./outline.ts";
import { pathPieces } from "./path-pieces.ts";
import { withCorners } from "./svg-outline.ts";

const dxf = (...rows: (string | number)[]) => [...rows, 0, "EOF"].join("\r\n");
const line = (x1: number, y1: number, x2: number, y2: number) => [0, "LINE", 10, x1, 20, y1, 11, x2, 21, y2];
const circle = (count: number, radius: number) =>
  Array.from({ length: count }, (_, i): Vec2 => {
    const angle = (2 * Math.PI * i) / count;
    return [radius * Math.cos(angle), radius * Math.sin(angle)];
  });

test("a DXF gives its largest closed shape, with y downwards", () => {
  const square = [...line(0, 0, 4, 0), ...line(0, 4, 0, 0), ...line(4, 0, 4, 4), ...line(0, 4, 4, 4)];
  const corners = [
    [0, 0],
    [4, 0],
    [4, -4],
    [0, -4],
  ];
  const small = [0, "CIRCLE", 10, 5, 20, 5, 40, 1];
  expect(outlineFromDXF(dxf(...small, ...square))).toEqual({ points: corners, mm: true });

  const polyline = corners.flatMap(([x = 0, y = 0]) => [10, x, 20, -y]);
  expect(outlineFromDXF(dxf(0, "LWPOLYLINE", 90, 4, ...polyline)).points).toEqual(corners);
  const vertices = corners.flatMap(([x = 0, y = 0]) => [0, "VERTEX", 10, x, 20, -y]);
  expect(outlineFromDXF(dxf(0, "POLYLINE", ...vertices, 0, "SEQEND")).points).toEqual(corners);
  expect(outlineFromDXF(dxf(...small)).points).toHaveLength(64);

  const broken = [0, "LWPOLYLINE", 10, "x", 20, 0, 10, 9, 20, 0, 10, 9, 20, 9];
  for (const nothing of ["", dxf(...line(0, 0, 4, 0), ...line(4, 0, 4, 4)), dxf(...broken)]) {
    expect(() => outlineFromDXF(nothing)).toThrow("V DXF jsem nenašel uzavřený obrys");
  }
});

test("an outline keeps the points that make its shape, as many as can be worked with", () => {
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
  expect(simplify(sides.slice(0, 2))).toEqual(sides.slice(0, 2));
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
  expect(normalizeOutline(points, 50)).toEqual([
    [-25, -12.5],
    [25, -12.5],
    [25, 12.5],
  ]);
});

test("corners between two samples are found again, and curves stay as they are", () => {
  const [width, height] = [33.3, 17.7];
  const around = 2 * (width + height);
  const count = Math.ceil(around / 0.5);
  const samples = Array.from({ length: count }, (_, i): Vec2 => {
    const way = (i * around) / count;
    if (way < width) return [way, 0];
    if (way < width + height) return [width, way - width];
    if (way < 2 * width + height) return [2 * width + height - way, height];
    return [0, around - way];
  });
  const corners = normalizeOutline(simplify(withCorners(samples, around / count)));
  expect(corners.map((point) => point.map((value) => Math.round(value * 1000) / 1000))).toEqual([
    [-width / 2, -height / 2],
    [width / 2, -height / 2],
    [width / 2, height / 2],
    [-width / 2, height / 2],
  ]);
  for (const radius of [1, 5, 50]) {
    const samples = circle(Math.max(24, Math.ceil(4 * Math.PI * radius)), radius);
    expect(withCorners(samples, (2 * Math.PI * radius) / samples.length)).toEqual(samples);
  }
});

test.each([
  ["m1 2 3 4h5v-6zl7 7s1 1 2 2", ["M1,2l3,4", "M4,6h5", "M9,6v-6", "M9,0L1,2", "M1,2l7,7s1,1,2,2"]],
  ["M0,0a5 5 0 0110 0-1.5-.5 1e1 10 20", ["M0,0a5,5,0,0,1,10,0"]],
  ["M1-1L2.5.5 3", ["M1,-1L2.5,0.5"]],
])("a path is cut into pieces that draw the same, up to its first fault: %s", (path, pieces) => {
  expect(pathPieces(path, 1)).toEqual(pieces);
});
