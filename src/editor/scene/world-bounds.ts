import { Mesh } from "three";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body } from "../../core/model/types.ts";
import type { WorldBox } from "../state/transform-rules.ts";
import { asWorldBox, preciseBox } from "./bounds.ts";
import { type BodyMesh, place } from "./displayed-part.ts";

/** The smallest box of the world around a displayed part; none while its surface is still being computed. */
export const displayedBounds = (mesh: BodyMesh | undefined): WorldBox | undefined =>
  mesh && !mesh.userData.pending ? asWorldBox(preciseBox(mesh)) : undefined;

/** The same for a part that may be hidden. */
export function boundsOf(body: Body, mesh: BodyMesh | undefined): WorldBox {
  const displayed = displayedBounds(mesh);
  if (displayed) return displayed;
  if (body.type === "cad") throw new Refusal("Počkej na načtení přesné geometrie dílu.");
  const hidden = new Mesh(geometry(body));
  place(hidden, body, false);
  const box = asWorldBox(preciseBox(hidden));
  hidden.geometry.dispose();
  return box;
}
