/**
 * The outline that a person draws side by side, and every way to change it. An edit returns a new outline, or refuses with
 * the message to show; the old one never changes.
 */
import { isWithin } from "../../core/model/checks.ts";
import { rounded, toStep } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec2 } from "../../core/model/types.ts";
import {
  autoConstraints,
  type FixedPoint,
  pruneConstraints,
  type Relation,
  type SketchConstraint,
  solve,
} from "./constraints.ts";

/** Seen from above: x leads to the right, z down the screen. Side i leads from point i to the next one. */
export interface Sketch {
  readonly points: readonly Vec2[];
  /** How far the middle of each side is bowed to the right of its direction; a straight side has 0. */
  readonly bulges: readonly number[];
  /** The rounding of the corner at each point. */
  readonly radii: readonly number[];
  readonly constraints: readonly SketchConstraint[];
  readonly closed: boolean;
}

export const EMPTY: Sketch = { points: [], bulges: [], radii: [], constraints: [], closed: false };

const MAX_POINTS = 200;
/** The radians within which a side is taken for a level, upright or diagonal one. */
const CATCH = 0.12;
/** A shorter side has collapsed. */
const SHORTEST = 0.01;
/** The first point stays where it is when the others follow a constraint. */
const HELD_AT_START = [1000];

export const distance = ([ax, az]: Vec2, [bx, bz]: Vec2): number => Math.hypot(bx - ax, bz - az);
export const sideCount = ({ points, closed }: Sketch): number =>
  Math.max(0, closed ? points.length : points.length - 1);
export const sideEnds = ({ points }: Sketch, i: number): [Vec2, Vec2] => [points[i]!, points[(i + 1) % points.length]!];
export const sideLength = (sketch: Sketch, i: number): number => distance(...sideEnds(sketch, i));

/** A closed outline with straight sides, such as one that was read from a file. */
export function fromPoints(points: readonly Vec2[]): Sketch {
  const whole = points.map(([x, z]): Vec2 => [rounded(x, 3), rounded(z, 3)]);
  const zeros = whole.map(() => 0);
  return { points: whole, bulges: zeros, radii: zeros, constraints: autoConstraints(whole), closed: true };
}

interface Placing {
  readonly snap: number;
  /** Any angle, not only the eight main directions. */
  readonly free: boolean;
  /** The outline turns about the line x = 0, which its points catch. */
  readonly revolve: boolean;
}

/** Where a press at `pointer` puts the next point. */
export function nextPoint({ points }: Sketch, pointer: Vec2, { snap, free, revolve }: Placing): Vec2 {
  const last = points.at(-1);
  const onRay = last && !free && alongMainDirection(last, pointer, snap);
  const [x, z] = onRay || pointer.map((value) => toStep(value, snap));
  const caught = revolve && x! < 0 && x! > -3 * snap ? 0 : x!;
  return [rounded(caught, 3), rounded(z!, 3)];
}

function alongMainDirection(from: Vec2, pointer: Vec2, snap: number): Vec2 | undefined {
  const steps = Math.round(distance(from, pointer) / snap);
  const angle = Math.atan2(pointer[1] - from[1], pointer[0] - from[0]);
  const main = toStep(angle, Math.PI / 4);
  // A second press on the same place is no side of one step.
  if (!steps || Math.abs(angle - main) >= CATCH) return undefined;
  return [from[0] + steps * snap * Math.cos(main), from[1] + steps * snap * Math.sin(main)];
}

export function withPoint(sketch: Sketch, point: Vec2): Sketch {
  const last = sketch.points.at(-1);
  if (last && distance(last, point) < 1e-6) return sketch;
  if (sketch.points.length >= MAX_POINTS) throw new Refusal("Nejvýš 200 bodů.");
  return {
    ...sketch,
    points: [...sketch.points, point],
    bulges: [...sketch.bulges, 0],
    radii: [...sketch.radii, 0],
  };
}

export function closed(sketch: Sketch): Sketch {
  const { points, constraints } = sketch;
  const directed = new Set(constraints.filter(({ type }) => type === "h" || type === "v").map(({ seg }) => seg));
  const added = autoConstraints(points).filter(({ seg }) => !directed.has(seg));
  return { ...sketch, closed: true, constraints: [...constraints, ...added] };
}

/** Opens a closed outline, or takes the last point of an open one away. */
export function stepBack(sketch: Sketch): Sketch {
  const { points, bulges, radii, constraints } = sketch;
  const count = sketch.closed ? points.length : Math.max(0, points.length - 1);
  return {
    points: points.slice(0, count),
    bulges: bulges.slice(0, count),
    radii: radii.slice(0, count),
    constraints: pruneConstraints(constraints, count, false),
    closed: false,
  };
}

