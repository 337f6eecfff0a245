/** Which of the lines of a drawing are the outline of the part, and what speaks against it. */
import Delaunator from "delaunator";
import { clamped } from "../../core/model/numbers.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { joinedLines } from "./joined-lines.ts";
import { area } from "./outline.ts";
import { type Box, boxOf, diagonalOf } from "./outline-box.ts";

/** A line as it was drawn, straight from point to point. */
export interface Stroke {
  readonly points: readonly Vec2[];
  /** Some programs don't say it of a line that has a shape of its own. */
  readonly isClosed: boolean | "unsaid";
  /** Why the part may have another size, if this is its outline: a clause for the person. */
  readonly doubt?: string | undefined;
  /** Of the line as one sees it; nothing for one that only bounds. */
  readonly width?: number;
}

/** Something in the drawing that can't be part of an outline. */
export interface LeftOut {
  /** Where it lies; nothing when that can't be told. */
  readonly points?: readonly Vec2[];
  /** A clause for the person. */
  readonly what: string;
}

/** A written word or number, which explains the lines that it stands at. */
export interface Writing {
  readonly at: Vec2;
  readonly height: number;
}

export interface FoundOutline {
  readonly points: readonly Vec2[];
  /** Why the part may have another size: a clause for the person. */
  readonly doubt?: string | undefined;
  /** Whether the drawing shows nothing else, such as holes, other parts or letters, or only what the doubt names. */
  readonly isAlone: boolean;
}

interface Shape extends Omit<FoundOutline, "isAlone"> {
  /** It is drawn by one of the lines that bound nothing. */
  readonly isOpen?: boolean;
}

/** Gaps that nobody sees are nobody's concern. */
const VISIBLE_GAP = 0.001;
/** A little larger is no larger. */
const MARGIN = 1.01;
/** The box with the title covers at least this much of a drawing. */
const SMALLEST_TITLE = 0.01;
/** An outline as thick as this share of its area isn't the edge of what one sees. */
const THICK = 1.2;
/** Of the outline's size: ends that run on a little are no shapes of their own. */
const SHORTEST_LINE = 0.01;
/** A note may begin in the outline. It is larger when it is so many times as long; what lies beside it at once. */
const MUCH_LONGER = 2;

/** Of the height of its letters: so close a writing stands to its line, or in a gap of it. */
const AT_LINE = 2;

/** The largest closed shape; of equal ones the first. */
export function foundOutline(
  strokes: readonly Stroke[],
  leftOut: readonly LeftOut[] = [],
  writings: readonly Writing[] = [],
): FoundOutline | undefined {
  const closed = strokes.filter(({ isClosed }) => isClosed === true);
  const open = strokes.filter(({ isClosed }) => isClosed !== true);
  const { loops, apart, ...joined } = joinedLines(open.map(({ points }) => points));
  const shapes: Shape[] = [
    ...closed.map((stroke) => {
      const { points, doubt } = stroke;
      const isThick = stroke.width && coveredArea(bandOf(stroke)) > THICK * coveredArea(points);
      return { points, doubt: doubt ?? (isThick ? "je nakreslený širokou čárou" : undefined) };
    }),
    ...loops.map(({ points, gap }) => ({
      points,
      doubt: gap > VISIBLE_GAP * Math.sqrt(area(points)) ? "mezi jeho čarami byly mezery" : undefined,
    })),
    ...apart
      .map((i) => open[i]!)
      .filter(({ points }) => points.length > 2)
      .map(({ points, isClosed, doubt }) => ({
        points,
        doubt: doubt ?? (isClosed ? undefined : "nebyl uzavřený, konce spojila rovná čára"),
        isOpen: true,
      })),
  ];
  const best = largest(shapes);
  if (!best) return undefined;
  const covered = MARGIN * coveredArea(best.points);
  const around = boxOf([best.points]);
  const size = diagonalOf(around);
  const isLarger = (points: readonly Vec2[]) => {
    const box = boxOf([points]);
    return coveredArea(points) > covered || diagonalOf(box) > (meet(box, around) ? MUCH_LONGER : 1) * size;
  };
  const loose = joined.loose.map((ways) => withoutNotes(ways, writings, around));
  const bands = apart.map((i) => open[i]!).filter(({ width }) => width);
  const lines = [...loose.map((ways) => withoutAxes(ways, around)), ...bands.map(bandOf)].map((points) => ({
    points,
    what: "chybí v něm větší čáry, které na sebe nenavazují",
  }));
  const missing = [...leftOut, ...lines].find(({ points }) => !points || isLarger(points));
  const frame = shapes.length > 1 ? signOfFrame(best.points, shapes) : undefined;
  const looseLength = loose.reduce((sum, ways) => sum + lengthOf(ways, 2), best.isOpen ? -lengthOf(best.points) : 0);
  const isAlone =
    shapes.every((shape) => isSame(shape.points, best.points)) &&
    leftOut.every((one) => one === missing) &&
    (looseLength <= SHORTEST_LINE * size || lines.some((one) => one === missing));
  return { points: best.points, doubt: missing?.what ?? best.doubt ?? frame, isAlone };
}

