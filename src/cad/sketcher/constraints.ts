/**
 * Holds a drawn polygon to its constraints: the points move as little as they can, so that one new length doesn't scatter
 * the rest of the shape. Side i joins point i with the next one; the last side of a closed polygon leads back to point 0.
 */
import { isRecord, isVector, isWholeWithin, isWithin } from "../../core/model/checks.ts";
import { solveLinear } from "../../core/model/linear-equations.ts";
import { rounded } from "../../core/model/numbers.ts";
import type { Vec2 } from "../../core/model/types.ts";

/** Ties a side to another one. */
export interface Relation {
  readonly type: "par" | "perp" | "eq";
  readonly seg: number;
  readonly other: number;
}

export type SketchConstraint =
  | { readonly type: "h" | "v"; readonly seg: number }
  | { readonly type: "len"; readonly seg: number; readonly value: number }
  | Relation;

/** Holds a point in place; only while it is being dragged. */
export interface FixedPoint {
  readonly type: "fix";
  readonly point: number;
  readonly at: Vec2;
}

type AnyConstraint = SketchConstraint | FixedPoint;

export const CONSTRAINT_LABELS: Readonly<Record<SketchConstraint["type"], string>> = {
  h: "Vodorovně",
  v: "Svisle",
  len: "Pevná délka",
  par: "Rovnoběžně se stranou",
  perp: "Kolmo na stranu",
  eq: "Stejně dlouhá jako strana",
};

const CONSTRAINT_ICONS: Readonly<Record<SketchConstraint["type"], string>> = {
  h: "═",
  v: "‖",
  len: "🔒",
  par: "∥",
  perp: "⟂",
  eq: "=",
};

interface SolveOptions {
  /** One for each point; the heavier a point, the less it moves. */
  readonly weights?: readonly number[];
  readonly iterations?: number;
  readonly tol?: number;
}

interface Solution {
  readonly points: readonly Vec2[];
  readonly ok: boolean;
  /** The largest residual that is left, in millimetres. */
  readonly error: number;
}

/** All points in one list: x of point k at 2k, its z at 2k + 1. */
type Coordinates = Float64Array;

/** What one coordinate does to the residuals. Every other entry of its column in the Jacobian is 0. */
type Column = readonly { readonly row: number; readonly slope: number }[];

const GOOD_ENOUGH = 0.001;
/** How far a coordinate is moved to see what it does. */
const NUDGE = 0.000001;
const SHORTEST = 1e-9;

export function solve(
  points: readonly Vec2[],
  constraints: readonly AnyConstraint[],
  options: SolveOptions = {},
): Solution {
  const { weights = [], iterations = 60, tol = 0.0001 } = options;
  const active = constraints.filter((constraint) => validConstraint(constraint, points.length));
  if (!active.length) return { points: points.map(([x, z]) => [x, z]), ok: true, error: 0 };

  let at: Coordinates = Float64Array.from(points.flat());
  // How willingly each coordinate moves.
  const ease = Float64Array.from(at, (_, k) => 1 / (weights[k >> 1] || 1) ** 2);
  const touching = constraintsOfPoints(active, points.length);
  let left = residuals(at, active);
  let error = largest(left);
  for (let round = 0; round < iterations && error > tol; round++) {
    const step = smallestStep(jacobian(at, left, touching), left, ease);
    const better = step && damped(at, step, active, error);
    if (!better) break;
    ({ at, left, error } = better);
  }
  return {
    // Adding 0 makes a rounded -0 a plain 0.
    points: points.map((_, i) => [rounded(at[2 * i]!, 4) + 0, rounded(at[2 * i + 1]!, 4) + 0]),
    ok: error <= GOOD_ENOUGH,
    error,
  };
}

/** How far each constraint is from holding, in millimetres: one number each, two for a fixed point. */
function residuals(at: Coordinates, constraints: readonly AnyConstraint[]): number[] {
  return constraints.flatMap((constraint) => residual(at, constraint));
}

function residual(at: Coordinates, constraint: AnyConstraint): number | readonly number[] {
  if (constraint.type === "fix") {
    return constraint.at.map((wanted, axis) => at[2 * constraint.point + axis]! - wanted);
  }
  const [dx, dz] = side(at, constraint.seg);
  switch (constraint.type) {
    case "h":
      return dz;
    case "v":
      return dx;
    case "len":
      return lengthOf(dx, dz) - constraint.value;
  }
  const [ux, uz] = side(at, constraint.other);
  const length = lengthOf(ux, uz);
  switch (constraint.type) {
    case "par":
      return (dx * uz - dz * ux) / length;
    case "perp":
      return (dx * ux + dz * uz) / length;
    case "eq":
      return lengthOf(dx, dz) - length;
  }
}

function side(at: Coordinates, index: number): Vec2 {
  const start = 2 * index;
  const end = (start + 2) % at.length;
  return [at[end]! - at[start]!, at[end + 1]! - at[start + 1]!];
}

const lengthOf = (x: number, z: number): number => Math.hypot(x, z) || SHORTEST;

const largest = (values: readonly number[]): number =>
  values.reduce((most, value) => Math.max(most, Math.abs(value)), 0);

interface Placed {
  readonly constraint: AnyConstraint;
  /** Its first residual. */
  readonly row: number;
}

