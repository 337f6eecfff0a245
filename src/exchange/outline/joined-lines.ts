/**
 * Makes outlines of lines that were drawn one by one, in any order and direction. What was drawn twice counts once, and a
 * line that bounds nothing, such as a bend or a rib, doesn't lead the outline astray.
 */
import Flatbush from "flatbush";
import type { Vec2 } from "../../core/model/types.ts";
import { type Box, boxOf, diagonalOf } from "./outline-box.ts";

/** What counts as the same place, as a share of what is drawn in one spot: coordinates are written with a few decimals. */
const SAME = 3e-5;
/** So far apart may two ends lie that no other line reaches. */
const WIDEST_GAP = 0.006;
const MOST_NEIGHBOURS = 8;

export interface JoinedLines {
  readonly loops: readonly Loop[];
  /** The corners of all lines that bound nothing, for each spot of the drawing. */
  readonly loose: readonly (readonly Vec2[])[];
  /** The numbers of the lines that touch no loop. */
  readonly apart: readonly number[];
}

interface Loop {
  /** In order along the lines, without a repeated end. */
  readonly points: readonly Vec2[];
  /** The widest gap between its lines. */
  readonly gap: number;
}

/** A straight way between two places, by their numbers. */
type Way = readonly [from: number, to: number];

export function joinedLines(drawn: readonly (readonly Vec2[])[]): JoinedLines {
  const spots = farApart(drawn.map((line, number) => ({ number, box: boxOf([line]) })));
  const joined = spots.map((spot) => ({ spot, ...joinedInSpot(spot.map(({ number }) => drawn[number]!)) }));
  return {
    loops: joined.flatMap(({ loops }) => loops),
    loose: joined.map(({ loose }) => loose),
    apart: joined.flatMap(({ spot, apart }) => apart.map((i) => spot[i]!.number)),
  };
}

interface Placed {
  readonly number: number;
  readonly box: Box;
}

/**
 * A line that was lost far away says nothing about how exactly the part was drawn. So the drawing is divided wherever an
 * empty strip across it is wider than what lies on one of its sides.
 */
function farApart(lines: readonly Placed[]): (readonly Placed[])[] {
  for (const side of [0, 1] as const) {
    const sorted = lines.toSorted((a, b) => a.box[side] - b.box[side]);
    const after: number[] = [];
    let rest: Box | undefined;
    for (const [i, { box }] of [...sorted.entries()].reverse()) {
      rest = around(rest, box);
      after[i] = diagonalOf(rest);
    }
    const spots: Placed[][] = [];
    let before: Box | undefined;
    for (const [i, line] of sorted.entries()) {
      const strip = before ? line.box[side] - before[side + 2]! : Infinity;
      if (!before || strip > Math.min(diagonalOf(before), after[i]!)) {
        spots.push([]);
        before = undefined;
      }
      spots.at(-1)!.push(line);
      before = around(before, line.box);
    }
    if (spots.length > 1) return spots.flatMap(farApart);
  }
  return lines.length ? [lines] : [];
}

const around = (one: Box | undefined, other: Box): Box =>
  one
    ? [Math.min(one[0], other[0]), Math.min(one[1], other[1]), Math.max(one[2], other[2]), Math.max(one[3], other[3])]
    : other;

