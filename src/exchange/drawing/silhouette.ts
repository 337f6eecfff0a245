import { type LineEnds, lineAt, type Seams, seamsWhere, triangleOf } from "../../core/geometry/surface-topology.ts";
import type { Vec3 } from "../../core/model/types.ts";

/** The lines where a surface turns away from whoever looks at it along a direction. */
export type Silhouette = (direction: Vec3) => LineEnds[];

/** Cosine of 25°: what bends more is an edge, which is drawn anyway. */
const EDGE = 0.9063;
/** Faces seen from the side count as turned away, whatever their rounding says. */
const FACING = 1e-3;

/** Round surfaces have no edges: without these lines a cylinder would lack its sides, and a ball be missing. */
export function silhouetteOf(seams: Seams): Silhouette {
  const { normals, likeness } = seams;
  return ([x, y, z]) => {
    const facing = new Uint8Array(seams.triangles);
    for (let triangle = 0, at = 0; triangle < facing.length; triangle++, at += 3) {
      if (normals[at]! * x + normals[at + 1]! * y + normals[at + 2]! * z > FACING) facing[triangle] = 1;
    }
    const turns = seamsWhere(seams, (side, other) => {
      const [a, b] = [triangleOf(side), triangleOf(other)];
      if (facing[a] === facing[b]) return false;
      const alike = likeness(a, b);
      return alike > EDGE && alike < 1 - 1e-9;
    });
    return turns.map((side) => lineAt(seams, side));
  };
}
