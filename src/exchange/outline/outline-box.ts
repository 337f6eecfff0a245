/** The upright rectangle around lines. */
import type { Vec2 } from "../../core/model/types.ts";

export type Box = readonly [left: number, top: number, right: number, bottom: number];

/** A drawing may have more points than a function can take at once. */
export function boxOf(lines: readonly (readonly Vec2[])[]): Box {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const line of lines) {
    for (const [x, y] of line) {
      [left, right] = [Math.min(left, x), Math.max(right, x)];
      [top, bottom] = [Math.min(top, y), Math.max(bottom, y)];
    }
  }
  return [left, top, right, bottom];
}

export const diagonalOf = ([left, top, right, bottom]: Box): number =>
  right < left ? 0 : Math.hypot(right - left, bottom - top);