function joinedInSpot(drawn: readonly (readonly Vec2[])[]) {
  const span = diagonalOf(boxOf(drawn));
  const lines = drawn.map((line) => thinned(line, span * SAME));
  const points = lines.flat();
  const places = samePlaces(points, span * SAME);

  const ways: Way[] = [];
  const ends = new Set<number>();
  const runs = runsOf(lines);
  for (const { from, to } of runs) {
    for (let i = from + 1; i < to; i++) ways.push([places[i - 1]!, places[i]!]);
    ends.add(places[from]!).add(places[to - 1]!);
  }
  const whole = withoutDoubles(dividedAt([...ends], ways, points, span), points.length);
  const gaps = gapsBetween(whole, points, span * WIDEST_GAP);
  const placeOf = (place: number) => gaps.get(place)?.place ?? place;
  const met = withoutDoubles(
    whole.map((way): Way => [placeOf(way[0]), placeOf(way[1])]),
    points.length,
  );

  const { face } = waysAround(met, points);
  // A way with the same face on both sides leads nowhere, or only from one loop to another.
  const isLoose = (_: Way, i: number) => face[2 * i] === face[2 * i + 1];
  const bounds = met.filter((way, i) => !isLoose(way, i));
  const onLoops = new Set(bounds.flat());
  const isApart = ({ from, to }: { from: number; to: number }) =>
    !places.subarray(from, to).some((place) => onLoops.has(placeOf(place)));
  const cornersOf = (walk: readonly number[]) => walk.map((place) => points[place]!);
  return {
    loops: waysAround(bounds, points)
      .walks.flatMap(simpleLoops)
      .map((loop) => ({
        points: cornersOf(loop),
        gap: loop.reduce((widest, place) => Math.max(widest, gaps.get(place)?.gap ?? 0), 0),
      })),
    loose: cornersOf(met.filter(isLoose).flat()),
    apart: [...runs.keys()].filter((line) => isApart(runs[line]!)),
  };
}

/** Without points in the place of the one before. */
function thinned(line: readonly Vec2[], reach: number): readonly Vec2[] {
  let [lastX, lastY] = line[0] ?? [0, 0];
  return line.filter(([x, y], i) => {
    const isEnd = i === 0 || i === line.length - 1;
    if (!isEnd && Math.hypot(x - lastX, y - lastY) <= reach) return false;
    [lastX, lastY] = [x, y];
    return true;
  });
}

/** Where the points of each line stand among those of all. */
function runsOf(lines: readonly (readonly Vec2[])[]): { from: number; to: number }[] {
  let to = 0;
  return lines.map(({ length }) => {
    to += length;
    return { from: to - length, to };
  });
}

/** For each point the first one that lies in the same place. */
function samePlaces(points: readonly Vec2[], reach: number): Int32Array {
  const places = new Int32Array(points.length).fill(-1);
  const index = indexOf(points.map(([x, y]) => [x, y, x, y]));
  for (const [i, [x, y]] of points.entries()) {
    if (places[i]! >= 0) continue;
    places[i] = i;
    for (const near of index.neighbors(x, y, Infinity, reach, (other) => places[other]! < 0)) places[near] = i;
  }
  return places;
}

function indexOf(boxes: readonly Box[]): Flatbush {
  const index = new Flatbush(Math.max(1, boxes.length));
  for (const box of boxes) index.add(...box);
  if (!boxes.length) index.add(Infinity, Infinity);
  index.finish();
  return index;
}

/** Long ways are looked for piece by piece: the box around a whole one holds half of the drawing. */
const PIECES = 16;

/** Ways that a line ends on are two from there on. */
function dividedAt(ends: readonly number[], ways: readonly Way[], points: readonly Vec2[], span: number): Way[] {
  const reach = span * SAME;
  const pieces = ways.flatMap(([from, to], way) => {
    const [a, b] = [points[from]!, points[to]!];
    const length = Math.hypot(b[0] - a[0], b[1] - a[1]);
    const [[ax, ay], [bx, by]] = [a, b];
    const count = Math.ceil((PIECES * length) / span) || 1;
    const [dx, dy] = [(bx - ax) / count, (by - ay) / count];
    return Array.from({ length: count }, (_, i) => {
      const [x, y] = [ax + i * dx, ay + i * dy];
      const box = [Math.min(x, x + dx), Math.min(y, y + dy), Math.max(x, x + dx), Math.max(y, y + dy)] as const;
      return { way, a, b, length, box };
    });
  });
  const index = indexOf(pieces.map(({ box }) => box));
  const stops = new Map<number, [along: number, place: number][]>();
  for (const place of ends) {
    const [x, y] = points[place]!;
    for (const piece of index.search(x - reach, y - reach, x + reach, y + reach)) {
      const { way, a, b, length } = pieces[piece]!;
      // Without lists: this is looked at a million times in a drawing with hatching.
      const dx = (b[0] - a[0]) / length;
      const dy = (b[1] - a[1]) / length;
      const along = (x - a[0]) * dx + (y - a[1]) * dy;
      const beside = Math.abs((x - a[0]) * dy - (y - a[1]) * dx);
      if (beside > reach || along <= reach || along >= length - reach) continue;
      const known = stops.get(way);
      if (known) known.push([along, place]);
      else stops.set(way, [[along, place]]);
    }
  }
  return ways.flatMap(([from, to], way) => {
    const between = stops.get(way)?.sort((a, b) => a[0] - b[0]) ?? [];
    const stations = [from, ...between.map(([, place]) => place), to];
    return stations.slice(1).map((station, i): Way => [stations[i]!, station]);
  });
}

