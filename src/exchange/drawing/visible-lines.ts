import { chains } from "./chains.ts";

/** s1, t1, s2, t2: s grows to the right and t downwards, as on paper. */
export type Line = readonly [s1: number, t1: number, s2: number, t2: number];
type Point = readonly [s: number, t: number];

/** What is shorter isn't drawn. */
const SHORTEST = 0.05;
/** What is shorter is an edge seen end-on. */
const NOTHING = 0.001;

const length = ([s1, t1, s2, t2]: Line) => Math.sqrt((s2 - s1) ** 2 + (t2 - t1) ** 2);

/** Every line of a view once: both faces of an edge bring it, and what is seen end-on is no line at all. */
export function visibleLines(lines: readonly Line[]): Line[] {
  const whole = lines.filter((line) => length(line) >= SHORTEST);
  const crumbs = lines.filter((line) => length(line) < SHORTEST && length(line) >= NOTHING);
  return once([...whole, ...joined(crumbs)], 1 / SHORTEST);
}

/**
 * The rim of a small hole consists of lines that are too short to be drawn, and the whole hole would be missing. Where
 * they follow one another, they become longer ones.
 */
function joined(crumbs: readonly Line[]): Line[] {
  const pieces = once(crumbs, 1 / NOTHING).map(([s1, t1, s2, t2]): [Point, Point] => [
    [s1, t1],
    [s2, t2],
  ]);
  return [...chains(pieces, (point) => onGrid(point, 1 / NOTHING))].flatMap(inLongerSteps);
}

function inLongerSteps(points: readonly Point[]): Line[] {
  const corners = points.slice(0, 1);
  for (const point of points) {
    if (length([...(corners.at(-1) as Point), ...point]) >= SHORTEST) corners.push(point);
  }
  // The last piece takes in what is left, so that a closed rim stays closed.
  if (corners.length > 1) corners[corners.length - 1] = points.at(-1) as Point;
  return corners.slice(1).map((point, i) => [...(corners[i] as Point), ...point]);
}

/** Leaves out lines that repeat another one, in either direction, on a grid with so many steps to the millimetre. */
function once(lines: readonly Line[], steps: number): Line[] {
  const drawn = new Map<number, number[]>();
  return lines.filter(([s1, t1, s2, t2]) => {
    const [from, to] = [onGrid([s1, t1], steps), onGrid([s2, t2], steps)];
    const [first, last] = from < to ? [from, to] : [to, from];
    const known = drawn.get(first);
    if (known?.includes(last)) return false;
    if (known) known.push(last);
    else drawn.set(first, [last]);
    return true;
  });
}

/** One number for a point of the grid. */
const onGrid = ([s, t]: Point, steps: number) => Math.round(s * steps) * 2 ** 26 + Math.round(t * steps);
