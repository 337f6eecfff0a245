import type { BufferGeometry } from "three";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { meshBody } from "../../core/geometry/mesh-body.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { MAX_MESH_TRIANGLES } from "../../core/model/limits.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body } from "../../core/model/types.ts";
import type { BodyMesh } from "./displayed-part.ts";

export const TOO_LARGE = "Výsledná síť by byla příliš velká (nejvýš 200 000 trojúhelníků).";

/** The part as a mesh that has the shape which its modifiers give it, at the same place. */
export function bakedPart(body: Body): Body {
  const position = cornersOf(geometry(body), body.size);
  if (position.length / 9 > MAX_MESH_TRIANGLES) throw new Refusal(TOO_LARGE);
  return meshBody({ position }, body);
}

/** A copy of what is displayed, in the unit frame; an exact surface has its size already. */
export function unitSurface({ scale, userData: { surface, body } }: BodyMesh): BufferGeometry {
  const [x, y, z] = body.size;
  return surface.clone().scale(scale.x / x, scale.y / y, scale.z / z);
}
