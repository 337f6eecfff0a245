/** What several rooms do alike with the library of closed triangle meshes. It runs in workers only. */
import type { Manifold, ManifoldToplevel } from "manifold-3d";
import { Refusal } from "../model/refusal.ts";
import { cornerReach } from "./enclosure.ts";
import { facingOutwards } from "./outward.ts";

/** The library and everything that one request made with it. */
export interface SolidShop {
  readonly lib: ManifoldToplevel;
  /** Notes an object for release; the library's objects are never collected by themselves. */
  keep<T extends { delete(): void }>(item: T): T;
}

/** Runs a request and releases everything it kept, the newest first, also when it fails. */
export function withSolids<T>(lib: ManifoldToplevel, act: (shop: SolidShop) => T): T {
  const kept: { delete(): void }[] = [];
  const keep: SolidShop["keep"] = (item) => {
    kept.push(item);
    return item;
  };
  try {
    return act({ lib, keep });
  } finally {
    for (const item of kept.reverse()) item.delete();
  }
}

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
  const { numProp, vertProperties, triVerts } = solid.getMesh();
  const position = new Float32Array((vertProperties.length / numProp) * 3);
  for (let vertex = 0; vertex * numProp < vertProperties.length; vertex++) {
    position.set(vertProperties.subarray(vertex * numProp, vertex * numProp + 3), vertex * 3);
  }
  return { position, index: new Uint32Array(triVerts) };
}
