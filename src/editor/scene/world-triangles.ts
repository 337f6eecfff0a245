import type { BodyMesh } from "./displayed-part.ts";

export const triangleCount = ({ geometry }: BodyMesh): number =>
  (geometry.index?.count ?? geometry.getAttribute("position").count) / 3;

/**
 * The corners of every displayed triangle in world millimetres, nine numbers each. In plain numbers, as a model may have
 * hundreds of thousands of triangles.
 */
export function worldCorners(mesh: BodyMesh): Float64Array<ArrayBuffer> {
  const { index } = mesh.geometry;
  const points = mesh.geometry.getAttribute("position").array;
  const m = Float64Array.from(mesh.matrixWorld.elements);
  const corners = new Float64Array(triangleCount(mesh) * 9);
  for (let at = 0; at < corners.length; at += 3) {
    const from = index ? 3 * index.array[at / 3]! : at;
    const [x, y, z] = [points[from]!, points[from + 1]!, points[from + 2]!];
    corners[at] = m[0]! * x + m[4]! * y + m[8]! * z + m[12]!;
    corners[at + 1] = m[1]! * x + m[5]! * y + m[9]! * z + m[13]!;
    corners[at + 2] = m[2]! * x + m[6]! * y + m[10]! * z + m[14]!;
  }
  return corners;
}
