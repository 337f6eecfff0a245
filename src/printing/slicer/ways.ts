/** Ways over a layer that keep to its material: a nozzle drips, and what it drips over open air stays there as a thread. */
import Flatbush from "flatbush";
import type { CrossSection } from "manifold-3d";
import { shrunk } from "../layer-skins.ts";
import { type Loop, polyLen } from "../mesh-slicing.ts";

export type Point = Loop[number];

/** The corners of the way to a point, which is the last of them. */
export type FindWay = (from: Point, to: Point) => Point[];

/** How far inside the outline a way follows it, in mm: off the outer wall, or where that is too narrow, as close as can be. */
const INSETS = [0.2, 0.015];

/** `loops` are the outline of the region. */
export function createWays(region: CrossSection, loops: readonly Loop[]): FindWay {
  const outline = createBorder(loops);
  const guides: Border[] = [];
  return (from, to) => {
    if (!outline.isCrossed(from, to)) return [to];
    if (leavesIsland(outline.cuts(from, to))) return [to];
    let way: Point[] = [];
    for (const [i, inset] of INSETS.entries()) {
      guides[i] ??= borderInside(region, inset);
      way = straightened([from, ...around(guides[i].cuts(from, to)), to], outline);
      if (way.every((corner, leg) => !outline.isCrossed(way[leg - 1] ?? from, corner))) break;
    }
    return way;
  };
}

/** An outline that is crossed an odd number of times lies between the ends of the way. */
function leavesIsland(cuts: readonly Cut[]): boolean {
  const odd = new Set<Loop>();
  for (const { loop } of cuts) if (!odd.delete(loop)) odd.add(loop);
  return odd.size > 0;
}

function borderInside(region: CrossSection, inset: number): Border {
  const inside = shrunk(region, inset);
  try {
    return createBorder(inside.toPolygons());
  } finally {
    inside.delete();
  }
}

/** Where a straight way leaves the material or comes back to it. */
interface Cut {
  /** Of the straight way. */
  readonly share: number;
  readonly point: Point;
  readonly loop: Loop;
  /** The corner of the loop before it. */
  readonly corner: number;
}

type Border = ReturnType<typeof createBorder>;

function createBorder(loops: readonly Loop[]) {
  const corners = loops.flatMap((loop) => loop.map((_, corner) => ({ loop, corner })));
  /** Both ends of each side. */
  const sides = new Float64Array(4 * corners.length);
  const tree = corners.length ? new Flatbush(corners.length) : undefined;
  for (const [side, { loop, corner }] of corners.entries()) {
    const [[x1, y1], [x2, y2]] = [loop[corner]!, loop[(corner + 1) % loop.length]!];
    sides.set([x1, y1, x2, y2], 4 * side);
    tree?.add(Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2));
  }
  tree?.finish();

  /** Tells `isEnough` each side that a straight way crosses, and the share of the way before it, until it says yes. */
  function cross([x, y]: Point, [toX, toY]: Point, isEnough: (side: number, share: number) => boolean): boolean {
    const [dx, dy] = [toX - x, toY - y];
    function test(side: number): boolean {
      const i = 4 * side;
      const [fromX, fromY] = [sides[i]! - x, sides[i + 1]! - y];
      const [ex, ey] = [sides[i + 2]! - sides[i]!, sides[i + 3]! - sides[i + 1]!];
      const area = dx * ey - dy * ex;
      const share = (fromX * ey - fromY * ex) / area;
      const ofSide = (fromX * dy - fromY * dx) / area;
      return share > 0 && share < 1 && ofSide >= 0 && ofSide < 1 && isEnough(side, share);
    }
    return tree?.collides(Math.min(x, toX), Math.min(y, toY), Math.max(x, toX), Math.max(y, toY), test) ?? false;
  }

  return {
    isCrossed: (from: Point, to: Point): boolean => cross(from, to, () => true),
    /** In the order in which the way meets them. */
    cuts(from: Point, to: Point): Cut[] {
      const cuts: Cut[] = [];
      cross(from, to, (side, share) => {
        const point: Point = [from[0] + share * (to[0] - from[0]), from[1] + share * (to[1] - from[1])];
        cuts.push({ share, point, ...corners[side]! });
        return false;
      });
      return cuts.sort((a, b) => a.share - b.share);
    },
  };
}

/**
 * Follows each outline from where the straight way first meets it to where it last does. What it meets only once it has to
 * cross: it is the shore of an island.
 */
function around(cuts: readonly Cut[]): Point[] {
  const way: Point[] = [];
  for (let i = 0; i < cuts.length; i++) {
    const first = cuts[i]!;
    i = cuts.findLastIndex(({ loop }) => loop === first.loop);
    if (cuts[i] !== first) way.push(...along(first, cuts[i]!));
  }
  return way;
}

function along(first: Cut, last: Cut): Point[] {
  const { loop } = first;
  const corners = (from: number, to: number) =>
    from <= to ? loop.slice(from, to) : [...loop.slice(from), ...loop.slice(0, to)];
  const ahead = [first.point, ...corners(first.corner + 1, last.corner + 1), last.point];
  const back = [first.point, ...corners(last.corner + 1, first.corner + 1).reverse(), last.point];
  if (first.corner === last.corner) return [first.point, last.point];
  return polyLen(ahead) < polyLen(back) ? ahead : back;
}

/** Leaves out the corners that a way doesn't need. */
function straightened(way: readonly Point[], outline: Border): Point[] {
  const needed: Point[] = [];
  for (let at = 0; at < way.length - 1; ) {
    // The farthest corner in sight, found by ever longer steps and then by ever shorter ones.
    let step = 1;
    let next = at + 1;
    while (next + step < way.length && !outline.isCrossed(way[at]!, way[next + step]!)) {
      next += step;
      step *= 2;
    }
    for (; step >= 1; step = Math.floor(step / 2)) {
      if (next + step < way.length && !outline.isCrossed(way[at]!, way[next + step]!)) next += step;
    }
    needed.push(way[next]!);
    at = next;
  }
  return needed;
}
