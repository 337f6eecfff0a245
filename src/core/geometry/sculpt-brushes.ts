import { type BufferGeometry, Vector3, type Vector3Like } from "three";
import type { Preferences } from "../model/preferences.ts";
import { applySafeDisplacement, blendWithNeighbours, type DisplacementOptions } from "./safe-displacement.ts";
import type { SculptBrushState } from "./sculpt-brush-state.ts";
import { type SculptArrays, sculptArrays } from "./sculpt-geometry.ts";

export type SurfaceBrush = "raise" | "lower" | "smooth" | "flatten" | "crease" | "inflate";
export type SculptSymmetry = Preferences["sculptSymmetry"];

export interface GrabOptions {
  /** In millimetres. */
  readonly radius: number;
  /** 0 to 1. */
  readonly strength: number;
  readonly symmetry?: SculptSymmetry;
  /** The symmetry "x" for callers that name none. */
  readonly mirror?: boolean;
}

interface BrushOptions extends GrabOptions {
  readonly kind: SurfaceBrush;
}

/** No surface brush moves a vertex further in one dab, as a part of the radius. */
const LONGEST_MOVE = 0.22;
/** A grab may go a little further; a longer step could fold triangles. */
const LONGEST_GRAB = 0.28;
const LEAST_WEIGHT = 1e-6;
const LEAST_MOVE = 1e-7;

/** One place where a stroke works: itself, or one of its symmetry copies. */
interface Sample {
  readonly center: Vector3;
  readonly direction: Vector3;
}

/** A sample of a surface brush, and how far it goes along its direction; below zero into the surface. */
interface Dab extends Sample {
  readonly step: number;
}

interface Vertex {
  readonly point: Vector3;
  readonly normal: Vector3;
  /** Where it wants to go: every sample adds its share here. */
  readonly move: Vector3;
}

interface Brush {
  /** How deep one dab goes at full strength, as a part of the radius. Brushes that only level things have none. */
  readonly depth?: number;
  readonly pressesIn?: true;
  /** Sides that look away from the stroke come along, too. */
  readonly goesRound?: true;
  readonly settling?: DisplacementOptions;
  readonly pull: (vertex: Vertex, dab: Dab, weight: number, options: BrushOptions) => void;
}

const push: Brush["pull"] = ({ move }, { direction, step }, weight) => {
  move.addScaledVector(direction, weight * step);
};

/** A new one also needs its buttons: in `sculpt.html` and, for the shelf, in `quick-tools.html`. */
export const BRUSHES: Record<SurfaceBrush, Brush> = {
  raise: { depth: 0.06, pull: push },
  lower: { depth: 0.07, pressesIn: true, settling: { uniformBackoff: true }, pull: push },
  inflate: {
    depth: 0.05,
    goesRound: true,
    pull({ move, normal }, { step }, weight) {
      move.addScaledVector(normal, weight * step);
    },
  },
  crease: {
    depth: 0.05,
    pressesIn: true,
    settling: { relaxPasses: 1, relaxFactor: 0.12 },
    pull(vertex, dab, weight, options) {
      const pinch = Math.min(0.08, 0.08 * options.strength) * weight;
      vertex.move.addScaledVector(dab.center, pinch).addScaledVector(vertex.point, -pinch);
      push(vertex, dab, weight, options);
    },
  },
  flatten: {
    pull({ move, point }, { center, direction }, weight, { radius, strength }) {
      const longest = LONGEST_MOVE * radius;
      const height = Math.max(-longest, Math.min(longest, point.dot(direction) - center.dot(direction)));
      move.addScaledVector(direction, -height * weight * Math.min(0.55, 0.55 * strength));
    },
  },
  // Where its neighbours draw a vertex can only be told once all affected ones are known.
  smooth: { pull() {} },
};

/** One dab of a surface brush, `direction` being the unit normal at its centre. Tells whether anything moved. */
export function applySculptBrush(
  geometry: BufferGeometry,
  state: SculptBrushState,
  center: Vector3Like,
  direction: Vector3Like,
  options: BrushOptions,
): boolean {
  const { kind, radius, strength } = options;
  const brush = BRUSHES[kind];
  const depth = Math.min(radius * strength * (brush.depth ?? 0), LONGEST_MOVE * radius);
  const dabs = symmetrySamples(center, direction, options).map((sample, i): Dab => {
    if (!brush.pressesIn) return { ...sample, step: depth };
    const isMirrored = i > 0 && Math.abs(center.x) > 1e-6;
    const limit = state.inwardLimit(sample.center, sample.direction, isMirrored, 0.55 * radius);
    return { ...sample, step: -Math.min(depth, limit) };
  });
  if (brush.depth && dabs.every(({ step }) => Math.abs(step) < LEAST_MOVE)) return false;

  const arrays = sculptArrays(geometry);
  const pull: Pull<Dab> = (vertex, dab, near) => {
    const facing = Math.max(0, vertex.normal.dot(dab.direction));
    const weight = near * (brush.goesRound ? 0.25 + 0.75 * facing : facing * facing);
    if (weight < LEAST_WEIGHT) return 0;
    brush.pull(vertex, dab, weight, options);
    return weight;
  };
  const longest = LONGEST_MOVE * radius;
  const affected = planMoves(arrays, state, dabs, pull, { radius, longest, least: kind === "smooth" ? 0 : LEAST_MOVE });
  if (kind === "smooth") planSmoothing(arrays, state, affected, strength);
  return applySafeDisplacement(geometry, state, affected, brush.settling);
}

