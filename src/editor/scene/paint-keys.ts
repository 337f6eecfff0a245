/** Which painted face each displayed triangle belongs to, also while taper and live modifiers bend the part. */
import { BufferAttribute, BufferGeometry, Triangle, Vector3 } from "three";
import { MeshBVH } from "three-mesh-bvh";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { isReshaped } from "../../core/model/exact-surface.ts";
import type { Body, CadResult } from "../../core/model/types.ts";
import { changed } from "../state/body-edits.ts";
import { exactSurface } from "./exact-surface.ts";
import { type FaceKeys, faceKeys } from "./face-regions.ts";

/** `solid` is the body's exact result, where it is known. */
export const paintKeys = (surface: BufferGeometry, body: Body, solid: CadResult | undefined): FaceKeys =>
  isReshaped(body) ? carriedKeys(surface, body, solid) : faceKeys(surface, solid);

/**
 * The keys that the triangles had before they were bent. Bending only splits each triangle into several, in their order; what
 * smoothing makes still lies close to the plain shape.
 */
function carriedKeys(surface: BufferGeometry, body: Body, solid: CadResult | undefined): FaceKeys {
  const { subdiv, array } = body.mods ?? {};
  const copies = Math.max(1, array?.count ?? 1);
  const plain = geometry(changed(body, { taper: undefined, mods: undefined }));
  // A row of copies leaves less room for smoothing.
  const smooth = subdiv && geometry(changed(body, { taper: undefined, mods: { subdiv, ...(array && { array }) } }));
  const start = cornersOf(smooth || plain, body.size);
  const first = start.subarray(0, start.length / (smooth ? copies : 1));
  const exact = solid && exactSurface(solid);
  let keys = faceKeys(exact ?? plain, solid);
  if (exact || smooth) keys = nearestKeys(first, cornersOf(exact ?? plain, exact ? undefined : body.size), keys);
  const all = (surface.index ?? surface.getAttribute("position")).count / 3;
  const own = all / copies;
  return Array.from({ length: all }, (_, triangle) => keys[Math.floor(((triangle % own) * keys.length) / own)]);
}

/** Cosine of the angle by which a face may have been tilted and still be the same one. */
const SAME_SIDE = 0.5;

/** For each triangle (nine numbers) the key of the nearest one of another surface that faces the same way. */
export function nearestKeys(
  corners: Float64Array,
  surface: Float64Array,
  keys: FaceKeys,
  reach = Number.POSITIVE_INFINITY,
): FaceKeys {
  const [own, target] = [corners, surface].map((list) => new BufferAttribute(list, 3)) as [
    BufferAttribute,
    BufferAttribute,
  ];
  const tree = new MeshBVH(new BufferGeometry().setAttribute("position", target), { indirect: true });
  const triangleOf = (list: BufferAttribute, i: number) =>
    new Triangle().setFromAttributeAndIndices(list, 3 * i, 3 * i + 1, 3 * i + 2);
  return Array.from({ length: corners.length / 9 }, (_, i) => {
    const triangle = triangleOf(own, i);
    const nearest = tree.closestPointToPoint(triangle.getMidpoint(new Vector3()), undefined, 0, reach);
    // The search also answers with triangles beyond its reach that happen to lie beside a nearer one.
    if (!nearest || nearest.distance > reach) return undefined;
    const normal = triangleOf(target, nearest.faceIndex).getNormal(new Vector3());
    return triangle.getNormal(new Vector3()).dot(normal) > SAME_SIDE ? keys[nearest.faceIndex] : undefined;
  });
}
