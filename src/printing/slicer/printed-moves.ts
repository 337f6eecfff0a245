/** For tests and benchmarks: G-code read back as the printer runs it, and judged against the model. */
import { inside } from "../../core/model/photo-outline.ts";
import type { Vec2 } from "../../core/model/types.ts";
import type { Loop } from "../mesh-slicing.ts";

export interface PrintedMove {
  readonly layer: number;
  readonly from: Vec2;
  readonly to: Vec2;
  /** mm/s */
  readonly speed: number;
  /** mm of filament; 0 for a travel. */
  readonly filament: number;
}

/** The moves of the layers, without what comes before and after them. */
export function printedMoves(gcode: string): PrintedMove[] {
  const moves: PrintedMove[] = [];
  let layer = -1;
  let [at, extruded]: [Vec2, number] = [[0, 0], 0];
  for (const line of gcode.split("\n")) {
    if (line.startsWith("; konec")) break;
    if (line.startsWith(";LAYER:")) layer = Number(line.slice(7));
    const [, x, y, e, feed] = /^G[01] X([\d.-]+) Y([\d.-]+)(?: E([\d.]+))? F(\d+)/.exec(line) ?? [];
    if (layer < 0 || !x) continue;
    const to: Vec2 = [Number(x), Number(y)];
    const filament = e ? Number(e) - extruded : 0;
    moves.push({ layer, from: at, to, speed: Number(feed) / 60, filament });
    at = to;
    extruded += filament;
  }
  return moves;
}

const lengthOf = ({ from, to }: PrintedMove): number => Math.hypot(to[0] - from[0], to[1] - from[1]);

/** In mm: on less the nozzle leaves nothing. */
const SHORTEST_THREAD = 0.5;

/** How far the nozzle runs without printing, and how often it crosses open air; `sectionOf` gives a layer's outlines. */
export function travelsOf(moves: readonly PrintedMove[], sectionOf: (layer: number) => readonly Loop[]) {
  const travels = moves.filter(({ filament }) => !filament);
  const crossings = travels.filter((move) => outside(move, sectionOf(move.layer)) > SHORTEST_THREAD);
  return { crossings: crossings.length, meters: travels.reduce((sum, move) => sum + lengthOf(move), 0) / 1000 };
}

/** How much of a move lies outside of the outlines, in mm. */
function outside(move: PrintedMove, section: readonly Loop[]): number {
  const { from, to } = move;
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
  const cuts = [0, 1];
  for (const loop of section) {
    let [x1, y1] = loop.at(-1)!;
    for (const [x2, y2] of loop) {
      const [ex, ey] = [x2 - x1, y2 - y1];
      const across = dx * ey - dy * ex;
      const along = ((x1 - from[0]) * ey - (y1 - from[1]) * ex) / across;
      const share = ((x1 - from[0]) * dy - (y1 - from[1]) * dx) / across;
      if (along > 0 && along < 1 && share >= 0 && share < 1) cuts.push(along);
      [x1, y1] = [x2, y2];
    }
  }
  cuts.sort((a, b) => a - b);
  let share = 0;
  for (let i = 1; i < cuts.length; i++) {
    const middle = (cuts[i - 1]! + cuts[i]!) / 2;
    if (!isInside([from[0] + middle * dx, from[1] + middle * dy], section)) share += cuts[i]! - cuts[i - 1]!;
  }
  return share * lengthOf(move);
}

const isInside = (point: Vec2, section: readonly Loop[]): boolean =>
  section.filter((loop) => inside(point, loop)).length % 2 === 1;
