import { CatmullRomCurve3, Vector3 } from "three";
import { add, length, scaled, subtract } from "../../core/geometry/vectors.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { MeshBody, Vec3 } from "../../core/model/types.ts";
import { finalizeMeshBody } from "./mesh-part.ts";

interface TubeOptions {
  readonly radius?: number;
  /** 0 for a solid rod. */
  readonly wall?: number;
  readonly closed?: boolean;
  /** Pieces along the curve and around it. */
  readonly segments?: number;
  readonly radial?: number;
  readonly name?: string;
}

/** A tube along a smooth curve through the points, lying on the bed. */
export function buildTubeMeshBody(
  points: readonly { x: number; y?: number; z: number }[],
  options: TubeOptions = {},
): MeshBody {
  const { radius = 5, wall = 0, segments = 48, radial = 20, name = "Trubka" } = options;
  const drawn = points.map(({ x, y = 0, z }): Vec3 => [x, y, z]);
  // A point pressed twice is one point.
  const path = drawn.filter((point, i) => (!i && !options.closed) || !isSame(point, drawn.at(i - 1)!));
  if (path.length < 2) throw new Refusal("Nakresli alespoň 2 body křivky.");
  if (!(radius >= 0.8 && radius <= 80)) throw new Refusal("Poloměr trubky musí být od 0,8 do 80 mm.");
  if (wall < 0 || (wall > 0 && wall >= radius - 0.4)) throw new Refusal("Stěna musí být menší než poloměr trubky.");

  // A way there and back is no loop.
  const closed = options.closed === true && path.length > 2;
  const frames = framesAlong(path, closed, segments);
  const triangles: number[] = [];
  const emit = (...corners: Vec3[]) => {
    for (const corner of corners) triangles.push(...corner);
  };
  const around = Array.from({ length: radial }, (_, j) => j);
  const next = (j: number) => (j + 1) % radial;

  /** The wall at this distance from the curve; the bore's wall faces inwards. */
  function rings(distance: number, inwards: boolean): Vec3[][] {
    const circles = frames.map((frame) => around.map((j) => onCircle(frame, distance, (2 * Math.PI * j) / radial)));
    for (let i = 0; i < segments; i++) {
      // A loop ends on its first ring itself, or rounding would leave a gap.
      const [here, there] = [circles[i]!, circles[closed ? (i + 1) % segments : i + 1]!];
      for (const j of around) {
        const [a, b, c, d] = [here[j]!, there[j]!, there[next(j)]!, here[next(j)]!];
        if (inwards) emit(a, d, b, b, d, c);
        else emit(a, b, d, b, c, d);
      }
    }
    return circles;
  }

  const outer = rings(radius, false);
  const inner = wall > 0 ? rings(radius - wall, true) : frames.map(({ point }) => around.map(() => point));
  if (!closed) {
    const ends = [
      { edge: outer[0]!, middle: inner[0]!, turn: (a: Vec3, b: Vec3, c: Vec3) => emit(a, b, c) },
      { edge: outer[segments]!, middle: inner[segments]!, turn: (a: Vec3, b: Vec3, c: Vec3) => emit(a, c, b) },
    ];
    for (const { edge, middle, turn } of ends) {
      for (const j of around) {
        turn(edge[j]!, edge[next(j)]!, middle[next(j)]!);
        if (wall > 0) turn(edge[j]!, middle[next(j)]!, middle[j]!);
      }
    }
  }
  const lowest = triangles.reduce((low, value, i) => (i % 3 === 1 && value < low ? value : low), Infinity);
  return finalizeMeshBody(
    triangles.map((value, i) => (i % 3 === 1 ? value - lowest : value)),
    { name },
  );
}

const isSame = (a: Vec3, b: Vec3) => length(subtract(a, b)) < 1e-6;

interface Frame {
  readonly point: Vec3;
  readonly normal: Vec3;
  readonly binormal: Vec3;
}

function onCircle({ point, normal, binormal }: Frame, radius: number, angle: number): Vec3 {
  const direction = add(scaled(normal, -Math.cos(angle)), scaled(binormal, Math.sin(angle)));
  return add(point, scaled(direction, radius));
}

const TENSION = 0.45;
/** Straight pieces by which the curve is measured between two points. */
const PIECES = 200;

/** Places along a smooth curve through the points, with equal lengths between them. */
function framesAlong(path: readonly Vec3[], closed: boolean, segments: number): Frame[] {
  const points = path.map((point) => new Vector3(...point));
  const curve = new CatmullRomCurve3(points, closed, "catmullrom", TENSION);
  curve.arcLengthDivisions = PIECES * path.length;
  const { normals, binormals } = curve.computeFrenetFrames(segments, closed);
  return curve.getSpacedPoints(segments).map((point, i) => {
    // Where the curve turns back on itself it has no direction of its own.
    if (!binormals[i]!.lengthSq()) binormals[i]!.copy(binormals[i - 1]!);
    return { point: point.toArray(), normal: normals[i]!.toArray(), binormal: binormals[i]!.toArray() };
  });
}
