import { Mesh } from "three";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { mapped } from "../../core/model/axes.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, CadResult } from "../../core/model/types.ts";
import type { WorldBox } from "../state/transform-rules.ts";
import { asWorldBox, preciseBox } from "./bounds.ts";
import { type BodyMesh, place } from "./displayed-part.ts";
import { exactSurface } from "./exact-surface.ts";

/** The smallest box of the world around a displayed part; none while its surface is still being computed. */
export const displayedBounds = (mesh: BodyMesh | undefined): WorldBox | undefined =>
  mesh && !mesh.userData.pending ? asWorldBox(preciseBox(mesh)) : undefined;

/** The same for a part that may be hidden; none as long as the exact surface of a turned one is unknown. */
export function knownBounds(body: Body, mesh?: BodyMesh, solid?: CadResult): WorldBox | undefined {
  const displayed = displayedBounds(mesh);
  if (displayed) return displayed;
  const isExact = body.type === "cad";
  if (isExact && !solid) return exactBounds(body);
  const hidden = new Mesh(isExact && solid ? exactSurface(solid) : geometry(body));
  place(hidden, body, isExact);
  const box = asWorldBox(preciseBox(hidden));
  hidden.geometry.dispose();
  return box;
}

/** An exact part fills its size, as long as it isn't turned. */
function exactBounds({ pos, rot, size }: Body): WorldBox | undefined {
  if (rot.some(Boolean)) return undefined;
  const side = (way: 1 | -1) => mapped(pos, (middle, axis) => middle + (way * size[axis]) / 2);
  return { min: side(-1), max: side(1) };
}

export function boundsOf(body: Body, mesh: BodyMesh | undefined): WorldBox {
  const box = knownBounds(body, mesh);
  if (!box) throw new Refusal("Počkej na načtení přesné geometrie dílu.");
  return box;
}
