import { add, cross, dot, length, scaled, subtract, unit } from "../../core/geometry/vectors.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { MeshBody, Vec3 } from "../../core/model/types.ts";
import { finalizeMeshBody } from "./mesh-part.ts";
import { type CurvePoint, smoothCurve } from "./smooth-curve.ts";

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
  const frames = framesAlong(smoothCurve(path, closed, segments), closed);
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

/** Carries a direction along the curve without needless twisting; around a loop it comes back to where it began. */
function framesAlong(curve: readonly CurvePoint[], closed: boolean): Frame[] {
  const first = curve[0]!.tangent;
  const sizes = first.map(Math.abs);
  const least = sizes.lastIndexOf(Math.min(...sizes));
  const seed: Vec3 = [least === 0 ? 1 : 0, least === 1 ? 1 : 0, least === 2 ? 1 : 0];
  const normals = [cross(first, unit(cross(first, seed)))];
  for (let i = 1; i < curve.length; i++) {
    const [before, now] = [curve[i - 1]!.tangent, curve[i]!.tangent];
    normals.push(rotated(normals[i - 1]!, unit(cross(before, now)), angleBetween(before, now)));
  }
  const last = normals.at(-1)!;
  const side = dot(first, cross(normals[0]!, last)) > 0 ? -1 : 1;
  const untwist = closed ? (side * angleBetween(normals[0]!, last)) / (curve.length - 1) : 0;
  return curve.map(({ point, tangent }, i) => {
    const normal = rotated(normals[i]!, tangent, untwist * i);
    return { point, normal, binormal: cross(tangent, normal) };
  });
}

const angleBetween = (a: Vec3, b: Vec3) => Math.acos(Math.max(-1, Math.min(1, dot(a, b))));

/** Turned about a unit axis; without an axis the vector stays. */
function rotated(vector: Vec3, axis: Vec3, angle: number): Vec3 {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  if (!length(axis)) return vector;
  const along = scaled(axis, dot(axis, vector) * (1 - cos));
  return add(add(scaled(vector, cos), scaled(cross(axis, vector), sin)), along);
}
