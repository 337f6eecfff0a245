import { Box3, type BufferGeometry, Float32BufferAttribute, type Matrix4, Vector3 } from "three";
import { carriedShare, type Ground } from "./ground.ts";

type Rgb = readonly [number, number, number];

const SAFE: Rgb = [0.18, 0.83, 0.75];
const WARNING: Rgb = [0.96, 0.62, 0.04];
const CRITICAL: Rgb = [0.94, 0.27, 0.27];
const THIN: Rgb = [0.66, 0.33, 0.97];

/** Sines of 45° and 55° from the vertical: from there on a face hangs over air, and needs supports. */
// biome-ignore lint/suspicious/noApproximativeNumericConstant: rounded, so that a face of exactly 45° counts.
const WARNING_SLOPE = -0.707;
const CRITICAL_SLOPE = -0.819;
const MIN_AREA = 1e-8;
/** A wall of exactly 0.8 mm is thick enough, wherever rounding puts its sides. */
const MIN_WALL = 0.8 - 1e-5;
/** What faces down this close above the bed rests on it. */
const BED_TOLERANCE = 0.35;

export interface PrintAnalysis {
  /** A copy without index, coloured by printability. */
  readonly geometry: BufferGeometry;
  readonly stats: PrintStats;
}

export interface PrintStats {
  readonly totalTris: number;
  readonly critTris: number;
  readonly warnTris: number;
  readonly isThinBody: boolean;
}

/**
 * Paints a body by how well it prints as it stands in the world: safe, borderline, in need of supports, or too thin. What lies
 * on the bed or on one of the grounds doesn't hang.
 */
export function buildPrintAnalysisGeometry(
  source: BufferGeometry,
  world: Matrix4,
  floor = 0,
  grounds: readonly Ground[] = [],
): PrintAnalysis {
  const geometry = source.index ? source.toNonIndexed() : source.clone();
  const position = geometry.getAttribute("position");
  const colors = new Float32Array(position.count * 3);
  const minDim = smallestExtent(geometry, world);
  const isThinBody = minDim > 0 && minDim < MIN_WALL;
  const count = { total: 0, critical: 0, warning: 0 };
  const [a, b, c, normal] = [new Vector3(), new Vector3(), new Vector3(), new Vector3()];

  for (let i = 0; i < position.count; i += 3) {
    a.fromBufferAttribute(position, i).applyMatrix4(world);
    b.fromBufferAttribute(position, i + 1).applyMatrix4(world);
    c.fromBufferAttribute(position, i + 2).applyMatrix4(world);
    const height = (a.y + b.y + c.y) / 3;
    normal.crossVectors(b.sub(a), c.sub(a));
    const length = normal.length();
    let color = SAFE;
    if (length / 2 >= MIN_AREA) {
      const slope = normal.y / length;
      const onBed = height <= floor + BED_TOLERANCE && slope < -0.9;
      count.total++;
      if (isThinBody) color = THIN;
      else if (!onBed && slope <= WARNING_SLOPE && carriedShare([...a, ...b.add(a), ...c.add(a)], 0, grounds) < 0.5) {
        const kind = slope <= CRITICAL_SLOPE ? "critical" : "warning";
        color = kind === "critical" ? CRITICAL : WARNING;
        count[kind]++;
      }
    }
    for (let corner = 0; corner < 3; corner++) colors.set(color, (i + corner) * 3);
  }

  geometry.setAttribute("color", new Float32BufferAttribute(colors, 3));
  geometry.computeVertexNormals();
  return {
    geometry,
    stats: {
      totalTris: count.total,
      critTris: count.critical,
      warnTris: count.warning,
      isThinBody,
    },
  };
}

function smallestExtent(geometry: BufferGeometry, world: Matrix4): number {
  const position = geometry.getAttribute("position");
  const box = new Box3();
  const point = new Vector3();
  for (let i = 0; i < position.count; i++)
    box.expandByPoint(point.fromBufferAttribute(position, i).applyMatrix4(world));
  return Math.min(...box.getSize(point).toArray());
}
