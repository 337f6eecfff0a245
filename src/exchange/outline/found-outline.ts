/** Which of the lines of a drawing are the outline of the part, and what speaks against it. */
import Delaunator from "delaunator";
import { bounds } from "../../core/model/photo-outline.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { joinedLines } from "./joined-lines.ts";
import { area, simplify } from "./outline.ts";

/** A line as it was drawn, straight from point to point. */
export interface Stroke {
  readonly points: readonly Vec2[];
  /** Some programs don't say it of a line that has a shape of its own. */
  readonly isClosed: boolean | "unsaid";
}

/** Something in the drawing that can't be part of an outline. */
export interface LeftOut {
  /** Where it lies; nothing when that can't be told. */
  readonly points?: readonly Vec2[];
  /** A clause for the person. */
  readonly what: string;
}

export interface FoundOutline {
  readonly points: readonly Vec2[];
  /** Why the part may have another size: a clause for the person. */
  readonly doubt?: string | undefined;
}

/** Gaps that nobody sees are nobody's concern. */
const VISIBLE_GAP = 0.001;
/** A little larger is no larger. */
const MARGIN = 1.01;

/** The largest closed shape; of equal ones the first. */
export function foundOutline(strokes: readonly Stroke[], leftOut: readonly LeftOut[] = []): FoundOutline | undefined {
  const closed = strokes.filter(({ isClosed }) => isClosed === true);
  const open = strokes.filter(({ isClosed }) => isClosed !== true);
  const { loops, loose, apart } = joinedLines(open.map(({ points }) => points));
  const shapes: FoundOutline[] = [
    ...closed.map(({ points }) => ({ points })),
    ...loops.map(({ points, gap }) => ({
      points,
      doubt: gap > VISIBLE_GAP * Math.sqrt(area(points)) ? "mezi jeho čarami byly mezery" : undefined,
    })),
    ...apart
      .map((i) => open[i]!)
      .filter(({ points }) => points.length > 2)
      .map(({ points, isClosed }) => ({
        points,
        doubt: isClosed ? undefined : "nebyl uzavřený, konce spojila rovná čára",
      })),
  ];
  const best = largest(shapes);
  if (!best) return undefined;
  const covered = MARGIN * coveredArea(best.points);
  const lines = { points: loose, what: "chybí v něm větší čáry, které na sebe nenavazují" };
  const missing = [...leftOut, lines].find(({ points }) => !points || coveredArea(points) > covered);
  const frame =
    shapes.length > 1 && isSheet(best.points) ? "má tvar listu papíru, možná je to rámeček výkresu" : undefined;
  return { points: best.points, doubt: missing?.what ?? best.doubt ?? frame };
}

/** Whether it is an upright rectangle with the proportions of the usual paper, which a frame around a drawing has. */
function isSheet(points: readonly Vec2[]): boolean {
  const { w, h } = bounds(simplify(points));
  return area(points) > 0.999 * w * h && Math.abs(Math.max(w, h) / Math.min(w, h) - Math.SQRT2) < 0.005;
}

/** A shape without an area, or with broken numbers, is none. */
function largest(shapes: readonly FoundOutline[]): FoundOutline | undefined {
  let best: FoundOutline | undefined;
  let most = 0;
  for (const shape of shapes) {
    const size = area(shape.points);
    if (size > most && size < Infinity) [best, most] = [shape, size];
  }
  return best;
}

/** What a rubber band around the points holds. */
const coveredArea = (points: readonly Vec2[]): number =>
  points.length < 3 ? 0 : area([...Delaunator.from([...points]).hull].map((i) => points[i]!));
