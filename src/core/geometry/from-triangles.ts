import type { Vec3 } from "../model/types.ts";
import { distinctRows, snapToGrid } from "./distinct-rows.ts";
import { type Face, PolyMesh, polygonNormal } from "./poly-mesh.ts";
import { isConvex } from "./triangulate.ts";
import { dot } from "./vectors.ts";

/** Triangles whose unit normals agree this well lie in one plane. */
const COPLANAR = 0.99999;

/** Welds a list of loose triangles (nine numbers each) into a mesh and joins flat pairs of them into quads. */
export function fromTriangles(positions: ArrayLike<number>, tolerance = 0.00001): PolyMesh {
  const { numberOf, firstRow } = distinctRows(snapToGrid(positions, tolerance), 3);
  const verts = Array.from(
    firstRow,
    (corner): Vec3 => [positions[3 * corner]!, positions[3 * corner + 1]!, positions[3 * corner + 2]!],
  );
  const triangles: Face[] = [];
  for (let i = 0; i < numberOf.length; i += 3) {
    const [a, b, c] = [numberOf[i]!, numberOf[i + 1]!, numberOf[i + 2]!];
    if (a !== b && b !== c && c !== a) triangles.push([a, b, c]);
  }
  return new PolyMesh(verts, mergeCoplanarPairs(verts, triangles));
}

/** The quads come first, in the order of the edges that vanished; the triangles that found no partner follow. */
function mergeCoplanarPairs(verts: readonly Vec3[], triangles: readonly Face[]): Face[] {
  const normals = triangles.map((triangle) => polygonNormal(verts, triangle));
  const merged = new Uint8Array(triangles.length);
  const quads: Face[] = [];
  for (const [side, otherSide] of sharedSides(triangles)) {
    const first = Math.floor(side / 3);
    const second = Math.floor(otherSide / 3);
    if (merged[first] || merged[second] || dot(normals[first]!, normals[second]!) < COPLANAR) continue;
    const quad = [
      corner(triangles, first, side + 2),
      corner(triangles, first, side),
      corner(triangles, second, otherSide + 2),
      corner(triangles, first, side + 1),
    ];
    if (!isConvex(verts, quad)) continue;
    merged[first] = merged[second] = 1;
    quads.push(quad);
  }
  return [...quads, ...triangles.filter((_, index) => !merged[index])];
}

const corner = (triangles: readonly Face[], triangle: number, side: number): number => triangles[triangle]![side % 3]!;

/** Pairs of sides that make up one edge, where exactly two triangles meet. A triangle's sides are 3 × its number + 0, 1, 2. */
function sharedSides(triangles: readonly Face[]): [number, number][] {
  const ends = new Float64Array(triangles.length * 6);
  triangles.forEach((triangle, index) => {
    for (let i = 0; i < 3; i++) {
      const [from, to] = [triangle[i]!, triangle[(i + 1) % 3]!];
      ends[6 * index + 2 * i] = Math.min(from, to);
      ends[6 * index + 2 * i + 1] = Math.max(from, to);
    }
  });
  const { numberOf, firstRow } = distinctRows(ends, 2);
  const uses = new Uint8Array(firstRow.length);
  const lastSide = new Uint32Array(firstRow.length);
  numberOf.forEach((edge, side) => {
    uses[edge] = Math.min(3, uses[edge]! + 1);
    lastSide[edge] = side;
  });
  const pairs: [number, number][] = [];
  firstRow.forEach((side, edge) => {
    if (uses[edge] === 2) pairs.push([side, lastSide[edge]!]);
  });
  return pairs;
}
