import type { Mesh } from "three";

type PlacedSurface = Pick<Mesh, "geometry" | "matrixWorld">;

export const triangleCount = ({ geometry }: Pick<Mesh, "geometry">): number =>
  (geometry.index?.count ?? geometry.getAttribute("position").count) / 3;

/**
 * The corners of every displayed triangle in world millimetres, nine numbers each. In plain numbers, as a model may have
 * hundreds of thousands of triangles.
 */
export function worldCorners({ geometry, matrixWorld }: PlacedSurface): Float64Array<ArrayBuffer> {
  const { index } = geometry;
  const points = geometry.getAttribute("position").array;
  const m = Float64Array.from(matrixWorld.elements);
  const corners = new Float64Array(triangleCount({ geometry }) * 9);
  for (let at = 0; at < corners.length; at += 3) {
    const from = index ? 3 * index.array[at / 3]! : at;
    const [x, y, z] = [points[from]!, points[from + 1]!, points[from + 2]!];
    corners[at] = m[0]! * x + m[4]! * y + m[8]! * z + m[12]!;
    corners[at + 1] = m[1]! * x + m[5]! * y + m[9]! * z + m[13]!;
    corners[at + 2] = m[2]! * x + m[6]! * y + m[10]! * z + m[14]!;
  }
  return corners;
}
