import type { Vec3 } from "../model/types.ts";
import { edgesOfTriangles, weldTriangles } from "./distinct-rows.ts";
import { type Face, PolyMesh, polygonNormal } from "./poly-mesh.ts";
import { isConvex } from "./triangulate.ts";
import { dot } from "./vectors.ts";

/** Triangles whose unit normals agree this well lie in one plane. */
const COPLANAR = 0.99999;

/** Welds a list of loose triangles (nine numbers each) into a mesh and joins flat pairs of them into quads. */
export function fromTriangles(positions: ArrayLike<number>, tolerance = 0.00001): PolyMesh {
  const { index, firstCorner } = weldTriangles(positions, tolerance);
  const verts = Array.from(
    firstCorner,
    (corner): Vec3 => [positions[3 * corner]!, positions[3 * corner + 1]!, positions[3 * corner + 2]!],
  );
  return new PolyMesh(verts, mergeCoplanarPairs(verts, index));
}

/** The quads come first, in the order of the edges that vanished; the triangles that found no partner follow. */
function mergeCoplanarPairs(verts: readonly Vec3[], index: Uint32Array): Face[] {
  const triangles = Array.from(
    { length: index.length / 3 },
    (_, i): Face => [index[3 * i]!, index[3 * i + 1]!, index[3 * i + 2]!],
  );
  const normals = triangles.map((triangle) => polygonNormal(verts, triangle));
  const merged = new Uint8Array(triangles.length);
  const quads: Face[] = [];
  sharedSides(index).forEach((otherSide, side) => {
    if (otherSide < 0) return;
    const first = Math.floor(side / 3);
    const second = Math.floor(otherSide / 3);
    if (merged[first] || merged[second] || dot(normals[first]!, normals[second]!) < COPLANAR) return;
    const quad = [
      triangles[first]![(side + 2) % 3]!,
      index[side]!,
      triangles[second]![(otherSide + 2) % 3]!,
      triangles[first]![(side + 1) % 3]!,
    ];
    if (!isConvex(verts, quad)) return;
    merged[first] = merged[second] = 1;
    quads.push(quad);
  });
  return [...quads, ...triangles.filter((_, index) => !merged[index])];
}

/**
 * For the first side along every edge where exactly two triangles meet, the other side; −1 for all others. The sides of
 * a triangle have the numbers 3 × its own + 0, 1 and 2.
 */
function sharedSides(index: Uint32Array): Int32Array {
  const { numberOf, firstRow } = edgesOfTriangles(index);
  const uses = new Uint32Array(firstRow.length);
  const others = new Int32Array(numberOf.length).fill(-1);
  numberOf.forEach((edge, side) => {
    uses[edge]!++;
    if (uses[edge]! > 1) others[firstRow[edge]!] = uses[edge] === 2 ? side : -1;
  });
  return others;
}
