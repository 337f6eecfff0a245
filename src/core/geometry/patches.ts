import type { Vec3 } from "../model/types.ts";
import { length, subtract } from "./vectors.ts";

/** A face of a part as it is told from the others: by where its middle lies and by how large it is. */
export interface Patch {
  readonly at: Vec3;
  readonly area: number;
}

/** The index of the patch that is most like this one. */
export function mostAlike({ at, area }: Patch, patches: readonly Patch[]): number {
  let [found, least] = [-1, Number.POSITIVE_INFINITY];
  for (const [index, patch] of patches.entries()) {
    const difference = length(subtract(patch.at, at)) + Math.sqrt(Math.abs(patch.area - area));
    if (difference < least) [found, least] = [index, difference];
  }
  return found;
}