function withoutDoubles(ways: readonly Way[], places: number): Way[] {
  const known = new Set<number>();
  return ways.filter(([from, to]) => {
    const key = Math.min(from, to) * places + Math.max(from, to);
    if (from === to || known.has(key)) return false;
    known.add(key);
    return true;
  });
}

/** Where ends that no other line reaches meet one another, the closest ones first. */
function gapsBetween(ways: readonly Way[], points: readonly Vec2[], widest: number) {
  const used = new Map<number, number>();
  for (const place of ways.flat()) used.set(place, (used.get(place) ?? 0) + 1);
  const ends = [...used].filter(([, count]) => count === 1).map(([place]) => place);
  const gaps = new Map<number, { place: number; gap: number }>();
  const index = indexOf(
    ends.map((place) => {
      const [x, y] = points[place]!;
      return [x, y, x, y];
    }),
  );
  const pairs = ends.flatMap((one, i) => {
    const [x, y] = points[one]!;
    return index
      .neighbors(x, y, MOST_NEIGHBOURS, widest, (j) => j > i)
      .map((j) => {
        const other = ends[j]!;
        return { one, other, gap: Math.hypot(points[other]![0] - x, points[other]![1] - y) };
      });
  });
  for (const { one, other, gap } of pairs.sort((a, b) => a.gap - b.gap)) {
    if (gaps.has(one) || gaps.has(other)) continue;
    gaps.set(one, { place: one, gap }).set(other, { place: one, gap });
  }
  return gaps;
}

/**
 * The ways round every face that they bound, the outer one included, and for each way the face on its left and the one on
 * its right.
 */
function waysAround(ways: readonly Way[], points: readonly Vec2[]): { walks: number[][]; face: Int32Array } {
  // Each way is two: there with an even number, and back with the next one.
  const startOf = (step: number) => ways[step >> 1]![step & 1]!;
  const leaving = new Map<number, number[]>();
  for (let step = 0; step < 2 * ways.length; step++) {
    const steps = leaving.get(startOf(step));
    if (steps) steps.push(step);
    else leaving.set(startOf(step), [step]);
  }
  /** The way to turn into after one that arrives: always the next one round the place. */
  const next = new Int32Array(2 * ways.length);
  for (const [place, steps] of leaving) {
    const [x, y] = points[place]!;
    const angles = new Map(
      steps.map((step) => {
        const [toX, toY] = points[startOf(step ^ 1)]!;
        return [step, Math.atan2(toY - y, toX - x)];
      }),
    );
    steps.sort((a, b) => angles.get(a)! - angles.get(b)!);
    for (const [i, step] of steps.entries()) next[step ^ 1] = steps[(i + 1) % steps.length]!;
  }
  const face = new Int32Array(2 * ways.length).fill(-1);
  const walks: number[][] = [];
  for (let start = 0; start < face.length; start++) {
    if (face[start]! >= 0) continue;
    const walk: number[] = [];
    for (let step = start; face[step]! < 0; step = next[step]!) {
      face[step] = walks.length;
      walk.push(startOf(step));
    }
    walks.push(walk);
  }
  return { walks, face };
}

/** Loops that touch in one place are walked in one go, but are outlines of their own. */
function simpleLoops(walk: readonly number[]): number[][] {
  const loops: number[][] = [];
  const way: number[] = [];
  const at = new Map<number, number>();
  for (const place of walk) {
    const before = at.get(place);
    if (before !== undefined) {
      const loop = way.splice(before);
      for (const passed of loop) at.delete(passed);
      loops.push(loop);
    }
    at.set(place, way.length);
    way.push(place);
  }
  return [...loops, way];
}
