/** What the person tells the outline finder: where to look, and what belongs to the part and what does not. */
import { bounds, distance } from "../../../core/model/photo-outline.ts";
import type { PhotoRegion, Vec2 } from "../../../core/model/types.ts";

export interface Search {
  readonly region: PhotoRegion;
  readonly foreground: readonly Vec2[];
  readonly background: readonly Vec2[];
}

export type Brush = "foreground" | "background";

const MAX_MARKS = 1600;
/** A new mark wipes away those of the other kind that lie this close. */
const WIPED = 0.02;
const NEXT_MARK = 0.004;

/** The region around the outline as it stands, with some background on every side. */
export function startSearch(outline: readonly Vec2[] | null): Search {
  const { x, y, w, h } = outline && outline.length > 2 ? bounds(outline) : { x: 0.08, y: 0.08, w: 0.84, h: 0.84 };
  const [left, top] = [Math.max(0.015, x - 0.04), Math.max(0.015, y - 0.04)];
  const [right, bottom] = [Math.min(0.97, x + w + 0.04), Math.min(0.97, y + h + 0.04)];
  return { region: { x: left, y: top, w: right - left, h: bottom - top }, foreground: [], background: [] };
}

/** The region between a corner that stays and the dragged one. Marks made for another region are gone. */
export function searchBetween([ox, oy]: Vec2, [px, py]: Vec2): Search {
  const x = Math.max(0.005, Math.min(ox, px));
  const y = Math.max(0.005, Math.min(oy, py));
  const region = { x, y, w: Math.min(Math.abs(ox - px), 0.995 - x), h: Math.min(Math.abs(oy - py), 0.995 - y) };
  return { region, foreground: [], background: [] };
}

export function marked(search: Search, brush: Brush, point: Vec2): Search {
  const other: Brush = brush === "foreground" ? "background" : "foreground";
  const left = { ...search, [other]: search[other].filter((mark) => distance(mark, point) > WIPED) };
  const marks = search[brush];
  const last = marks.at(-1);
  if (marks.length >= MAX_MARKS || (last && distance(last, point) <= NEXT_MARK)) return left;
  return { ...left, [brush]: [...marks, point] };
}
