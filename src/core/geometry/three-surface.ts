/** Between the plain arrays of this room and the renderer's geometries. */
import { BufferAttribute, BufferGeometry, type Sphere } from "three";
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
