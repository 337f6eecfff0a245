/** What follows from a layer's outline alone. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import { createKeeper, regionOf, type SkinOutline, shrunk } from "../layer-skins.ts";
import type { Loop } from "../mesh-slicing.ts";
import type { EstimateProfile } from "../printing-interface.ts";

export interface Outline extends SkinOutline {
  /** The loops of each wall, from the outside in. */
  readonly walls: readonly (readonly Loop[])[];
  /** What the walls take up, in mm². */
  readonly wallArea: number;
  innerLoops(): readonly Loop[];
  /** What the layer above can rest on. */
  anchor(): CrossSection;
}

/** How much of its width the infill overlaps the innermost wall. */
const OVERLAP = 0.15;

export function createOutline(
  Region: ManifoldToplevel["CrossSection"],
  { lw, walls: wanted, fillRule, resolution, bridgeAnchor }: EstimateProfile,
  isFirst: boolean,
  cut: Loop[],
): Outline {
  const { keep, release } = createKeeper();
  const region = keep(keep(regionOf(Region, cut, fillRule)).simplify(resolution));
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
  const inner = keep(shrunk(region, Math.max(0, toInfill)));
  let innerLoops: Loop[] | undefined;
  let anchor: CrossSection | undefined;
  return {
    region,
    walls,
    wallArea: region.area() - inner.area(),
    inner,
    innerLoops() {
      innerLoops ??= inner.toPolygons();
      return innerLoops;
    },
    anchor() {
      anchor ??= keep(region.offset(bridgeAnchor, "Square"));
      return anchor;
    },
    release,
  };
}
