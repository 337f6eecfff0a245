/** Painted faces on a surface that takes the place of another one. */
import { Mesh } from "three";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { isPainted } from "../../core/model/exact-surface.ts";
import { MAX_PAINTED } from "../../core/model/limits.ts";
import type { Body } from "../../core/model/types.ts";
import { changed } from "../state/body-edits.ts";
import { type BodyMesh, mirrored, place } from "./displayed-part.ts";
import { type FaceKeys, meshRegions } from "./face-regions.ts";
import { makeMirroredGeometry } from "./mirrored-geometry.ts";
import { nearestKeys } from "./paint-keys.ts";
import { worldCorners } from "./world-triangles.ts";

interface PaintedSurface {
  readonly mesh: Pick<Mesh, "geometry" | "matrixWorld">;
  readonly keys: FaceKeys;
  readonly colors: Body["faceColors"];
}

export const paintOf = ({ matrixWorld, userData: { body, surface, faceKeys } }: BodyMesh): PaintedSurface => ({
  mesh: { geometry: surface, matrixWorld },
  keys: faceKeys(),
  colors: body.faceColors,
});

/**
 * The colours of a painted surface on a part that stands there instead: each flat region has the one that it lies on, or not
 * further from than `reach` (mm). Undefined when they are more than a part can have.
 */
export function carriedPaint({ mesh, keys, colors = {} }: PaintedSurface, part: Body, reach: number) {
  const next = new Mesh(geometry(part));
  place(next, part, false);
  const regions = meshRegions(next.geometry);
  const paints = new Map(Object.entries(colors));
  const found = new Map<string, string>();
  nearestKeys(worldCorners(next), worldCorners(mesh), keys, reach).forEach((key = "", triangle) => {
    const color = paints.get(key);
    if (color) found.set(regions[triangle]!, color);
  });
  next.geometry.dispose();
  return found.size > MAX_PAINTED ? undefined : Object.fromEntries(found);
}

/**
 * The mirrored copy of a body with the colours of its flat regions where the mirror image has them. A mesh keeps the order
 * of its triangles, and so the names of its regions; other shapes are built anew.
 */
export function withMirroredPaint(body: Body, copy: Body): Body {
  if (!isPainted(body) || body.type === "mesh") return copy;
  // Faces are painted as they are before they are bent.
  const plain = { taper: undefined, mods: undefined, pos: [0, 0, 0] } as const;
  const surface = geometry(changed(body, plain));
  const mesh = new Mesh(makeMirroredGeometry(surface));
  place(mesh, mirrored({ ...body, ...plain }), false);
  const image = { mesh, keys: meshRegions(surface), colors: body.faceColors };
  return { ...copy, faceColors: carriedPaint(image, changed(copy, plain), 1) ?? {} };
}