/** Pulls the surface around a point along with the pointer. Tells whether anything moved. */
export function applyGrabBrush(
  geometry: BufferGeometry,
  state: SculptBrushState,
  grabCenter: Vector3Like,
  stepDelta: Vector3Like,
  options: GrabOptions,
): boolean {
  const step = new Vector3().copy(stepDelta);
  if (step.length() < 1e-6) return false;
  const { radius, strength } = options;
  step.clampLength(0, Math.max(0.2, LONGEST_GRAB * radius));
  const share = Math.min(1, Math.max(0.25, 1.15 * strength));
  const pull: Pull<Sample> = ({ move }, { direction }, near) => {
    move.addScaledVector(direction, near * share);
    return near;
  };
  const affected = planMoves(sculptArrays(geometry), state, symmetrySamples(grabCenter, step, options), pull, {
    radius,
  });
  return applySafeDisplacement(geometry, state, affected, { relaxPasses: 1, relaxFactor: 0.14 });
}

const UP = new Vector3(0, 1, 0);

/** The stroke first, then its copies. Mirror planes and the axis (Y) go through the part's own origin. */
function symmetrySamples(center: Vector3Like, direction: Vector3Like, { symmetry, mirror }: GrabOptions): Sample[] {
  const stroke = { center: new Vector3().copy(center), direction: new Vector3().copy(direction) };
  const copy = (image: (vector: Vector3) => Vector3): Sample => ({
    center: image(stroke.center.clone()),
    direction: image(stroke.direction.clone()),
  });
  const mode = symmetry ?? (mirror ? "x" : "none");
  if (mode === "none") return [stroke];
  if (mode === "x" || mode === "y" || mode === "z") {
    return [stroke, copy((vector) => vector.setComponent("xyz".indexOf(mode), -vector[mode]))];
  }
  const count = Number(mode.slice(1));
  const turns = Array.from({ length: count - 1 }, (_, i) => (2 * Math.PI * (i + 1)) / count);
  return [stroke, ...turns.map((turn) => copy((vector) => vector.applyAxisAngle(UP, turn)))];
}

/** Adds what one sample does to a vertex to its `move`, and gives the weight of it. `near` falls from 1 to 0 at the rim. */
type Pull<S extends Sample> = (vertex: Vertex, sample: S, near: number) => number;

interface Reach {
  readonly radius: number;
  readonly longest?: number;
  readonly least?: number;
}

/**
 * Asks every vertex in reach of a sample how it moves, notes that in the state and gives back those that do. Samples that
 * overlap, as beside the mirror plane, do not add up.
 */
function planMoves<S extends Sample>(
  { position, normal }: SculptArrays,
  state: SculptBrushState,
  samples: readonly S[],
  pull: Pull<S>,
  { radius, longest = Number.POSITIVE_INFINITY, least = LEAST_MOVE }: Reach,
): number[] {
  const affected: number[] = [];
  const vertex: Vertex = { point: new Vector3(), normal: new Vector3(), move: new Vector3() };
  state.strengths.fill(0);
  for (let i = 0; i < position.length; i += 3) {
    let total = 0;
    let largest = 0;
    vertex.point.fromArray(position, i);
    vertex.move.set(0, 0, 0);
    for (const sample of samples) {
      const far = vertex.point.distanceToSquared(sample.center) / (radius * radius);
      if (far >= 1) continue;
      const near = (1 - far) * (1 - far) * (1 - far);
      if (near < LEAST_WEIGHT) continue;
      vertex.normal.fromArray(normal, i);
      const weight = pull(vertex, sample, near);
      total += weight;
      largest = Math.max(largest, weight);
    }
    if (largest < LEAST_WEIGHT) continue;
    vertex.move.multiplyScalar(largest / total);
    if (vertex.move.length() < least) continue;
    vertex.move.clampLength(0, longest).toArray(state.delta, i);
    vertex.point.toArray(state.previous, i);
    state.strengths[i / 3] = 1;
    state.smoothWeights[i / 3] = largest;
    affected.push(i / 3);
  }
  return affected;
}

function planSmoothing(
  arrays: SculptArrays,
  state: SculptBrushState,
  affected: readonly number[],
  strength: number,
): void {
  const { delta, previous, smoothed, smoothWeights } = state;
  blendWithNeighbours(arrays, state, affected, 6, (vertex) => smoothWeights[vertex]! * strength * 0.75);
  for (const vertex of affected) {
    for (let i = 3 * vertex; i < 3 * vertex + 3; i++) delta[i] = smoothed[i]! - previous[i]!;
  }
}
