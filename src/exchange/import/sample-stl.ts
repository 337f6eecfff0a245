/** STL files as tests and benchmarks need them. */
import type { Vec3 } from "../../core/model/types.ts";

export type Triangle = readonly [Vec3, Vec3, Vec3];

export function binarySTL(triangles: readonly Triangle[], header = ""): ArrayBuffer {
  const buffer = new ArrayBuffer(84 + triangles.length * 50);
  new Uint8Array(buffer).set(new TextEncoder().encode(header));
  const view = new DataView(buffer);
  view.setUint32(80, triangles.length, true);
  triangles.forEach((triangle, i) => {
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
export function boxTriangles([x0, y0, z0]: Vec3, [x1, y1, z1]: Vec3): Triangle[] {
  const at = (corner: number): Vec3 => [corner & 1 ? x1 : x0, corner & 2 ? y1 : y0, corner & 4 ? z1 : z0];
  const sides = [
    [0, 2, 3, 1],
    [4, 5, 7, 6],
    [0, 1, 5, 4],
    [2, 6, 7, 3],
    [0, 4, 6, 2],
    [1, 3, 7, 5],
  ] as const;
  return sides.flatMap(([a, b, c, d]): Triangle[] => [
    [at(a), at(b), at(c)],
    [at(a), at(c), at(d)],
  ]);
}