/** What a person may enter about a side. An empty field is NaN. */
export interface SideValues {
  readonly length: number;
  /** Absent for a straight side. */
  readonly bulge?: number;
  readonly h: boolean;
  readonly v: boolean;
  readonly locked: boolean;
  readonly relation?: Omit<Relation, "seg">;
}

/** The length as the person sees it in the field. */
export const shownLength = (sketch: Sketch, i: number): number => rounded(sideLength(sketch, i), 2);

export function withSide(sketch: Sketch, i: number, values: SideValues): Sketch {
  const { length, bulge } = values;
  if (!isWithin(length, 0.1, 1000)) throw new Refusal("Délka musí být 0,1 až 1 000 mm.");
  if (bulge !== undefined && !isWithin(Math.abs(bulge), 0.05, length / 2 + 1e-9)) {
    throw new Refusal(`Vyboulení oblouku musí být mezi 0,05 a ${oneDecimal(length / 2)} mm.`);
  }
  const sized = sketch.closed
    ? withConstraints(sketch, sideConstraints(sketch, i, values))
    : { ...sketch, points: withLength(sketch, i, length) };
  return { ...sized, bulges: sketch.bulges.with(i, bulge ?? 0) };
}

function sideConstraints(
  sketch: Sketch,
  seg: number,
  { length, h, v, locked, relation }: SideValues,
): SketchConstraint[] {
  if (h && v) throw new Refusal("Strana nemůže být vodorovná i svislá zároveň.");
  const result = sketch.constraints.filter((each) => each.seg !== seg || "other" in each);
  if (h) result.push({ type: "h", seg });
  if (v) result.push({ type: "v", seg });
  // Who types a length means it.
  if (locked || Math.abs(length - shownLength(sketch, seg)) > 1e-6) result.push({ type: "len", seg, value: length });
  if (relation) {
    const apart = Math.abs(relation.other - seg);
    if (relation.type === "par" && (apart === 1 || apart === sideCount(sketch) - 1)) {
      throw new Refusal("Sousední strany nemůžou být rovnoběžné (splynuly by do jedné čáry). Vyber jinou stranu.");
    }
    result.push({ ...relation, seg });
  }
  return result;
}

function withConstraints(sketch: Sketch, constraints: readonly SketchConstraint[]): Sketch {
  const solved = held(sketch, constraints);
  if (!solved) throw new Refusal("Tyhle vazby si odporují (nejde splnit všechny najednou). Nic jsem nezměnil.");
  return { ...solved, constraints };
}

/** The outline with its points where the constraints want them, or undefined when there is no such place. */
function held(
  sketch: Sketch,
  constraints: readonly (SketchConstraint | FixedPoint)[],
  iterations?: number,
): Sketch | undefined {
  const { points, ok } = solve(sketch.points, constraints, {
    weights: HELD_AT_START,
    ...(iterations && { iterations }),
  });
  const solved = { ...sketch, points };
  // A side without length is parallel and upright to everything, but no answer.
  const hasCollapsed = points.some((_, i) => sideLength(solved, i) < SHORTEST && sideLength(sketch, i) >= SHORTEST);
  return ok && !hasCollapsed ? solved : undefined;
}

/** The points of an open outline with another length of one side; what comes after it moves along. */
function withLength({ points }: Sketch, i: number, length: number): readonly Vec2[] {
  const [start, end] = [points[i]!, points[i + 1]!];
  const now = distance(start, end);
  if (now < 1e-9) return points;
  const [dx, dz] = [0, 1].map((axis) => (end[axis]! - start[axis]!) * (length / now - 1)) as [number, number];
  return points.map(([x, z], k) => (k > i ? [rounded(x + dx, 3), rounded(z + dz, 3)] : [rounded(x, 3), rounded(z, 3)]));
}

export function withoutConstraint(sketch: Sketch, constraint: SketchConstraint): Sketch {
  return { ...sketch, constraints: sketch.constraints.filter((each) => each !== constraint) };
}

export function withRounding(sketch: Sketch, corner: number, radius: number): Sketch {
  if (!isWithin(radius, 0, 200)) throw new Refusal("Zaoblení musí být 0 až 200 mm.");
  return { ...sketch, radii: sketch.radii.with(corner, radius) };
}

/** The outline with one corner pulled to `at` and all constraints kept; undefined when they don't allow that. */
export function withCornerAt(sketch: Sketch, point: number, at: Vec2): Sketch | undefined {
  return held(sketch, [...sketch.constraints, { type: "fix", point, at }], 30);
}

/** A length as the drawing shows it: 12,3 or 12. */
export const oneDecimal = (value: number): string => String(rounded(value, 1)).replace(".", ",");
