/** What follows from the outline of one layer: its walls, what they leave for the infill, and the ways over it. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import { createKeeper, regionOf, type SkinOutline, shrunk } from "../layer-skins.ts";
import { type Loop, polyArea } from "../mesh-slicing.ts";
import type { BedPath } from "../printing-interface.ts";
import { type Islands, islandsOf } from "./islands.ts";
import type { SliceSettings } from "./slice-settings.ts";
import { bedPath, type PrintedLoop, wallsOf } from "./walls.ts";
import { createWays, type FindWay } from "./ways.ts";

export interface PrintedOutline extends SkinOutline {
  readonly outerWall: readonly PrintedLoop[];
  readonly innerWalls: readonly PrintedLoop[];
  readonly islands: Islands;
  readonly findWay: FindWay;
  /** Some of it is too thin for any line. */
  readonly isTooThin: boolean;
}

/** How far a simplified outline may leave the real one. */
const RESOLUTION = 0.0125;
const BRIM_LOOPS = 6;

export function printedOutline(
  Region: ManifoldToplevel["CrossSection"],
  cut: readonly Loop[],
  settings: SliceSettings,
): PrintedOutline {
  const { keep, release } = createKeeper();
  const region = keep(keep(regionOf(Region, cut)).simplify(RESOLUTION));
  // Many pieces at once would take the library several times as long as one after the other.
  const making = createKeeper();
  const pieces = region.decompose().map((piece) => {
    const outline = making.keep(piece).toPolygons();
    return { outline, ...wallsOf(piece, settings, making.keep) };
  });
  const inner = pieces.length ? keep(Region.compose(pieces.map(({ left }) => left))) : region;
  making.release();
  return {
    region,
    inner,
    outerWall: pieces.flatMap(({ outer }) => outer),
    innerWalls: pieces.flatMap((piece) => piece.inner),
    islands: islandsOf(pieces),
    findWay: createWays(
      region,
      pieces.flatMap(({ outline }) => outline),
    ),
    isTooThin: pieces.some((piece) => piece.isTooThin),
    release,
  };
}

/** Loops around the model that touch it and one another, as far as the bed has room for them. */
export function brimAround(
  Region: ManifoldToplevel["CrossSection"],
  region: CrossSection,
  { bed, lineWidth }: SliceSettings,
): BedPath[] {
  const filled = regionOf(
    Region,
    region.toPolygons().filter((loop) => polyArea(loop) > 0),
  );
  try {
    return Array.from({ length: BRIM_LOOPS }, (_, i) => {
      const grown = shrunk(filled, -(i + 0.5) * lineWidth);
      const loops = grown.toPolygons();
      grown.delete();
      return loops.filter((loop) => loop.every(([x, y]) => x >= 0 && y >= 0 && x <= bed.x && y <= bed.z));
    })
      .flat()
      .map(bedPath);
  } finally {
    filled.delete();
  }
}