/** Corners of what a line with a width covers. */
const bandOf = ({ points, width = 0 }: Stroke): Vec2[] =>
  points.slice(1).flatMap(([x, y], i): Vec2[] => {
    const [fromX, fromY] = points[i]!;
    const half = width / 2 / (Math.hypot(x - fromX, y - fromY) || 1);
    const [dx, dy] = [(y - fromY) * half, (fromX - x) * half];
    return [
      [fromX + dx, fromY + dy],
      [fromX - dx, fromY - dy],
      [x + dx, y + dy],
      [x - dx, y - dy],
    ];
  });

/** Of pairs of points those that don't run through the box and stick out on both sides: no edge of a part does that. */
function withoutAxes(ways: readonly Vec2[], [left, top, right, bottom]: Box): Vec2[] {
  const isInside = (x: number, y: number) => x > left && x < right && y > top && y < bottom;
  return ways.filter((_, i) => {
    const [[x, y], [toX, toY]] = [ways[i - (i % 2)]!, ways[i - (i % 2) + 1]!];
    return isInside(x, y) || isInside(toX, toY) || !isInside((x + toX) / 2, (y + toY) / 2);
  });
}

/**
 * Of pairs of points those that belong to no dimension and to no note. Such lines meet one another and have a writing beside
 * them. Unlike the rest of a larger outline they don't lie around the one that was found, nor turn at corners: those of a
 * dimension run on where they meet, and the one of a note bends once.
 */
function withoutNotes(ways: readonly Vec2[], writings: readonly Writing[], outline: Box): readonly Vec2[] {
  const isNote = (group: readonly Vec2[]) => {
    const box = boxOf([group]);
    const meeting = group.length > 2 && cornersIn(group) < 2;
    return meeting && !holds(box, outline) && writings.some((writing) => standsAt(writing, group, box));
  };
  return writings.length
    ? connected(ways)
        .filter((group) => !isNote(group))
        .flat()
    : ways;
}

/** Pairs of points by what hangs together. */
function connected(ways: readonly Vec2[]): Vec2[][] {
  const starting = new Map<Vec2, number[]>();
  for (const [i, end] of ways.entries()) {
    const known = starting.get(end);
    if (known) known.push(i);
    else starting.set(end, [i]);
  }
  const groups: Vec2[][] = [];
  for (const first of starting.keys()) {
    const group: Vec2[] = [];
    const open = [first];
    for (let end = open.pop(); end; end = open.pop()) {
      const here = starting.get(end) ?? [];
      starting.delete(end);
      for (const i of here) {
        const other = ways[i ^ 1]!;
        if (!starting.has(other)) continue;
        group.push(end, other);
        open.push(other);
      }
    }
    if (group.length) groups.push(group);
  }
  return groups;
}

