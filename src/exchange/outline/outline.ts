/** Outlines that come from files: the largest of them, with no more points than a person can work with. */
import type { Vec2 } from "../../core/model/types.ts";

export interface ImportedOutline {
  /** In order along the shape, in the file's units; y grows downwards. */
  readonly points: readonly Vec2[];
  /** Whether the numbers are millimetres. */
  readonly mm: boolean;
  /** Why the part may have another size: a clause for the person. */
  readonly doubt?: string | undefined;
  /** Whether the drawing shows nothing else, or only what the doubt names. */
  readonly isAlone: boolean;
}

export function area(points: readonly Vec2[]): number {
  let sum = 0;
  let [x, y] = points.at(-1) ?? [0, 0];
  for (const [nextX, nextY] of points) {
    sum += x * nextY - nextX * y;
    [x, y] = [nextX, nextY];
  }
  return Math.abs(sum) / 2;
}

const FINEST = 0.01;
/**
 * How far beside a straight side the next point of a curve that leaves it has to lie (mm): with closer points the corner
 * between the two would be simplified away, and the side would be a little longer than it was drawn.
 */
export const CURVE_STEP = 3 * FINEST;
const COARSER = 1.6;
const TRIES = 30;

/** Leaves out the points that matter least, by the method of Douglas and Peucker, until at most `max` remain. */
export function simplify(points: readonly Vec2[], max = 150): readonly Vec2[] {
  const weights = weightsOf(points);
  let kept = points;
  let tolerance = FINEST;
  for (let tries = 0; tries < TRIES; tries++) {
    kept = points.filter((_, i) => weights[i]! > tolerance);
    if (kept.length <= max) break;
    tolerance *= COARSER;
  }
  const [first, last] = [kept[0], kept.at(-1)];
  const isClosed = kept.length > 2 && first && last && Math.hypot(first[0] - last[0], first[1] - last[1]) <= 1e-6;
  return isClosed ? kept.slice(0, -1) : kept;
}

/**
 * The tolerance up to which each point stays. Where a run of points is divided doesn't depend on the tolerance, so one
 * division of the outline serves them all.
 */
function weightsOf(points: readonly Vec2[]): Float64Array {
  const weights = new Float64Array(points.length);
  if (!points.length) return weights;
  weights[0] = weights[points.length - 1] = Infinity;
  const runs: [from: number, to: number, weight: number][] = [[0, points.length - 1, Infinity]];
  for (let run = runs.pop(); run; run = runs.pop()) {
    const [from, to, weight] = run;
    const distance = distanceTo(points[from]!, points[to]!);
    let farthest = 0;
    let split = 0;
    for (let i = from + 1; i < to; i++) {
      const away = distance(points[i]!);
      if (away > farthest) [farthest, split] = [away, i];
    }
    if (farthest <= FINEST) continue;
    weights[split] = Math.min(weight, farthest);
    runs.push([from, split, weights[split]!], [split, to, weights[split]!]);
  }
  return weights;
}

/** How far a point lies from the line through two others, or from both when they are one. */
function distanceTo([ax, ay]: Vec2, [bx, by]: Vec2): (point: Vec2) => number {
  const [dx, dy] = [bx - ax, by - ay];
  const length = Math.hypot(dx, dy);
  return length ? ([x, y]) => Math.abs(dx * (y - ay) - dy * (x - ax)) / length : ([x, y]) => Math.hypot(x - ax, y - ay);
}

/** The outline around the middle of the sketch: in its own size, or `width` millimetres wide. */
export function normalizeOutline(points: readonly Vec2[], width?: number): readonly Vec2[] {
  const span = (axis: 0 | 1) => {
    const values = points.map((point) => point[axis]);
    const [min, max] = [Math.min(...values), Math.max(...values)];
    return { middle: (min + max) / 2, length: max - min };
  };
  const [x, y] = [span(0), span(1)];
  const scale = width ? width / x.length : 1;
  return withoutSeam(points.map((point): Vec2 => [(point[0] - x.middle) * scale, (point[1] - y.middle) * scale]));
}

/** The ends of a list outlast every simplifying, but in a closed outline they may lie in the middle of a side. */
function withoutSeam(points: readonly Vec2[]): readonly Vec2[] {
  let outline = points;
  for (const end of [-1, 0]) {
    const [before, point, after] = [end - 1, end, end + 1].map((i) => outline.at(i));
    if (outline.length < 4 || !before || !point || !after) continue;
    if (distanceTo(before, after)(point) <= FINEST) outline = outline.toSpliced(end, 1);
  }
  return outline;
}
