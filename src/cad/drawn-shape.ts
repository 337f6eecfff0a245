/** A rectangle or circle that is drawn with the pointer, on the bed or on a face. */
import { toStep } from "../core/model/numbers.ts";
import type { FlatProfile, Vec2 } from "../core/model/types.ts";

export interface DrawnShape {
  readonly center: Vec2;
  readonly width: number;
  readonly depth: number;
}

/** The length that a side may have, nearest to this one. */
export const side = (length: number): number => Math.min(1000, Math.max(1, length));

/** A rectangle lies between the two points; a circle lies around the first one. */
export function dragged(profile: FlatProfile, from: Vec2, to: Vec2, snap: number): DrawnShape {
  const [dx, dz] = [Math.abs(to[0] - from[0]), Math.abs(to[1] - from[1])];
  if (profile === "circle") {
    const diameter = side(toStep(2 * Math.hypot(dx, dz), snap));
    return { center: from, width: diameter, depth: diameter };
  }
  return { center: [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2], width: side(dx), depth: side(dz) };
}
