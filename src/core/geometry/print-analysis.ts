import { BufferAttribute, type BufferGeometry } from "three";
import type { Ground } from "./ground.ts";

type Rgb = readonly [number, number, number];

const SAFE: Rgb = [0.18, 0.83, 0.75];
const WARNING: Rgb = [0.96, 0.62, 0.04];
const CRITICAL: Rgb = [0.94, 0.27, 0.27];
const THIN: Rgb = [0.66, 0.33, 0.97];

/** Sine of 45° from the vertical: what hangs less isn't looked at. */
// biome-ignore lint/suspicious/noApproximativeNumericConstant: rounded, so that a face of exactly 45° counts.
const HANGING = -0.707;
/** Sine of 55° from the vertical: from there on a face hangs a lot. */
const CRITICAL_SLOPE = -0.819;
/** A wall of exactly 0.8 mm is thick enough, wherever rounding puts its sides. */
const MIN_WALL = 0.8 - 1e-5;
/** What faces down this close above the bed rests on it. */
const BED_TOLERANCE = 0.35;
const MIN_AREA = 1e-8;

export interface PrintAnalysis {
  /** A copy without index, coloured by printability. */
  readonly geometry: BufferGeometry;
  /** Paints what hangs above the bed and above the other parts below it. */
  paint(floor: number, others: readonly Ground[]): PrintStats;
}

export interface PrintStats {
  readonly totalTris: number;
  readonly critTris: number;
  readonly warnTris: number;
  readonly isThinBody: boolean;
}

/**
 * Looks at a body as it stands in the world, where `ground` holds it: how well each face prints, safe, borderline, in need of
 * supports, or too thin.
 */
export function buildPrintAnalysisGeometry(source: BufferGeometry, ground: Ground): PrintAnalysis {
  const geometry = source.index ? source.toNonIndexed() : source.clone();
  geometry.computeVertexNormals();
  const minDim = Math.min(...ground.extent.map(([least, most]) => most - least));
  const isThinBody = minDim > 0 && minDim < MIN_WALL;
  const { count: totalTris, undersides } = surfaceWithUndersides(ground.corners);
  const colors = new BufferAttribute(new Float32Array(ground.corners.length), 3);
  const whole = isThinBody ? THIN : SAFE;
  for (let i = 0; i < colors.array.length; i++) colors.array[i] = whole[i % 3]!;
  geometry.setAttribute("color", colors);

  return {
    geometry,
    paint(floor, others) {
      const count = { critical: 0, warning: 0 };
      for (const { at, middle, slope } of isThinBody ? [] : undersides) {
        const onBed = middle <= floor + BED_TOLERANCE && slope < -0.9;
        const isSafe = onBed || ground.isCarried(at, others);
        const kind = slope <= CRITICAL_SLOPE ? "critical" : "warning";
        if (!isSafe) count[kind]++;
        const color = isSafe ? SAFE : { critical: CRITICAL, warning: WARNING }[kind];
        for (let corner = 0; corner < 9; corner += 3) colors.array.set(color, at + corner);
      }
      colors.needsUpdate = true;
      return { totalTris, critTris: count.critical, warnTris: count.warning, isThinBody };
    },
  };
}

/** `c` holds nine numbers for each triangle, with Y up. Those without an area don't count. */
function surfaceWithUndersides(c: ArrayLike<number>) {
  /** `at` is where the numbers of a triangle begin; a slope of -1 faces straight down. */
  const undersides: { at: number; slope: number; middle: number }[] = [];
  let count = 0;
  for (let at = 0; at < c.length; at += 9) {
    const [ax, ay, az] = [c[at + 3]! - c[at]!, c[at + 4]! - c[at + 1]!, c[at + 5]! - c[at + 2]!];
    const [bx, by, bz] = [c[at + 6]! - c[at]!, c[at + 7]! - c[at + 1]!, c[at + 8]! - c[at + 2]!];
    const [x, y, z] = [ay * bz - az * by, az * bx - ax * bz, ax * by - ay * bx];
    const length = Math.sqrt(x * x + y * y + z * z);
    if (length / 2 < MIN_AREA) continue;
    count++;
    const slope = y / length;
    if (slope <= HANGING) undersides.push({ at, slope, middle: (c[at + 1]! + c[at + 4]! + c[at + 7]!) / 3 });
  }
  return { count, undersides };
}
