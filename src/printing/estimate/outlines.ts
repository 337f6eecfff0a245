/** What follows from a layer's outline alone. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import type { Loop } from "../mesh-slicing.ts";
import type { EstimateProfile } from "../printing-interface.ts";

/** Layers of the same outline share it while they follow one another: many parts are mostly upright. */
export interface Outline {
  readonly region: CrossSection;
  /** The loops of each wall, from the outside in. */
  readonly walls: readonly (readonly Loop[])[];
  /** What the walls leave. */
  readonly inner: CrossSection;
  innerLoops(): readonly Loop[];
  /** What the layer above can rest on. */
  anchor(): CrossSection;
  /** Layers that still need it. */
  users: number;
  release(): void;
}

/** How much of its width the infill overlaps the innermost wall. */
const OVERLAP = 0.15;
const MITER_LIMIT = 2;

export function createOutline(
  Region: ManifoldToplevel["CrossSection"],
  { lw, walls: wanted, fillRule, resolution, bridgeAnchor }: EstimateProfile,
  isFirst: boolean,
  cut: Loop[],
): Outline {
  const kept: CrossSection[] = [];
  const keep = (fresh: CrossSection) => {
    kept.push(fresh);
    return fresh;
  };
  // The library refuses an empty list.
  const region = keep(keep(new Region(cut.length ? cut : [[]], fillRule)).simplify(resolution));
  const outerWidth = isFirst ? lw.first : lw.outer;
  const innerWidth = isFirst ? lw.first : lw.inner;
  const walls: Loop[][] = [];
  let distance = outerWidth / 2;
  while (walls.length < wanted) {
    const wall = keep(shrunk(region, distance));
    if (wall.isEmpty()) break;
    distance += walls.length ? innerWidth : (outerWidth + innerWidth) / 2;
    walls.push(wall.toPolygons());
  }
  const toInfill = distance - (wanted > 0 ? innerWidth / 2 : 0) - OVERLAP * innerWidth;
  const inner = keep(shrunk(region, toInfill));
  let innerLoops: Loop[] | undefined;
  let anchor: CrossSection | undefined;
  return {
    region,
    walls,
    inner,
    innerLoops() {
      innerLoops ??= inner.toPolygons();
      return innerLoops;
    },
    anchor() {
      anchor ??= keep(region.offset(bridgeAnchor, "Square"));
      return anchor;
    },
    users: 0,
    release() {
      this.users--;
      if (this.users === 0) for (const each of kept) each.delete();
    },
  };
}

export const shrunk = (region: CrossSection, by: number): CrossSection => region.offset(-by, "Miter", MITER_LIMIT);
