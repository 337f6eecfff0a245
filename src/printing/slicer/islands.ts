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
    .map((shore) => ({ shore, rings: [] as Ring[], distanceTo: distanceToBox(shore) }));
  const of = (path: BedPath) => {
    if (islands.length < 2) return islands[0];
    const start: Point = [path[0]!, path[1]!];
    return islands.find(({ shore, distanceTo }) => !distanceTo(start) && inside(start, shore));
  };
  for (const ring of ringsOf(outerWall, innerWalls)) (of(ring[0].path) ?? islands[0])?.rings.push(ring);
  return { all: islands.filter(({ rings }) => rings.length), of };
}

function distanceToBox(loop: Loop): Island["distanceTo"] {
  const { x, y, w, h } = bounds(loop);
  const beyond = (value: number, least: number, most: number) => Math.max(least - value, value - most, 0);
  return (point) => Math.hypot(beyond(point[0], x, x + w), beyond(point[1], y, y + h));
}

/** Every loop begins at its backmost corner, so loops that run side by side also begin side by side. */
function ringsOf(outerWall: readonly PrintedLoop[], innerWalls: readonly PrintedLoop[]): Ring[] {
  const rings = outerWall.map((outer): [PrintedLoop, ...PrintedLoop[]] => [outer]);
  for (const inner of innerWalls) {
    const [x = 0, y = 0] = inner.path;
    const distance = ([{ path }]: Ring) => Math.hypot(path[0]! - x, path[1]! - y);
    rings.reduce((nearest, ring) => (distance(ring) < distance(nearest) ? ring : nearest)).push(inner);
  }
  return rings;
}
