/** The order in which a layer is printed: one island after the other, and each line from its nearer end. */
import type { BedPath } from "../printing-interface.ts";
import type { Zigzag } from "./infill.ts";
import type { Island, Islands } from "./islands.ts";
import type { SliceSettings } from "./slice-settings.ts";
import type { PrintedLoop } from "./walls.ts";
import type { FindWay, Point } from "./ways.ts";

interface LayerLines {
  readonly brim: readonly BedPath[];
  readonly islands: Islands;
  readonly infill: readonly Zigzag[];
  readonly findWay: FindWay;
}

export interface Pen {
  /** Moves without printing. */
  moveTo(x: number, y: number): void;
  /**
   * Draws from wherever the last call has left the pen.
   */
  drawTo(x: number, y: number, width: number, isOuterWall: boolean): void;
}

/** Layers are asked for from the bottom up: each begins where the one below has ended, and the first one at `start`. */
export function createRoute(start: Point, { lineWidth }: SliceSettings) {
  /** A shorter way to infill cannot leave the layer: the infill has at least a whole line of the wall around it. */
  const walledOff = 1.5 * lineWidth;
  // Outlives each call of `route`, which is how a layer begins where the one below has ended.
  // Whatever moves the pen must keep it up to date, since all distances are measured from here.
  let at = start;
  const toStart = (path: BedPath) => distance(at, path[0]!, path[1]!);
  const toEnd = (path: BedPath) => distance(at, path[path.length - 2]!, path[path.length - 1]!);
  // A wall with `widths` is an open line and may be printed from either end. One without is a
  // closed loop that begins at its first point.
  const toWall = ({ path, widths }: PrintedLoop) => (widths ? Math.min(toStart(path), toEnd(path)) : toStart(path));

  return function route(pen: Pen, { brim, islands, infill, findWay }: LayerLines): void {
    function moveTo(x: number, y: number): void {
      const next: Point = [x, y];
      for (const corner of findWay(at, next)) pen.moveTo(corner[0], corner[1]);
      at = next;
    }
    function drawLoop(path: BedPath, width = lineWidth, isOuterWall = false): void {
      moveTo(path[0]!, path[1]!);
      for (let i = 2; i < path.length; i += 2) pen.drawTo(path[i]!, path[i + 1]!, width, isOuterWall);
      // Closing the loop ends where `moveTo` has put `at`, so `at` needs no change here.
      pen.drawTo(path[0]!, path[1]!, width, isOuterWall);
    }
    function drawWall({ path, width, widths }: PrintedLoop, isOuterWall = false): void {
      if (!widths) {
        drawLoop(path, width, isOuterWall);
        return;
      }
      const order = widths.map((_, i) => i);
      // Decided once, before `at` moves. Each width belongs to the piece between two neighbouring
      // points. With 3 widths and 4 points, going backwards starts at point 3 and draws to 2, 1
      // and 0 with widths 2, 1 and 0.
      const isBackwards = toEnd(path) < toStart(path);
      const [from, to] = isBackwards ? [1, 0] : [0, 1];
      const point = (i: number): Point => [path[2 * i]!, path[2 * i + 1]!];
      for (const [i, line] of (isBackwards ? order.reverse() : order).entries()) {
        if (!i) moveTo(...point(line + from));
        at = point(line + to);
        pen.drawTo(...at, widths[line]!, isOuterWall);
      }
    }
    function drawLine(x: number, y: number, toX: number, toY: number): void {
      // With lines of 0.42 mm, a start nearer than 0.63 mm is reached directly, without asking
      // `findWay`.
      if (distance(at, x, y) < walledOff) pen.moveTo(x, y);
      else moveTo(x, y);
      pen.drawTo(toX, toY, lineWidth, false);
      at = [toX, toY];
    }
    function fill(zigzags: readonly Zigzag[]): void {
      for (const zigzag of nearestNext(zigzags, (each) => Math.min(toStart(each), toEnd(each)))) {
        const isBackwards = toEnd(zigzag) < toStart(zigzag);
        const step = isBackwards ? -2 : 2;
        // A line takes two points, or four numbers. Backwards through 8 numbers, `i` is 6 and
        // draws to the point at 4, then 2 and draws to the point at 0; -2 isn't an index any more
        // and ends the loop.
        for (let i = isBackwards ? zigzag.length - 2 : 0; i in zigzag; i += 2 * step) {
          drawLine(zigzag[i]!, zigzag[i + 1]!, zigzag[i + step]!, zigzag[i + step + 1]!);
        }
      }
    }

    for (const loop of nearestNext(brim, toStart)) drawLoop(loop);
    // Infill for which `islands.of` finds no island gathers under `undefined` and is printed after
    // all islands.
    const fillings = new Map<Island | undefined, Zigzag[]>();
    for (const zigzag of infill) {
      const island = islands.of(zigzag);
      const filling = fillings.get(island);
      if (filling) filling.push(zigzag);
      else fillings.set(island, [zigzag]);
    }
    for (const island of nearestNext(islands.all, (each) => each.distanceTo(at))) {
      // A ring without an outer wall is judged by its first inner one, so it must have at least
      // one of them.
      for (const { outer, inner } of nearestNext(island.rings, (ring) => toWall(ring.outer ?? ring.inner[0]!))) {
        if (outer) drawWall(outer, true);
        for (const wall of nearestNext(inner, toWall)) drawWall(wall);
      }
      fill(fillings.get(island) ?? []);
      // What is left in the map afterwards is just the infill that hasn't been printed yet.
      fillings.delete(island);
    }
    for (const filling of fillings.values()) fill(filling);
  };
}

const distance = ([x, y]: Point, toX: number, toY: number): number => Math.sqrt((toX - x) ** 2 + (toY - y) ** 2);

/**
 * Being a generator, it measures the distances anew when the loop asks for the next item. By then
 * the previous one is printed and `at` has moved; a list sorted beforehand would go by old
 * distances. Equal distances keep the given order.
 */
function* nearestNext<Item>(items: readonly Item[], distanceTo: (item: Item) => number): Generator<Item> {
  // A copy, because the items are taken out one by one.
  const left = [...items];
  while (left.length) {
    let nearest = 0;
    let least = Infinity;
    for (let i = 0; i < left.length; i++) {
      const distance = distanceTo(left[i]!);
      if (distance >= least) continue;
      nearest = i;
      least = distance;
    }
    yield left.splice(nearest, 1)[0]!;
  }
}
