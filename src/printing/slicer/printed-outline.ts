/** The walls of one layer, and what they leave for the infill. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import { createKeeper, opened, type SkinOutline, shrunk } from "../layer-skins.ts";
import { type Loop, NO_AREA, polyArea, polyLen } from "../mesh-slicing.ts";
import type { BedPath } from "../printing-interface.ts";
import { type Islands, islandsOf } from "./islands.ts";
import { LINE_WIDTH, type SliceSettings } from "./slice-settings.ts";
import { createWays, type FindWay } from "./ways.ts";

export interface PrintedLoop {
  readonly path: BedPath;
  /** How much is extruded, as the width of a line. */
  readonly width: number;
}

export interface PrintedOutline extends SkinOutline {
  readonly outerWall: readonly PrintedLoop[];
  readonly innerWalls: readonly PrintedLoop[];
  readonly islands: Islands;
  readonly findWay: FindWay;
}

/** How far a simplified outline may leave the real one. */
const RESOLUTION = 0.0125;
/**
 * Half the room that two lines want. In less they are as wide as the wall asks for: 0.5 mm each in one of 1 mm. The last ones
 * become wider still before they leave a slot that nothing fits into.
 */
const ROOM = 1.2 * LINE_WIDTH;
const LAST_ROOM = 1.55 * LINE_WIDTH;
/** Half the width of the narrowest strip that is printed. */
const NARROWEST = 0.04;
const SLIVER = 0.005;
const BRIM_LOOPS = 6;

type Keep = (fresh: CrossSection) => CrossSection;

export function printedOutline(
  Region: ManifoldToplevel["CrossSection"],
  cut: readonly Loop[],
  walls: number,
): PrintedOutline {
  const { keep, release } = createKeeper();
  // The library refuses an empty list.
  const region = keep(keep(new Region(cut.length ? [...cut] : [[]], "NonZero")).simplify(RESOLUTION));
  const printed: PrintedLoop[][] = [];
  let left = region;
  while (printed.length < walls && !left.isEmpty()) {
    const roomy = opened(left, printed.length + 1 < walls ? ROOM : LAST_ROOM, keep);
    const loops = keep(shrunk(roomy, LINE_WIDTH / 2)).toPolygons();
    printed.push([...loops.map((loop) => ({ path: bedPath(loop), width: LINE_WIDTH })), ...strips(left, roomy, keep)]);
    left = keep(shrunk(roomy, LINE_WIDTH));
  }
  // Infill would cross a narrow room in short pieces that hold nothing together.
  const inner = opened(left, ROOM, keep);
  const [outerWall = [], ...others] = printed;
  const innerWalls = [...others.flat(), ...strips(left, inner, keep)];
  const outline = region.toPolygons();
  const islands = islandsOf(outline, outerWall, innerWalls);
  return { region, outerWall, innerWalls, islands, findWay: createWays(region, outline), inner, release };
}

/** Where two lines find no room: one lap around each strip, with just as much material as the strip holds. */
function strips(region: CrossSection, roomy: CrossSection, keep: Keep): PrintedLoop[] {
  if (region.area() - roomy.area() < NO_AREA) return [];
  // Common edges would leave slivers that the library takes for holes, and enlarges.
  const narrow = keep(region.subtract(keep(shrunk(roomy, -SLIVER))));
  return opened(narrow, NARROWEST, keep)
    .decompose()
    .flatMap((strip) => {
      const laps = keep(shrunk(keep(strip), lapInset(strip, keep))).toPolygons();
      const width = strip.area() / lengthOf(laps);
      return laps.map((lap) => ({ path: bedPath(lap), width }));
    });
}

/** How far inside a strip's outline a lap runs that fills it, which is half its line's width. */
function lapInset(strip: CrossSection, keep: Keep): number {
  const area = strip.area();
  const outline = lengthOf(strip.toPolygons());
  const first = area / 2 / outline;
  const shorter = (outline - lengthOf(keep(shrunk(strip, first)).toPolygons())) / first;
  // Solves 2 * inset * (outline - shorter * inset) = area, since a lap gets shorter the further inside it runs.
  return area / (outline + Math.sqrt(Math.max(0, outline ** 2 - 2 * shorter * area)));
}

const lengthOf = (loops: readonly Loop[]): number => loops.reduce((sum, loop) => sum + polyLen(loop), 0);

/** Loops around the model that touch it and one another, as far as the bed has room for them. */
export function brimAround(
  Region: ManifoldToplevel["CrossSection"],
  region: CrossSection,
  { bed }: SliceSettings,
): BedPath[] {
  const outlines = region.toPolygons().filter((loop) => polyArea(loop) > 0);
  const filled = new Region(outlines.length ? outlines : [[]], "NonZero");
  try {
    return Array.from({ length: BRIM_LOOPS }, (_, i) => {
      const grown = shrunk(filled, -(i + 0.5) * LINE_WIDTH);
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

/** Starts at the backmost corner, where the seams of all layers make one line. */
function bedPath(points: Loop): BedPath {
  const backness = ([x, y]: Loop[number]) => y + x / 8;
  const start = points.reduce((best, point, i) => (backness(point) > backness(points[best]!) ? i : best), 0);
  return Float32Array.from([...points.slice(start), ...points.slice(0, start)].flat());
}
