import { bounds, distance, inside } from "../../core/model/photo-outline.ts";
import type { Vec2 } from "../../core/model/types.ts";

const GRID = 24;
const ALONG_EDGES = 400;

/**
 * At most `count` places for pins, as far from one another as the region allows and never nearer than `spacing`. The
 * region is bounded by closed outlines, those of its openings among them.
 */
export function pinPoints(outlines: readonly (readonly Vec2[])[], count: number, spacing: number): Vec2[] {
  const candidates = pointsInside(outlines);
  if (!candidates.length || count < 1) return [];
  const middle: Vec2 = [average(candidates, 0), average(candidates, 1)];
  const spread = [furthest(candidates, (point) => distance(point, middle)).point];
  while (spread.length < count) {
    const next = furthest(candidates, (point) => Math.min(...spread.map((taken) => distance(point, taken))));
    if (next.distance < spacing) break;
    spread.push(next.point);
  }
  // A single pin holds best in the middle.
  return spread.length > 1 ? spread : [furthest(candidates, (point) => -distance(point, middle)).point];
}

const average = (points: readonly Vec2[], axis: 0 | 1) =>
  points.reduce((sum, point) => sum + point[axis], 0) / points.length;

function furthest(points: readonly Vec2[], from: (point: Vec2) => number) {
  let best = { point: points[0]!, distance: -Infinity };
  for (const point of points) {
    const own = from(point);
    if (own > best.distance) best = { point, distance: own };
  }
  return best;
}

/** Points all over the region, and along its edges, since a thin region may slip through any grid. */
function pointsInside(outlines: readonly (readonly Vec2[])[]): Vec2[] {
  const { x: left, y: low, w, h } = bounds(outlines.flat());
  const found: Vec2[] = [];
  for (let i = 0; i < GRID * GRID; i++) {
    found.push([left + ((i % GRID) + 0.5) * (w / GRID), low + (Math.floor(i / GRID) + 0.5) * (h / GRID)]);
  }
  const sides = outlines.flatMap((outline) => outline.map((from, i): [Vec2, Vec2] => [from, outline.at(i - 1)!]));
  const step = sides.reduce((sum, [from, to]) => sum + distance(from, to), 0) / ALONG_EDGES;
  const inset = Math.max(w, h) * 1e-4;
  for (const [from, to] of sides) {
    const length = distance(from, to);
    const [x, y] = [(to[0] - from[0]) / length, (to[1] - from[1]) / length];
    const steps = Math.ceil(length / step);
    for (let i = 0; i < steps; i++) {
      const at = ((i + 0.5) * length) / steps;
      for (const side of [inset, -inset]) found.push([from[0] + x * at - y * side, from[1] + y * at + x * side]);
    }
  }
  // Within an opening a point lies in two outlines.
  return found.filter((point) => outlines.filter((outline) => inside(point, outline)).length % 2);
}
