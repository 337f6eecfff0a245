/** Drilling a round hole into a closed mesh part. */
import type { Manifold, ManifoldToplevel } from "manifold-3d";
import { sculptMeshBody } from "../../core/geometry/mesh-body.ts";
import { type SolidShop, solidInside, trianglesOf, withSolids } from "../../core/geometry/solids.ts";
import { MAX_MESH_TRIANGLES } from "../../core/model/limits.ts";
import { decodePositions } from "../../core/model/mesh-data.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { MeshBody } from "../../core/model/types.ts";
import type { HoleRequest } from "../../editor/tools-interface.ts";

export interface MeshHoleRequest {
  readonly body: MeshBody;
  readonly hole: HoleRequest;
}

const SEGMENTS = 64;

/** The part with the hole; it stays the same part at the same place. */
export function cutMeshHole(lib: ManifoldToplevel, { body, hole }: MeshHoleRequest): MeshBody {
  return withSolids(lib, (shop) => {
    const solid = solidOfPart(shop, body);
    const volume = solid.volume();
    if (solid.isEmpty() || !(volume > 0)) throw new Refusal("Síť netvoří uzavřené těleso.");
    const drilled = shop.keep(solid.subtract(drill(shop, body, hole)));
    if (drilled.isEmpty()) throw new Refusal("Díra by odstranila celé těleso. Zmenši průměr.");
    if (volume - drilled.volume() <= Math.max(1e-8, volume * 1e-8)) {
      throw new Refusal("Díra nezasahuje do materiálu. Posuň střed nebo zvětši průměr.");
    }
    if (drilled.numTri() > MAX_MESH_TRIANGLES) {
      throw new Refusal("Výsledek překračuje limit 200 000 trojúhelníků na díl.");
    }
    const { sculpted, ...next } = sculptMeshBody(trianglesOf(drilled), body);
    return body.sculpted ? { ...next, sculpted: true } : next;
  });
}

function solidOfPart(shop: SolidShop, { mesh, size }: MeshBody): Manifold {
  const corners = decodePositions(mesh).map((value, i) => value * size[i % 3]!);
  try {
    return solidInside(shop, corners);
  } catch {
    throw new Refusal("Díra vyžaduje uzavřenou síť. Otevřenou nebo poškozenou síť nejdřív oprav.");
  }
}

/** Sticks out of the part by a millimetre, where it doesn't end inside. */
function drill(
  { lib, keep }: SolidShop,
  { size }: MeshBody,
  { x, z, diameter, depth, top = 0 }: HoleRequest,
): Manifold {
  const above = size[1] / 2 + 1;
  const length = depth === undefined ? 2 * above : above - top + depth;
  const rod = keep(lib.Manifold.cylinder(length, diameter / 2, diameter / 2, SEGMENTS, true));
  return keep(keep(rod.rotate([-90, 0, 0])).translate([x, above - length / 2, z]));
}
