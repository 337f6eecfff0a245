import { BufferAttribute, BufferGeometry } from "three";

/** A new surface mirrored across X = 0. Two corners of every triangle change places, so that it still faces outward. */
export function makeMirroredGeometry(source: BufferGeometry): BufferGeometry {
  const flat = source.index ? source.toNonIndexed() : source;
  const mirrored = Float32Array.from(flat.getAttribute("position").array);
  for (let i = 0; i < mirrored.length; i += 9) {
    const second = mirrored.slice(i + 3, i + 6);
    mirrored.copyWithin(i + 3, i + 6, i + 9);
    mirrored.set(second, i + 6);
  }
  for (let x = 0; x < mirrored.length; x += 3) mirrored[x] = -mirrored[x]!;
  const geometry = new BufferGeometry().setAttribute("position", new BufferAttribute(mirrored, 3));
  geometry.computeVertexNormals();
  geometry.computeBoundingBox();
  return geometry;
}
