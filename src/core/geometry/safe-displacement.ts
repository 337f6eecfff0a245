import { type BufferGeometry, Vector3 } from "three";
import { triangleNormal } from "./normals.ts";
import type { SculptBrushState } from "./sculpt-brush-state.ts";
import { refreshSculptGeometry, type SculptArrays, sculptArrays } from "./sculpt-geometry.ts";

const MOST_TRIES = 18;
/** From this try on, vertices that still fold a triangle stay where they were. */
const LAST_HALVING = 9;
const MOST_WHOLE_TRIES = 6;
const LEAST_STRENGTH = 1 / 32;
/** A triangle has folded when its normal, seen along the one it began with, is shorter than this part of it. */
const LEAST_FACING = 0.15;
/** A triangle has torn when its area is more than this many times the one that it began with. */
const MOST_GROWTH = 6;

export interface DisplacementOptions {
  /** How often the moved vertices are evened out afterwards, and how far each time. */
  readonly relaxPasses?: number;
  readonly relaxFactor?: number;
  /** Takes back the whole dab evenly instead of single vertices. */
  readonly uniformBackoff?: boolean;
}

/**
 * Moves the affected vertices by the `delta` of the state, and less far where a triangle would fold over or tear. What
 * cannot be made safe is taken back whole. Tells whether anything moved.
 */
export function applySafeDisplacement(
  geometry: BufferGeometry,
  state: SculptBrushState,
  affected: readonly number[],
  { relaxPasses = 0, relaxFactor = 0.16, uniformBackoff = false }: DisplacementOptions = {},
): boolean {
  const arrays = sculptArrays(geometry);
  const isFolded = foldTest(arrays, state);
  // Triangles that a trim has flattened would otherwise forbid every later dab beside the cut.
  const triangles = trianglesOf(arrays, state, affected).filter((triangle) => !isFolded(triangle));
  for (let pass = 0; pass < (uniformBackoff ? MOST_WHOLE_TRIES : MOST_TRIES); pass++) {
    place(arrays, state, affected);
    const folded = triangles.filter(isFolded);
    if (!folded.length) {
      if (relaxPasses) relax(arrays, state, affected, triangles, relaxPasses, relaxFactor);
      const hasMoved = affected.some((vertex) => !isAtPrevious(arrays, state, vertex));
      if (hasMoved) refreshSculptGeometry(geometry);
      return hasMoved;
    }
    state.constrained.clear();
    for (const triangle of folded) {
      for (let corner = triangle; corner < triangle + 3; corner++) state.constrained.add(arrays.index[corner]!);
    }
    for (const vertex of uniformBackoff ? affected : state.constrained) {
      const strength = state.strengths[vertex]!;
      const isLost = !uniformBackoff && (strength <= LEAST_STRENGTH || pass >= LAST_HALVING);
      state.strengths[vertex] = isLost ? 0 : strength / 2;
    }
  }
  for (const vertex of affected) state.strengths[vertex] = 0;
  place(arrays, state, affected);
  return false;
}

/**
 * Draws every affected vertex towards the middle of its neighbours, by `blendOf` of the way each time. The positions of
 * the whole surface afterwards stand in `smoothed`.
 */
export function blendWithNeighbours(
  { position }: SculptArrays,
  { vertices, smoothed, smoothNext }: SculptBrushState,
  affected: readonly number[],
  passes: number,
  blendOf: (vertex: number) => number,
): void {
  smoothed.set(position);
  for (let pass = 0; pass < passes; pass++) {
    for (const vertex of affected) {
      const first = vertices.start[vertex]!;
      const end = vertices.start[vertex + 1]!;
      const blend = blendOf(vertex);
      for (let axis = 0; axis < 3; axis++) {
        let sum = 0;
        for (let i = first; i < end; i++) sum += smoothed[3 * vertices.items[i]! + axis]!;
        const own = smoothed[3 * vertex + axis]!;
        smoothNext[3 * vertex + axis] = end > first ? own + (sum / (end - first) - own) * blend : own;
      }
    }
    copyVertices(smoothNext, smoothed, affected);
  }
}

/** Evens out the moved vertices, unless that would fold a triangle. */
function relax(
  arrays: SculptArrays,
  state: SculptBrushState,
  affected: readonly number[],
  triangles: readonly number[],
  passes: number,
  factor: number,
): void {
  blendWithNeighbours(arrays, state, affected, passes, (vertex) => factor * state.strengths[vertex]!);
  if (triangles.some(foldTest({ ...arrays, position: state.smoothed }, state))) return;
  copyVertices(state.smoothed, arrays.position, affected);
}

/** Compares a triangle with the one that the state remembers; that one may lie many dabs back. */
function foldTest(
  { position, index }: SculptArrays,
  { initialNormals }: SculptBrushState,
): (triangle: number) => boolean {
  const now = new Vector3();
  const first = new Vector3();
  return (triangle) => {
    triangleNormal(position, index, triangle, now);
    first.fromArray(initialNormals, triangle);
    const size = first.lengthSq();
    return size > 0 && (now.dot(first) < LEAST_FACING * size || now.lengthSq() > MOST_GROWTH ** 2 * size);
  };
}

/** The triangles around the affected vertices, each once: it comes with the lowest of its affected corners. */
function trianglesOf({ index }: SculptArrays, state: SculptBrushState, affected: readonly number[]): number[] {
  const { start, items } = state.incident;
  const triangles: number[] = [];
  for (const vertex of affected) {
    for (let i = start[vertex]!; i < start[vertex + 1]!; i++) {
      const triangle = items[i]!;
      let isFirst = true;
      for (let corner = triangle; corner < triangle + 3; corner++) {
        const other = index[corner]!;
        if (other < vertex && state.strengths[other]!) isFirst = false;
      }
      if (isFirst) triangles.push(triangle);
    }
  }
  return triangles;
}

function place({ position }: SculptArrays, state: SculptBrushState, affected: readonly number[]): void {
  for (const vertex of affected) {
    const strength = state.strengths[vertex]!;
    for (let i = 3 * vertex; i < 3 * vertex + 3; i++) position[i] = state.previous[i]! + state.delta[i]! * strength;
  }
}

function isAtPrevious({ position }: SculptArrays, { previous }: SculptBrushState, vertex: number): boolean {
  const i = 3 * vertex;
  return position[i] === previous[i] && position[i + 1] === previous[i + 1] && position[i + 2] === previous[i + 2];
}

function copyVertices(from: Float32Array, to: Float32Array, vertices: readonly number[]): void {
  for (const vertex of vertices) for (let i = 3 * vertex; i < 3 * vertex + 3; i++) to[i] = from[i]!;
}
