/** STL files as tests and benchmarks need them. */
import { box, looseTriangles } from "../../core/geometry/mesh-samples.ts";
import { perAxis } from "../../core/model/axes.ts";
import type { Vec3 } from "../../core/model/types.ts";

export type Triangle = readonly [Vec3, Vec3, Vec3];

/**
 * A header beyond 80 bytes would have its end overwritten by the triangle count, and one longer
 * than the whole buffer throws.
 */
export function binarySTL(triangles: readonly Triangle[], header = ""): ArrayBuffer {
  const buffer = new ArrayBuffer(84 + triangles.length * 50);
  new Uint8Array(buffer).set(new TextEncoder().encode(header));
  const view = new DataView(buffer);
  view.setUint32(80, triangles.length, true);
  triangles.forEach((triangle, i) => {
    // 96 is the 84 bytes before the first triangle plus 12 for its normal, which stays zero like
    // the 2 bytes that end each record. The second triangle's corners therefore start at 146.
    for (const [at, value] of triangle.flat().entries()) view.setFloat32(96 + i * 50 + at * 4, value, true);
  });
  return buffer;
}

export const textSTL = (triangles: readonly Triangle[], name = "part") =>
  [`solid ${name}`, ...triangles.map(facet), `endsolid ${name}\n`].join("\n");

export const facet = (triangle: readonly Vec3[]) =>
  [
    "facet normal 0 0 0",
    "outer loop",
    ...triangle.map((corner) => `vertex ${corner.join(" ")}`),
    "endloop",
    "endfacet",
  ].join("\n");

/** The twelve triangles of a box. */
export function boxTriangles(min: Vec3, max: Vec3): Triangle[] {
  const [x, y, z] = max.map((end, axis) => end - min[axis]!);
  // The sample box lies around zero, so each number moves by the middle of min and max on its own
  // axis.
  const numbers = looseTriangles(box(x, y, z)).map((value, i) => value + (min[i % 3]! + max[i % 3]!) / 2);
  const corner = (from: number) => perAxis((axis) => numbers[from + axis]!);
  // A triangle takes nine numbers, three for each corner: the second one has its corners at 9, 12
  // and 15.
  return Array.from({ length: 12 }, (_, i) => [corner(i * 9), corner(i * 9 + 3), corner(i * 9 + 6)]);
}
