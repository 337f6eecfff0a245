/** The walls around one piece of a layer. */
import type { CrossSection } from "manifold-3d";
import { distance } from "../../core/model/photo-outline.ts";
import { opened, shrunk } from "../layer-skins.ts";
import { type Loop, NO_AREA, polyLen } from "../mesh-slicing.ts";
import type { BedPath } from "../printing-interface.ts";
import { type CentreLine, centreLines } from "./centre-lines.ts";
import type { SliceSettings } from "./slice-settings.ts";

export interface PrintedLoop {
  readonly path: BedPath;
  /** How much is extruded, as the width of a line. */
  readonly width: number;
  /** The path is no loop but a line that ends, as wide as this from each of its points to the next one. */
  readonly widths?: readonly number[];
}

export interface Walls {
  readonly outer: readonly PrintedLoop[];
  readonly inner: readonly PrintedLoop[];
  /** What they leave for the infill. */
  readonly left: CrossSection;
  /** Some of the piece is too thin for any line. */
  readonly isTooThin: boolean;
}

/**
 * Half the room that two lines want, in widths of a line. In less they are as wide as the wall asks for: 0.5 mm each in one of
 * 1 mm. The last ones become wider still before they leave a slot that nothing fits into.
 */
const [ROOM, LAST_ROOM] = [1.2, 1.55];
/** In squares of a line's width: a wedge that runs out sharply misses less, and nobody sees it. */
const MISSED = 0.57;
/** In widths of a line; no nozzle lays a thinner one. */
const THINNEST_LINE = 0.6;
/** In mm. */
const SLIVER = 0.005;

type Keep = (fresh: CrossSection) => CrossSection;

export function wallsOf(
  piece: CrossSection,
  { walls: count, lineWidth, thinnest }: Pick<SliceSettings, "walls" | "lineWidth" | "thinnest">,
  keep: Keep,
): Walls {
  /** Without what is too thin for any line; outlines are a little rough. */
  const printable = (region: CrossSection) => opened(region, 0.4 * thinnest, keep);
  const missed = MISSED * lineWidth ** 2;
  const printed: PrintedLoop[][] = [];
  let isTooThin = false;
  let left = piece;

  /** Where two lines find no room. */
  function strips(roomy: CrossSection): PrintedLoop[] {
    if (left.area() - roomy.area() < NO_AREA) return [];
    // Common edges would leave slivers that the library takes for holes, and enlarges.
    const narrow = keep(left.subtract(keep(shrunk(roomy, -SLIVER))));
    const wide = printable(narrow);
    // Between the lines crumbs are left over, and none of them belongs to the outline.
    if (!printed.length && narrow.area() - wide.area() > missed) {
      const crumbs = keep(narrow.subtract(wide)).decompose().map(keep);
      isTooThin = crumbs.some((crumb) => crumb.area() > missed);
    }
    return wide
      .decompose()
      .flatMap((strip) => evenStrips(keep(strip), printable, keep))
      .flatMap((strip) => linesOf(strip, THINNEST_LINE * lineWidth, keep));
  }

  while (printed.length < count && !left.isEmpty()) {
    const roomy = opened(left, lineWidth * (printed.length + 1 < count ? ROOM : LAST_ROOM), keep);
    const loops = keep(shrunk(roomy, lineWidth / 2)).toPolygons();
    printed.push([...loops.map((loop) => ({ path: bedPath(loop), width: lineWidth })), ...strips(roomy)]);
    left = keep(shrunk(roomy, lineWidth));
  }
  // Infill would cross a narrow room in short pieces that hold nothing together.
  const roomy = opened(left, ROOM * lineWidth, keep);
  printed.push(strips(roomy));
  const [outer = [], ...inner] = printed;
  return { outer, inner: inner.flat(), left: roomy, isTooThin };
}

/** So much wider than the whole strip may a part of it be, and so many times longer than wide is a part that counts. */
const [WIDER, LONG] = [1.1, 3];

/** A lap is equally wide all around: in a wall with thin ribs it would leave a slot, and be too much for the ribs. */
function evenStrips(strip: CrossSection, printable: Keep, keep: Keep): CrossSection[] {
  const radius = (WIDER * strip.area()) / lengthOf(strip.toPolygons());
  const least = (2 * radius) ** 2;
  const partsOf = (region: CrossSection) => region.decompose().map(keep);
  const wide = partsOf(opened(strip, radius, keep)).filter((part) => part.area() > LONG * least);
  if (!wide.length) return [strip];
  const around = wide.reduce((left, part) => keep(left.subtract(keep(shrunk(part, -SLIVER)))), strip);
  const narrow = partsOf(printable(around));
  // A rough outline has many crumbs around what is wide.
  if (narrow.every((part) => part.area() < least)) return [strip];
  return [...wide, ...narrow].flatMap((part) => evenStrips(part, printable, keep));
}

/** One lap around a strip, or a single line along its middle, with just as much material as the strip holds. */
function linesOf(strip: CrossSection, thinnestLine: number, keep: Keep): PrintedLoop[] {
  const laps = keep(shrunk(strip, lapInset(strip, keep))).toPolygons();
  const width = strip.area() / lengthOf(laps);
  const lines = width < thinnestLine ? singleLines(strip, 2 * width) : [];
  // A post that is as long as wide has no middle to run along.
  return lines.length ? lines : laps.map((lap) => ({ path: bedPath(lap), width }));
}

function singleLines(strip: CrossSection, width: number): PrintedLoop[] {
  const lines = centreLines(strip.toPolygons(), width);
  // At its ends and where lines meet the strip is a little more than its lines.
  const laid = lines.reduce((sum, line) => sum + areaOf(line), 0);
  const share = strip.area() / laid;
  return lines.map(({ points, widths }) => ({
    path: Float32Array.from(points.flat()),
    width,
    widths: widths.map((each) => each * share),
  }));
}

const areaOf = ({ points, widths }: CentreLine): number =>
  widths.reduce((sum, width, i) => sum + width * distance(points[i]!, points[i + 1]!), 0);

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

/** Starts at the backmost corner, where the seams of all layers make one line. */
export function bedPath(points: Loop): BedPath {
  const backness = ([x, y]: Loop[number]) => y + x / 8;
  const start = points.reduce((best, point, i) => (backness(point) > backness(points[best]!) ? i : best), 0);
  return Float32Array.from([...points.slice(start), ...points.slice(0, start)].flat());
}