/** The constraints that notice when a point moves. */
function constraintsOfPoints(constraints: readonly AnyConstraint[], count: number): readonly (readonly Placed[])[] {
  const lists: Placed[][] = Array.from({ length: count }, () => []);
  let row = 0;
  for (const constraint of constraints) {
    for (const point of pointsOf(constraint, count)) lists[point]?.push({ constraint, row });
    row += constraint.type === "fix" ? 2 : 1;
  }
  return lists;
}

function pointsOf(constraint: AnyConstraint, count: number): Set<number> {
  if (constraint.type === "fix") return new Set([constraint.point]);
  const sides = "other" in constraint ? [constraint.seg, constraint.other] : [constraint.seg];
  return new Set(sides.flatMap((index) => [index, (index + 1) % count]));
}

function jacobian(
  at: Coordinates,
  before: readonly number[],
  touching: readonly (readonly Placed[])[],
): readonly Column[] {
  const moved = at.slice();
  return Array.from(at, (value, k) => {
    moved[k] = value + NUDGE;
    const column = touching[k >> 1]!.flatMap(({ constraint, row }) =>
      [residual(moved, constraint)]
        .flat()
        .map((after, i) => ({ row: row + i, slope: (after - before[row + i]!) / NUDGE })),
    );
    moved[k] = value;
    return column.filter(({ slope }) => slope !== 0);
  });
}

/** The lightest movement that would bring every residual to 0, were the constraints straight lines. */
function smallestStep(
  columns: readonly Column[],
  left: readonly number[],
  ease: Float64Array,
): Float64Array | undefined {
  for (let damping = 1e-9, tries = 0; tries < 6; damping *= 1000, tries++) {
    const matrix = left.map((_, i) => {
      const row = new Float64Array(left.length);
      row[i] = damping;
      return row;
    });
    columns.forEach((column, k) => {
      for (const a of column) for (const b of column) matrix[a.row]![b.row]! += a.slope * ease[k]! * b.slope;
    });
    const pull = solveLinear(
      matrix,
      Float64Array.from(left, (value) => -value),
    );
    if (pull) {
      return Float64Array.from(
        columns,
        (column, k) => ease[k]! * column.reduce((sum, { row, slope }) => sum + slope * pull[row]!, 0),
      );
    }
  }
  return undefined;
}

/** The longest share of a step that brings the points closer to a solution. */
function damped(from: Coordinates, step: Float64Array, constraints: readonly AnyConstraint[], error: number) {
  for (let share = 1; share >= 1 / 128; share /= 2) {
    const at = from.map((value, k) => value + share * step[k]!);
    const left = residuals(at, constraints);
    const reached = largest(left);
    if (reached < error) return { at, left, error: reached };
  }
  return undefined;
}

/** Whether a constraint means something in a polygon of `count` points. */
function validConstraint(constraint: unknown, count: number): constraint is AnyConstraint {
  if (!isRecord(constraint) || count < 2) return false;
  const { type, seg, other, value, point, at } = constraint;
  const isIndex = (index: unknown) => isWholeWithin(index, 0, count - 1);
  if (type === "fix") return isIndex(point) && isVector(at, 2, -Infinity, Infinity);
  if (!isIndex(seg)) return false;
  if (type === "h" || type === "v") return true;
  if (type === "len") return isWithin(value, Number.MIN_VALUE, Number.MAX_VALUE);
  return (type === "par" || type === "perp" || type === "eq") && isIndex(other) && other !== seg;
}

const sideCount = (count: number, closed: boolean): number => (closed ? count : count - 1);

/** Sides that were drawn level or upright are meant so. */
export function autoConstraints(points: readonly Vec2[], closed = true): SketchConstraint[] {
  const found: SketchConstraint[] = [];
  for (let seg = 0; seg < sideCount(points.length, closed); seg++) {
    const [start, end] = [points[seg]!, points[(seg + 1) % points.length]!];
    const [dx, dz] = [Math.abs(end[0] - start[0]), Math.abs(end[1] - start[1])];
    if (Math.hypot(dx, dz) < NUDGE) continue;
    if (dz < NUDGE) found.push({ type: "h", seg });
    else if (dx < NUDGE) found.push({ type: "v", seg });
  }
  return found;
}

/** The constraints that are left when a polygon has lost points or its closing side. */
export function pruneConstraints<T extends AnyConstraint>(
  constraints: readonly T[],
  count: number,
  closed: boolean,
): Exclude<T, FixedPoint>[] {
  const sides = sideCount(count, closed);
  return constraints.filter(
    (constraint): constraint is Exclude<T, FixedPoint> =>
      constraint.type !== "fix" && constraint.seg < sides && !("other" in constraint && constraint.other >= sides),
  );
}

/** What the drawing shows at a side, such as "═ ∥3"; other sides are counted from 1. */
export function constraintBadge(constraints: readonly AnyConstraint[], seg: number): string {
  return constraints
    .filter((constraint): constraint is SketchConstraint => constraint.type !== "fix" && constraint.seg === seg)
    .map((constraint) => CONSTRAINT_ICONS[constraint.type] + ("other" in constraint ? constraint.other + 1 : ""))
    .join(" ");
}
