import { Mesh } from "three";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { isPainted } from "../../core/model/exact-surface.ts";
import type { Body } from "../../core/model/types.ts";
import { changed } from "../state/body-edits.ts";
import { carriedPaint } from "./carried-paint.ts";
import { mirrored, place } from "./displayed-part.ts";
import { meshRegions } from "./face-regions.ts";
import { makeMirroredGeometry } from "./mirrored-geometry.ts";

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
