/** How a recipe names the faces and edges of an earlier step: by where they lie, because their numbers change. */
import { add, cross, dot, length, scaled, subtract, unit } from "../core/geometry/vectors.ts";
import type { EdgeReference, Vec3 } from "../core/model/types.ts";

/** Millimetres within which a stored point, length or centre still means the same edge or face. */
export const SAME_PLACE = 1e-4;

export const isNear = (a: Vec3, b: Vec3): boolean => length(subtract(a, b)) < SAME_PLACE;

/** The two directions of a face's own plane. Stored sketches lie along them, so the same normal must always give the same two. */
export function faceBasis(normal: Vec3): { u: Vec3; v: Vec3 } {
  const reference: Vec3 = Math.abs(normal[0]) < 0.9 ? [1, 0, 0] : [0, 0, 1];
  const u = unit(add(reference, scaled(normal, -dot(reference, normal))));
  return { u, v: cross(normal, u) };
}

/** An edge may be stored in either direction. */
export function sameEdge(a: EdgeReference, b: EdgeReference): boolean {
  return (
    a.type === b.type &&
    Math.abs(a.length - b.length) < SAME_PLACE &&
    isNear(a.mid, b.mid) &&
    ((isNear(a.start, b.start) && isNear(a.end, b.end)) || (isNear(a.start, b.end) && isNear(a.end, b.start)))
  );
}
