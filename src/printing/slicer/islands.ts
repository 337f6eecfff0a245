/** The separate pieces of a layer, each with the walls around it. */
import { bounds, inside } from "../../core/model/photo-outline.ts";
import { type Loop, polyArea } from "../mesh-slicing.ts";
import type { BedPath } from "../printing-interface.ts";
import type { PrintedLoop } from "./printed-outline.ts";
import type { Point } from "./ways.ts";

/** A loop of the outer wall, and the inner ones beside it. */
export type Ring = readonly [outer: PrintedLoop, ...inner: PrintedLoop[]];

export interface Island {
  readonly rings: readonly Ring[];
  /** 0 above its box. */
  distanceTo(point: Point): number;
}

export interface Islands {
  readonly all: readonly Island[];
  /** The one on which a path begins. */
  of(path: BedPath): Island | undefined;
}

export function islandsOf(
  outline: readonly Loop[],
  outerWall: readonly PrintedLoop[],
  innerWalls: readonly PrintedLoop[],
): Islands {
  const islands = outline
    .filter((loop) => polyArea(loop) > 0)
    // One may lie in a hole of another.
    .sort((a, b) => polyArea(a) - polyArea(b))
    .map((shore) => ({ shore, rings: [] as GrowingRing[], distanceTo: distanceToBox(shore) }));
  const of = (path: BedPath) => {
    if (islands.length < 2) return islands[0];
    const start: Point = [path[0]!, path[1]!];
    return islands.find(({ shore, distanceTo }) => !distanceTo(start) && inside(start, shore));
  };
  const ringsAt = ({ path }: PrintedLoop) => (of(path) ?? islands[0])?.rings ?? [];
  for (const loop of outerWall) ringsAt(loop).push([loop]);
  for (const loop of innerWalls) {
    const ring = nearestTo(loop, ringsAt(loop));
    if (ring) ring.push(loop);
    else ringsAt(loop).push([loop]);
  }
  return { all: islands.filter(({ rings }) => rings.length), of };
}

type GrowingRing = [outer: PrintedLoop, ...inner: PrintedLoop[]];

/** Every loop begins at its backmost corner, so loops that run side by side also begin side by side. */
function nearestTo({ path: [x = 0, y = 0] }: PrintedLoop, rings: readonly GrowingRing[]): GrowingRing | undefined {
  const distance = ([{ path }]: GrowingRing) => Math.hypot(path[0]! - x, path[1]! - y);
  return rings.reduce<GrowingRing | undefined>(
    (nearest, ring) => (nearest && distance(nearest) <= distance(ring) ? nearest : ring),
    undefined,
  );
}

function distanceToBox(loop: Loop): Island["distanceTo"] {
  const { x, y, w, h } = bounds(loop);
  const beyond = (value: number, least: number, most: number) => Math.max(least - value, value - most, 0);
  return (point) => Math.hypot(beyond(point[0], x, x + w), beyond(point[1], y, y + h));
}
