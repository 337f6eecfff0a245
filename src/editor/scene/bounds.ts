import { Box3, Matrix4, type Mesh, Vector3 } from "three";
import type { WorldBox } from "../state/transform-rules.ts";
import type { BodyMesh } from "./displayed-part.ts";

/** The smallest box of the world around every corner of the mesh. */
export function preciseBox(mesh: Mesh): Box3 {
  const position = mesh.geometry.getAttribute("position");
  const box = new Box3();
  const point = new Vector3();
  for (let i = 0; i < position.count; i++)
    box.expandByPoint(point.fromBufferAttribute(position, i).applyMatrix4(mesh.matrixWorld));
  return box;
}

/** The box around the mesh's own box: found at once, and larger than needed when the mesh is turned. */
export function looseBox(mesh: BodyMesh): Box3 {
  const { geometry } = mesh;
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  return new Box3().copy(geometry.boundingBox as Box3).applyMatrix4(mesh.matrixWorld);
}

/** The same with the mirror image of the part, which is shown only when its exact surface is known. */
export function boxWithImage(mesh: BodyMesh): Box3 {
  const box = looseBox(mesh);
  return mesh.userData.body.mirrorX ? box.union(box.clone().applyMatrix4(MIRROR)) : box;
}
const MIRROR = new Matrix4().makeScale(-1, 1, 1);

export const asWorldBox = ({ min, max }: Box3): WorldBox => ({ min: min.toArray(), max: max.toArray() });

export const around = (boxes: readonly Box3[]): Box3 => boxes.reduce((all, box) => all.union(box), new Box3());

/** Whether two boxes share more than `more` millimetres along every axis. */
export function overlap(a: Box3, b: Box3, more: number): boolean {
  const shared = a.clone().intersect(b);
  return (["x", "y", "z"] as const).every((axis) => shared.max[axis] - shared.min[axis] > more);
}