/** Places where one line ends and just one other goes on. */
function cornersIn(ways: readonly Vec2[]): number {
  const meeting = new Map<Vec2, number>();
  for (const end of ways) meeting.set(end, (meeting.get(end) ?? 0) + 1);
  return [...meeting.values()].filter((count) => count === 2).length;
}

function standsAt({ at, height }: Writing, ways: readonly Vec2[], [left, top, right, bottom]: Box): boolean {
  const reach = AT_LINE * height;
  const [x, y] = at;
  const isClose = x > left - reach && x < right + reach && y > top - reach && y < bottom + reach;
  return isClose && ways.some((end, i) => i % 2 && isNear(at, ways[i - 1]!, end, reach));
}

/** Whether a point lies within reach of a straight line. */
function isNear([x, y]: Vec2, [fromX, fromY]: Vec2, [toX, toY]: Vec2, reach: number): boolean {
  const [dx, dy] = [toX - fromX, toY - fromY];
  const share = clamped(((x - fromX) * dx + (y - fromY) * dy) / (dx * dx + dy * dy || 1), 0, 1);
  return Math.hypot(fromX + share * dx - x, fromY + share * dy - y) <= reach;
}

const holds = (outer: Box, inner: Box): boolean =>
  outer[0] <= inner[0] && outer[1] <= inner[1] && outer[2] >= inner[2] && outer[3] >= inner[3];

const meet = (one: Box, other: Box): boolean =>
  one[0] <= other[2] && other[0] <= one[2] && one[1] <= other[3] && other[1] <= one[3];

/** Of a line from point to point, or of pairs of points with a `step` of 2. */
function lengthOf(points: readonly Vec2[], step = 1): number {
  let length = 0;
  for (let i = 1; i < points.length; i += step) {
    length += Math.hypot(points[i]![0] - points[i - 1]![0], points[i]![1] - points[i - 1]![1]);
  }
  return length;
}

/** Programs draw a line again as the edge of its filling. */
function isSame(one: readonly Vec2[], other: readonly Vec2[]): boolean {
  const box = boxOf([other]);
  const reach = 0.001 * diagonalOf(box);
  return (
    boxOf([one]).every((side, i) => Math.abs(side - box[i]!) <= reach) &&
    Math.abs(area(one) - area(other)) <= 0.01 * area(other)
  );
}

/** What makes an upright rectangle look like the frame around a drawing. */
function signOfFrame(points: readonly Vec2[], shapes: readonly Shape[]): string | undefined {
  const box = boxOf([points]);
  const [width, height] = [box[2] - box[0], box[3] - box[1]];
  if (area(points) < 0.999 * width * height) return undefined;
  const isPaper = Math.abs(Math.max(width, height) / Math.min(width, height) - Math.SQRT2) < 0.005;
  if (isPaper) return "má tvar listu papíru, možná je to rámeček výkresu";
  const reach = 0.001 * diagonalOf(box);
  /** What a bend cuts off reaches from side to side; the box with the title stands in one corner. */
  const isTitle = (shape: Shape) => {
    const inner = boxOf([shape.points]);
    const [left, top, right, bottom] = inner.map((side, i) => Math.abs(side - box[i]!) <= reach);
    const isInside =
      inner[0] > box[0] - reach && inner[1] > box[1] - reach && inner[2] < box[2] + reach && inner[3] < box[3] + reach;
    return isInside && left !== right && top !== bottom && area(shape.points) > SMALLEST_TITLE * width * height;
  };
  return shapes.some(isTitle) ? "má v rohu další pole, možná je to rámeček výkresu" : undefined;
}

/** A shape without an area, or with broken numbers, is none. */
function largest(shapes: readonly Shape[]): Shape | undefined {
  let best: Shape | undefined;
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
