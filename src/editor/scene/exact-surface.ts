/*
 * Wraps the arrays of an exact result as an indexed three.js geometry without copying them, so
 * geometry and result share the same numbers.
 */
import { BufferAttribute, BufferGeometry } from "three";
import type { CadResult } from "../../core/model/types.ts";

/** The triangles of an exact result, in millimetres. */
export function exactSurface({ mesh }: CadResult): BufferGeometry {
  const surface = new BufferGeometry();
  surface.setAttribute("position", new BufferAttribute(mesh.vertices, 3));
  surface.setAttribute("normal", new BufferAttribute(mesh.normals, 3));
  return surface.setIndex(new BufferAttribute(mesh.triangles, 1));
}
