import { edgesOfTriangles, nextSide, weldTriangles } from "../../core/geometry/distinct-rows.ts";
import { cross, dot, subtract, unit } from "../../core/geometry/vectors.ts";
import type { Vec3 } from "../../core/model/types.ts";
import type { DrawingSegment } from "../../editor/editor-interface.ts";

/** The lines where a surface turns away from whoever looks at it along a direction. */
export type Silhouette = (direction: Vec3) => DrawingSegment[];

const WELD = 1e-4;
/** Cosine of 25°: what bends more is an edge, which is drawn anyway. */
const EDGE = 0.9063;
/** Faces seen from the side count as turned away, whatever their rounding says. */
const FACING = 1e-3;

/** Round surfaces have no edges: without these lines a cylinder would lack its sides, and a ball be missing. */
export function silhouetteOf(triangles: ArrayLike<number>): Silhouette {
  const { index, firstCorner } = weldTriangles(triangles, WELD);
  const point = (side: number): Vec3 => {
    const at = 3 * firstCorner[index[side]!]!;
    return [triangles[at]!, triangles[at + 1]!, triangles[at + 2]!];
  };
  const normals: Vec3[] = [];
  for (let side = 0; side < index.length; side += 3) {
    const corner = point(side);
    normals.push(unit(cross(subtract(point(side + 1), corner), subtract(point(side + 2), corner))));
  }

  const { numberOf, firstRow } = edgesOfTriangles(index);
  const bends: { readonly side: number; readonly faces: readonly [Vec3, Vec3] }[] = [];
  for (let side = 0; side < index.length; side++) {
    const first = firstRow[numberOf[side]!]!;
    const faces = [normals[Math.floor(first / 3)]!, normals[Math.floor(side / 3)]!] as const;
    const likeness = dot(...faces);
    if (first !== side && likeness > EDGE && likeness < 1 - 1e-9) bends.push({ side, faces });
  }
  return (direction) => {
    const isFacing = (normal: Vec3) => dot(normal, direction) > FACING;
    return bends
      .filter(({ faces: [a, b] }) => isFacing(a) !== isFacing(b))
      .map(({ side }) => [...point(side), ...point(nextSide(side))]);
  };
}
