/** Cutting a sculpture off along a plane, with a flat face in place of what was cut away. */
import { type BufferGeometry, Vector3, type Vector3Like } from "three";
import { bounds, distance } from "../model/photo-outline.ts";
import type { Vec2 } from "../model/types.ts";
import { filledOutline, type OutlineEdge } from "./filled-outline.ts";
import { indexedGeometry, sculptArrays } from "./sculpt-geometry.ts";

/** A vertex this near to the plane (of the part's height across it) is moved onto it, so that no slivers arise. */
const ON_PLANE = 1e-5;

/**
 * The surface without all that lies on the side the normal points to; undefined when nothing lies there or too little
 * would remain.
 */
export function trimmedGeometry(
  geometry: BufferGeometry,
  planePoint: Vector3Like,
  planeNormal: Vector3Like,
): BufferGeometry | undefined {
  const { position, index } = sculptArrays(geometry);
  const normal = new Vector3().copy(planeNormal).normalize();
  const point = new Vector3();
  const foot = normal.dot(point.copy(planePoint));
  const heights = Float64Array.from({ length: position.length / 3 }, (_, vertex) => {
    return normal.dot(point.fromArray(position, 3 * vertex)) - foot;
  });
  const [lowest, highest] = heights.reduce(([low, high], height) => [Math.min(low, height), Math.max(high, height)], [
    Infinity,
    -Infinity,
  ] as const);
  const extent = highest - lowest;
  if (highest <= ON_PLANE * extent || -lowest < Math.max(0.5, 0.08 * extent)) return undefined;

  const points = [...position];
  heights.forEach((height, vertex) => {
    if (Math.abs(height) > ON_PLANE * extent) return;
    for (const axis of [0, 1, 2]) points[3 * vertex + axis]! -= height * normal.getComponent(axis);
    heights[vertex] = 0;
  });
  const kept = belowPlane(index, heights, points);
  const cap = flatCap(kept, points, heights, normal);
  return indexedGeometry(withoutUnused(points, [...kept, ...cap]));
}

/** The triangles on the near side; those across the plane end on it. The vertices that this takes are added to `points`. */
function belowPlane(index: Uint32Array, heights: Float64Array, points: number[]): number[] {
  const count = heights.length;
  const crossings = new Map<number, number>();
  const crossing = (from: number, to: number) => {
    const [a, b] = from < to ? [from, to] : [to, from];
    const known = crossings.get(a * count + b);
    if (known !== undefined) return known;
    const share = heights[a]! / (heights[a]! - heights[b]!);
    for (const axis of [0, 1, 2]) {
      points.push(points[3 * a + axis]! + share * (points[3 * b + axis]! - points[3 * a + axis]!));
    }
    const vertex = points.length / 3 - 1;
    crossings.set(a * count + b, vertex);
    return vertex;
  };
  const kept: number[] = [];
  for (let first = 0; first < index.length; first += 3) {
    const corners = [index[first]!, index[first + 1]!, index[first + 2]!];
    if (!corners.some((corner) => heights[corner]! < 0)) continue;
    const outline = corners.flatMap((corner, i) => {
      const next = corners[(i + 1) % 3]!;
      const isCrossed = heights[corner]! * heights[next]! < 0;
      return [...(heights[corner]! <= 0 ? [corner] : []), ...(isCrossed ? [crossing(corner, next)] : [])];
    });
    for (let i = 2; i < outline.length; i++) kept.push(outline[0]!, outline[i - 1]!, outline[i]!);
  }
  return kept;
}

/** Closes the cut. The new face gets vertices of its own as close as those around it, for the next strokes. */
function flatCap(kept: readonly number[], points: number[], heights: Float64Array, normal: Vector3): number[] {
  const isOnPlane = (vertex: number) => vertex >= heights.length || heights[vertex] === 0;
  const rim = new Map<string, [number, number]>();
  for (let i = 0; i < kept.length; i++) {
    const [from, to] = [kept[i]!, kept[i % 3 === 2 ? i - 2 : i + 1]!];
    if (isOnPlane(from) && isOnPlane(to) && !rim.delete(`${to}_${from}`)) rim.set(`${from}_${to}`, [from, to]);
  }
  const u = new Vector3(...(Math.abs(normal.y) < 0.9 ? ([0, 1, 0] as const) : ([1, 0, 0] as const)))
    .cross(normal)
    .normalize();
  const v = new Vector3().crossVectors(normal, u);
  const at = new Vector3();
  const numbers = new Map<number, number>();
  const flat: Vec2[] = [];
  const place = (vertex: number) => {
    const known = numbers.get(vertex);
    if (known !== undefined) return known;
    at.fromArray(points, 3 * vertex);
    numbers.set(vertex, flat.length);
    return flat.push([at.dot(u), at.dot(v)]) - 1;
  };
  const edges = [...rim.values()].map(([from, to]): OutlineEdge => [place(from), place(to)]);
  const vertices = [...numbers.keys()];
  if (!edges.length) return [];

  const foot = at.fromArray(points, 3 * vertices[0]!).dot(normal);
  for (const [x, y] of latticeWithin(flat, edges)) {
    at.copy(u).multiplyScalar(x).addScaledVector(v, y).addScaledVector(normal, foot);
    points.push(at.x, at.y, at.z);
    vertices.push(points.length / 3 - 1);
    flat.push([x, y]);
  }
  return filledOutline(flat, edges)
    .flat()
    .map((corner) => vertices[corner]!);
}

/** Points in even rows over the whole outline, none of them close to its own corners. */
function latticeWithin(flat: readonly Vec2[], edges: readonly OutlineEdge[]): Vec2[] {
  const lengths = edges.map(([a, b]) => distance(flat[a]!, flat[b]!));
  const { x: x0, y: y0, w, h } = bounds(flat);
  // As far apart as the corners on average, but never more than some ten thousand.
  const step = Math.max(lengths.reduce((sum, length) => sum + length, 0) / lengths.length, Math.hypot(w, h) / 120);
  const cell = (x: number, y: number) => `${Math.round(x / step)}_${Math.round(y / step)}`;
  const taken = new Set(flat.map(([x, y]) => cell(x, y)));
  const lattice: Vec2[] = [];
  for (let row = 1; y0 + row * step * 0.866 < y0 + h; row++) {
    for (let x = x0 + (row % 2 ? 0.5 : 1) * step; x < x0 + w; x += step) {
      const y = y0 + row * step * 0.866;
      if (!taken.has(cell(x, y))) lattice.push([x, y]);
    }
  }
  return lattice;
}

function withoutUnused(points: readonly number[], triangles: readonly number[]) {
  const numbers = new Map<number, number>();
  const position: number[] = [];
  const index = Uint32Array.from(triangles, (vertex) => {
    const known = numbers.get(vertex);
    if (known !== undefined) return known;
    position.push(points[3 * vertex]!, points[3 * vertex + 1]!, points[3 * vertex + 2]!);
    numbers.set(vertex, numbers.size);
    return numbers.size - 1;
  });
  return { position: Float64Array.from(position), index };
}
