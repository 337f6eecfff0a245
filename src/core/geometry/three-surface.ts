/** Between the plain arrays of this room and the renderer's geometries. */
import { BufferAttribute, BufferGeometry, type Sphere } from "three";
import type { Vec3 } from "../model/types.ts";
import { repeated, type Surface } from "./surface.ts";

/** The renderer asks every new geometry for its sphere, which takes longer to find than the triangles to copy. */
const spheres = new WeakMap<Surface, Sphere>();

/** A geometry of its own: nothing that is done to it reaches the surface. */
export function geometryOf(surface: Surface): BufferGeometry {
  const { positions, normals, index, row } = surface;
  const geometry = new BufferGeometry()
    .setAttribute("position", new BufferAttribute(repeated(positions, row?.count, row?.step), 3))
    .setAttribute("normal", new BufferAttribute(repeated(normals, row?.count), 3))
    .setIndex(index ? new BufferAttribute(index.slice(), 1) : null);
  const sphere = spheres.get(surface);
  if (sphere) {
    geometry.boundingSphere = sphere.clone();
  } else {
    geometry.computeBoundingSphere();
    if (geometry.boundingSphere) spheres.set(surface, geometry.boundingSphere.clone());
  }
  return geometry;
}

/** Takes the arrays out of a geometry that is not used any further. */
export function surfaceOf({ attributes, index }: BufferGeometry): Surface {
  const positions = attributes.position?.array as Float32Array;
  const normals = attributes.normal?.array as Float32Array;
  return index ? { positions, normals, index: index.array as Uint16Array | Uint32Array } : { positions, normals };
}

/** The scaled corners of every triangle, nine numbers each, whether the geometry has an index or not. */
export function cornersOf({ attributes, index }: BufferGeometry, scale: Vec3 = [1, 1, 1]): Float64Array<ArrayBuffer> {
  // Read from the lists themselves: asking the attribute for each number takes several times as long.
  const positions = attributes.position!.array;
  const vertices = index?.array;
  const corners = new Float64Array((index ?? attributes.position!).count * 3);
  for (let corner = 0; corner < corners.length; corner += 3) {
    const vertex = vertices ? 3 * vertices[corner / 3]! : corner;
    corners[corner] = positions[vertex]! * scale[0];
    corners[corner + 1] = positions[vertex + 1]! * scale[1];
    corners[corner + 2] = positions[vertex + 2]! * scale[2];
  }
  return corners;
}
