/** The separate pieces of a layer, each with the walls around it. */
import { bounds, inside } from "../../core/model/photo-outline.ts";
import { type Loop, polyArea } from "../mesh-slicing.ts";
import type { BedPath } from "../printing-interface.ts";
import type { PrintedLoop, Walls } from "./walls.ts";
import type { Point } from "./ways.ts";

/** A loop of the outer wall, and the inner ones beside it; or a line by itself, which may lead far across the piece. */
interface Ring {
  readonly outer?: PrintedLoop;
  readonly inner: readonly PrintedLoop[];
}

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

/** Takes the pieces of a layer, each with its outline. */
export function islandsOf(pieces: readonly (Pick<Walls, "outer" | "inner"> & { outline: readonly Loop[] })[]): Islands {
  const islands = pieces
    .flatMap(({ outline, outer, inner }) => {
      const shore = outline.find((loop) => polyArea(loop) > 0);
      return shore ? [{ shore, rings: ringsOf(outer, inner), distanceTo: distanceToBox(shore) }] : [];
    })
    // One may lie in a hole of another.
    .sort((a, b) => polyArea(a.shore) - polyArea(b.shore));
  return {
    all: islands,
    of(path) {
      if (islands.length < 2) return islands[0];
      const start: Point = [path[0]!, path[1]!];
      return islands.find(({ shore, distanceTo }) => !distanceTo(start) && inside(start, shore));
    },
  };
}

/** Every loop begins at its backmost corner, so loops that run side by side also begin side by side. */
function ringsOf(outer: readonly PrintedLoop[], inner: readonly PrintedLoop[]): Ring[] {
  const rings = outer.map((loop) => ({ outer: loop, inner: [] as PrintedLoop[] }));
  const lines: Ring[] = [];
  for (const loop of inner) {
    if (loop.widths) {
      lines.push({ inner: [loop] });
      continue;
    }
    const [x = 0, y = 0] = loop.path;
    const distance = ({ outer: { path } }: (typeof rings)[number]) => Math.hypot(path[0]! - x, path[1]! - y);
    rings.reduce((nearest, ring) => (distance(ring) < distance(nearest) ? ring : nearest)).inner.push(loop);
  }
  return [...rings, ...lines];
}

function distanceToBox(loop: Loop): Island["distanceTo"] {
  const { x, y, w, h } = bounds(loop);
  const beyond = (value: number, least: number, most: number) => Math.max(least - value, value - most, 0);
  return (point) => Math.hypot(beyond(point[0], x, x + w), beyond(point[1], y, y + h));
}
