/** Drilling a round hole into a part as it is shown. */
import type { Manifold, ManifoldToplevel } from "manifold-3d";
import { meshBody } from "../../core/geometry/mesh-body.ts";
import { type SolidShop, solidOfCopies, trianglesOf, withSolids } from "../../core/geometry/solids.ts";
import { MAX_MESH_TRIANGLES } from "../../core/model/limits.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { MeshBody } from "../../core/model/types.ts";
import type { DrilledPart, HoleRequest } from "../../editor/tools-interface.ts";

export interface MeshHoleRequest {
  readonly part: DrilledPart;
  readonly hole: HoleRequest;
}

const SEGMENTS = 64;
/** Less than this (mm³) is no hole but a rounding error. */
const LEAST_HOLE = 1e-6;
/** The share of a part below which rounding counts. */
const SLIGHT = 1e-5;

/** The part with the hole; it stays the same part at the same place. */
export function cutMeshHole(lib: ManifoldToplevel, { part, hole }: MeshHoleRequest): MeshBody {
  const { body } = part;
  return withSolids(lib, (shop) => {
    const solid = solidOfCopies(
      shop,
      part,
      "Díra vyžaduje uzavřenou síť. Otevřenou nebo poškozenou síť nejdřív oprav.",
    );
    const volume = solid.volume();
    if (solid.isEmpty() || !(volume > 0)) throw new Refusal("Síť netvoří uzavřené těleso.");
    const rod = drill(shop, solid, hole);
    const drilled = shop.keep(solid.subtract(rod));
    if (drilled.isEmpty()) throw new Refusal("Díra by odstranila celé těleso. Zmenši průměr.");
    // In a large part the difference of the volumes drowns a small hole, which is then measured by itself.
    const isSlight = volume - drilled.volume() < SLIGHT * volume;
    if (isSlight && shop.keep(solid.intersect(rod)).volume() < LEAST_HOLE) {
      throw new Refusal("Díra nezasahuje do materiálu. Posuň střed nebo zvětši průměr.");
    }
    if (drilled.numTri() > MAX_MESH_TRIANGLES) {
      throw new Refusal("Výsledek překračuje limit 200 000 trojúhelníků na díl.");
    }
    return meshBody(trianglesOf(drilled), body, body.type === "mesh" && body.sculpted);
  });
}

/** Sticks out of the part by a millimetre, where it doesn't end inside. */
function drill({ lib, keep }: SolidShop, solid: Manifold, { x, z, diameter, depth, top = 0 }: HoleRequest): Manifold {
  const { min, max } = solid.boundingBox();
  const above = max[1] + 1;
  const length = above - (depth === undefined ? min[1] - 1 : top - depth);
  const rod = keep(lib.Manifold.cylinder(length, diameter / 2, diameter / 2, SEGMENTS, true));
  return keep(keep(rod.rotate([-90, 0, 0])).translate([x, above - length / 2, z]));
}
