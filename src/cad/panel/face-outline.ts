import type { CadFace, CadResult, Vec2, Vec3 } from "../../core/model/types.ts";
import type { Frame } from "../recipe-frames.ts";

export type Line = readonly [from: Vec2, to: Vec2];

/** The rims of a flat face, of its holes too, as lines from the middle of its outline: to the right and up as it is seen. */
export function faceOutline({ mesh }: CadResult, { id, center, middle = center }: CadFace, [right, up]: Frame): Line[] {
  const group = mesh.faceGroups.find(({ faceId }) => faceId === id);
  if (!group) return [];
  const corners = mesh.triangles.subarray(group.start, group.start + group.count);
  // Neighbours run along their common side in opposite directions, so only the rim is left.
  const sides = new Map<string, readonly [number, number]>();
  for (let i = 0; i < corners.length; i++) {
    const [from, to] = [corners[i]!, corners[i % 3 === 2 ? i - 2 : i + 1]!];
    if (!sides.delete(`${to} ${from}`)) sides.set(`${from} ${to}`, [from, to]);
  }
  const along = (direction: Vec3, corner: number): number =>
    direction.reduce((sum, part, axis) => sum + part * (mesh.vertices[corner * 3 + axis]! - middle[axis]!), 0);
  const place = (corner: number): Vec2 => [along(right, corner), along(up, corner)];
  return [...sides.values()].map(([from, to]) => [place(from), place(to)]);
}
