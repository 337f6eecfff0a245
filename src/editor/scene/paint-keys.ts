/** Which painted face each displayed triangle belongs to, also while taper and live modifiers bend the part. */
import { BufferAttribute, BufferGeometry, Vector3 } from "three";
import { MeshBVH } from "three-mesh-bvh";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { isReshaped } from "../../core/model/exact-surface.ts";
import type { Body, CadResult, Vec3 } from "../../core/model/types.ts";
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
  if (exact || smooth) keys = nearestKeys(first, exact ?? plain, keys, exact ? undefined : body.size);
  const all = (surface.index ?? surface.getAttribute("position")).count / 3;
  const own = all / copies;
  return Array.from({ length: all }, (_, triangle) => keys[Math.floor(((triangle % own) * keys.length) / own)]);
}

/** For each triangle (nine numbers) the key of the nearest one of another surface. */
function nearestKeys(corners: Float64Array, surface: BufferGeometry, keys: FaceKeys, scale?: Vec3): FaceKeys {
  const target = new BufferGeometry().setAttribute("position", new BufferAttribute(cornersOf(surface, scale), 3));
  const tree = new MeshBVH(target, { indirect: true });
  const middle = new Vector3();
  return Array.from({ length: corners.length / 9 }, (_, triangle) => {
    const at = triangle * 9;
    const mean = (axis: number) => (corners[at + axis]! + corners[at + 3 + axis]! + corners[at + 6 + axis]!) / 3;
    const nearest = tree.closestPointToPoint(middle.set(mean(0), mean(1), mean(2)));
    return nearest ? keys[nearest.faceIndex] : undefined;
  });
}
