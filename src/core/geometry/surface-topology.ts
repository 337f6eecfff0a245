import { type DistinctRows, distinctRows, edgesOfTriangles, nextSide, snapToGrid } from "./distinct-rows.ts";
import { faceNormals } from "./normals.ts";

/** Corners meet when they agree to this, in the surface's own coordinates. */
const WELD = 1e-6;

/** Which triangles of a surface meet along which edges. Side 0 of triangle t is its number 3t, and so on. */
export interface Topology {
  readonly triangles: number;
  /** Nine coordinates a triangle. */
  readonly corners: ArrayLike<number>;
  readonly edge: DistinctRows;
  /** Unit normals; a triangle without an area has none, and so joins nothing. */
  readonly normals: Float64Array;
  /** The cosine of the angle between two triangles; 0 when one of them has no area. */
  likeness(a: number, b: number): number;
  isDegenerate(triangle: number): boolean;
}

export function topologyOf(corners: ArrayLike<number>, weld = WELD): Topology {
  const normals = faceNormals(corners);
  const vertex = distinctRows(snapToGrid(corners, weld), 3).numberOf;
  return {
    triangles: corners.length / 9,
    corners,
    edge: edgesOfTriangles(vertex),
    normals,
    likeness: (a, b) =>
      normals[a * 3]! * normals[b * 3]! +
      normals[a * 3 + 1]! * normals[b * 3 + 1]! +
      normals[a * 3 + 2]! * normals[b * 3 + 2]!,
    isDegenerate(triangle) {
      const at = triangle * 3;
      const b = vertex[at + 1];
      if (vertex[at] === b || b === vertex[at + 2] || vertex[at] === vertex[at + 2]) return true;
      return !normals[at] && !normals[at + 1] && !normals[at + 2];
    },
  };
}

/** A surface with the places where exactly two of its triangles meet, and those where it ends. */
export interface Seams extends Topology {
  /** A side of the one triangle and that of the other, in turn. */
  readonly pairs: Uint32Array;
  readonly open: Uint32Array;
}

const NOBODY = -1;
const MET = -2;

export function seamsOf(corners: ArrayLike<number>, weld?: number): Seams {
  const topology = topologyOf(corners, weld);
  const { triangles, edge, isDegenerate } = topology;
  const first = new Int32Array(edge.firstRow.length).fill(NOBODY);
  const pairs = new Uint32Array(triangles * 3);
  let met = 0;
  for (let triangle = 0; triangle < triangles; triangle++) {
    if (isDegenerate(triangle)) continue;
    for (let side = 3 * triangle; side < 3 * triangle + 3; side++) {
      const number = edge.numberOf[side]!;
      const other = first[number]!;
      // A third triangle on the same edge is left out.
      if (other === MET) continue;
      first[number] = other === NOBODY ? side : MET;
      if (other === NOBODY) continue;
      pairs[met++] = side;
      pairs[met++] = other;
    }
  }
  return { ...topology, pairs: pairs.subarray(0, met), open: Uint32Array.from(first.filter((side) => side >= 0)) };
}

/** The sides at which two triangles meet in a way that `isWanted` likes. */
export function seamsWhere({ pairs }: Seams, isWanted: (side: number, other: number) => boolean): number[] {
  const sides: number[] = [];
  for (let at = 0; at < pairs.length; at += 2) if (isWanted(pairs[at]!, pairs[at + 1]!)) sides.push(pairs[at]!);
  return sides;
}

/**
 * The edges where a surface bends by at least `degrees`, and those where it ends. The renderer's own tool does the same with
 * text keys, which takes five times as long on a large mesh.
 */
export function sharpEdges(seams: Seams, degrees: number): LineEnds[] {
  const limit = Math.cos((degrees / 180) * Math.PI);
  const sharp = seamsWhere(seams, (side, other) => seams.likeness(triangleOf(side), triangleOf(other)) <= limit);
  return [...sharp, ...seams.open].map((side) => lineAt(seams, side));
}

export const triangleOf = (side: number): number => Math.floor(side / 3);

/** x1, y1, z1, x2, y2, z2 */
export type LineEnds = readonly [number, number, number, number, number, number];

/** The side of a triangle as a line. */
export function lineAt({ corners }: Topology, side: number): LineEnds {
  const [a, b] = [3 * side, 3 * nextSide(side)];
  return [corners[a]!, corners[a + 1]!, corners[a + 2]!, corners[b]!, corners[b + 1]!, corners[b + 2]!];
}
