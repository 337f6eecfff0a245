import { expect, test } from "vitest";
import { solveLinear } from "../../core/model/linear-equations.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { autoConstraints, constraintBadge, pruneConstraints, type SketchConstraint, solve } from "./constraints.ts";

const rectangle: readonly Vec2[] = [
  [0, 0],
  [60, 0],
  [60, 40],
  [0, 40],
];
const upright = autoConstraints(rectangle);
const heldAtStart = { weights: [1000] };

test("a new length keeps the first point and the directions of the sides", () => {
  expect(upright.map(({ type }) => type)).toEqual(["h", "v", "h", "v"]);
  const { points, ok } = solve(rectangle, [...upright, { type: "len", seg: 0, value: 80 }], heldAtStart);
  expect(ok).toBe(true);
  expect(points).toEqual([
    [0, 0],
    [80, 0],
    [80, 40],
    [0, 40],
  ]);
});

test("relations between sides hold, also of a skewed shape", () => {
  const skewed: readonly Vec2[] = [
    [0, 0],
    [50, 3],
    [61, 44],
    [-7, 38],
  ];
  const { points, ok } = solve(skewed, [
    { type: "par", seg: 2, other: 0 },
    { type: "perp", seg: 1, other: 0 },
    { type: "eq", seg: 1, other: 0 },
    { type: "len", seg: 0, value: 45 },
  ]);
  expect(ok).toBe(true);
  const side = (i: number) => {
    const [a, b] = [points[i]!, points[(i + 1) % 4]!];
    return [b[0] - a[0], b[1] - a[1]] as const;
  };
  const [first, second, third] = [side(0), side(1), side(2)];
  expect(Math.hypot(...first)).toBeCloseTo(45, 2);
  expect(Math.hypot(...second)).toBeCloseTo(45, 2);
  expect(first[0] * second[0] + first[1] * second[1]).toBeCloseTo(0, 1);
  expect(first[0] * third[1] - first[1] * third[0]).toBeCloseTo(0, 1);
});

test("constraints that contradict one another are not solved; meaningless ones are ignored", () => {
  const contradiction: SketchConstraint[] = [
    ...upright,
    { type: "len", seg: 0, value: 80 },
    { type: "eq", seg: 2, other: 0 },
    { type: "len", seg: 2, value: 60 },
  ];
  const result = solve(rectangle, contradiction, heldAtStart);
  expect(result.ok).toBe(false);
  expect(result.error).toBeGreaterThan(1);

  const meaningless: SketchConstraint[] = [
    { type: "par", seg: 1, other: 1 },
    { type: "len", seg: 0, value: 0 },
    { type: "h", seg: 4 },
  ];
  const unrounded: readonly Vec2[] = [...rectangle.slice(1), [0.123456789, 0]];
  expect(solve(unrounded, meaningless)).toEqual({ points: unrounded, ok: true, error: 0 });
});

test("a side of no length doesn't break the solver", () => {
  const collapsed: readonly Vec2[] = [
    [5, 5],
    [5, 5],
    [20, 9],
  ];
  const { points, ok } = solve(collapsed, [
    { type: "par", seg: 1, other: 0 },
    { type: "len", seg: 2, value: 10 },
  ]);
  expect(ok).toBe(true);
  expect(points.flat().every(Number.isFinite)).toBe(true);
});

test("two hundred sides with a dragged corner are solved", () => {
  const steps = Array.from({ length: 200 }, (_, i): Vec2 => {
    const [x, z] =
      i < 100 ? [Math.ceil(i / 2), Math.floor(i / 2)] : [Math.floor((199 - i) / 2), Math.ceil((199 - i) / 2) + 5];
    return [x * 4, z * 4];
  });
  const { ok, points } = solve(steps, [...autoConstraints(steps), { type: "fix", point: 60, at: [131, 118] }], {
    weights: [1000],
    iterations: 30,
  });
  expect(ok).toBe(true);
  expect(points[60]![0]).toBeCloseTo(131, 2);
  expect(points[60]![1]).toBeCloseTo(118, 2);
});

test("equations are solved in any order of rows, and a singular system is recognised", () => {
  const rows = (...values: number[][]) => values.map((row) => Float64Array.from(row));
  expect(solveLinear(rows([0, 2], [4, 1]), Float64Array.of(6, 11))).toEqual(Float64Array.of(2, 3));
  expect(solveLinear(rows([1, 2], [2, 4]), Float64Array.of(1, 2))).toBeUndefined();
});

test("a polygon that is opened or shortened loses the constraints on and against its missing sides", () => {
  const all: SketchConstraint[] = [
    { type: "v", seg: 3 },
    { type: "eq", seg: 0, other: 3 },
    { type: "par", seg: 0, other: 2 },
    { type: "h", seg: 0 },
  ];
  const open = pruneConstraints(all, 4, false);
  expect(open).toEqual(all.slice(2));
  expect(pruneConstraints(open, 3, false)).toEqual(all.slice(3));
  expect(constraintBadge(all, 0)).toBe("=4 ∥3 ═");
});
