/** The outline of a file as the sketcher takes it: in millimetres, around the middle, with few enough points to work with. */
import type { Vec2 } from "../../core/model/types.ts";
import { outlineFromDXF } from "./dxf-outline.ts";
import { type ImportedOutline, normalizeOutline, simplify } from "./outline.ts";
import { boxOf } from "./outline-box.ts";
import { outlineFromSVG } from "./svg-outline.ts";

export interface SketchOutline extends ImportedOutline {
  /** How far the outline in the file lies from these points (mm). */
  readonly strayed: number;
}

/** An outline without a size in the world becomes so wide (mm). */
const USUAL_WIDTH = 50;

export function readOutline(fileName: string, text: string): SketchOutline {
  const found = /\.dxf$/i.test(fileName) ? outlineFromDXF(text) : outlineFromSVG(text);
  const kept = simplify(found.points, 150);
  const [left, , right] = boxOf([kept]);
  return {
    ...found,
    points: normalizeOutline(kept, found.mm ? undefined : USUAL_WIDTH),
    strayed: farthestFrom(kept, found.points) * (found.mm ? 1 : USUAL_WIDTH / (right - left)),
  };
}

/** How far the points of a line lie at most from the straight ways between those that were kept of it. */
function farthestFrom(kept: readonly Vec2[], points: readonly Vec2[]): number {
  let [next, farthest] = [1, 0];
  for (const point of points) {
    const [from, to] = [kept[next - 1]!, kept[next] ?? kept[0]!];
    if (point === to) next++;
    else farthest = Math.max(farthest, distanceToWay(point, from, to));
  }
  return farthest;
}

function distanceToWay([x, y]: Vec2, [ax, ay]: Vec2, [bx, by]: Vec2): number {
  const [dx, dy] = [bx - ax, by - ay];
  const along = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy || 1)));
  return Math.hypot(x - ax - along * dx, y - ay - along * dy);
}
