/** What several rooms do alike with the library of closed triangle meshes. It runs in workers only. */
import type { Manifold, ManifoldToplevel } from "manifold-3d";
import { Refusal } from "../model/refusal.ts";
import { type Keep, released } from "../model/released.ts";
import { cornerReach } from "./enclosure.ts";
import { facingOutwards } from "./outward.ts";

/** The library and everything that one request made with it. */
export interface SolidShop {
  readonly lib: ManifoldToplevel;
  readonly keep: Keep;
}

/** Runs a request and releases everything it kept. */
export const withSolids = <T>(lib: ManifoldToplevel, act: (shop: SolidShop) => T): T =>
  released((keep) => act({ lib, keep }));

/** The solid inside loose triangles (nine numbers each), whichever way they face. The library refuses a surface with gaps. */
export function solidInside({ lib, keep }: SolidShop, corners: Float32Array<ArrayBuffer>): Manifold {
  const positions = facingOutwards(corners);
  const triVerts = Uint32Array.from({ length: positions.length / 3 }, (_, corner) => corner);
  const mesh = new lib.Mesh({ numProp: 3, vertProperties: positions, triVerts, tolerance: cornerReach(positions) });
  mesh.merge();
  return keep(new lib.Manifold(mesh));
}

/**
 * The same for a part that stands several times in a row: copies that overlap are one solid. `ifOpen` is what the person reads
 * about a surface with gaps.
 */
export function solidOfCopies(
  shop: SolidShop,
  { positions, copies }: { readonly positions: Float32Array<ArrayBuffer>; readonly copies: number },
  ifOpen: string,
): Manifold {
  const length = positions.length / copies;
  try {
    const solids = Array.from({ length: copies }, (_, i) =>
      solidInside(shop, positions.slice(i * length, (i + 1) * length)),
    );
    return copies === 1 ? solids[0]! : shop.keep(shop.lib.Manifold.union(solids));
  } catch (error) {
    // Whatever else fails is a fault of ours, and no property of the part.
    if (error instanceof Error && error.name === "ManifoldError") throw new Refusal(ifOpen, { cause: error });
    throw error;
  }
}

export function trianglesOf(solid: Manifold): { position: Float32Array<ArrayBuffer>; index: Uint32Array<ArrayBuffer> } {
  const { vertProperties, triVerts } = solid.getMesh();
  return { position: new Float32Array(vertProperties), index: new Uint32Array(triVerts) };
}
