/** Between the plain arrays of this room and the renderer's geometries. */
import { BufferAttribute, BufferGeometry, type TypedArray } from "three";
import { packedIndex, type Surface } from "./surface.ts";

/** A geometry of its own: nothing that is done to it reaches the surface. */
export function geometryOf({ positions, normals, index }: Surface): BufferGeometry {
  return new BufferGeometry()
    .setAttribute("position", new BufferAttribute(positions.slice(), 3))
    .setAttribute("normal", new BufferAttribute(normals.slice(), 3))
    .setIndex(index ? new BufferAttribute(index.slice(), 1) : null);
}

/** The arrays of a geometry that is not used any further. */
export function surfaceOf(geometry: BufferGeometry): Surface {
  const positions = numbersOf(geometry, "position");
  const surface = { positions, normals: numbersOf(geometry, "normal") };
  return geometry.index ? { ...surface, index: packedIndex(geometry.index.array, positions.length / 3) } : surface;
}

const numbersOf = (geometry: BufferGeometry, name: string): Float32Array =>
  Float32Array.from(geometry.getAttribute(name).array as TypedArray);
