/** Edges of the model as the views of a drawing sheet. Model and paper are both measured in millimetres. */

import type { LineEnds } from "../../core/geometry/surface-topology.ts";
import { unit } from "../../core/geometry/vectors.ts";
import type { Vec3 } from "../../core/model/types.ts";
import type { Silhouette } from "./silhouette.ts";
import { type Line, visibleLines } from "./visible-lines.ts";

export type ViewName = "front" | "top" | "side" | "iso";

interface Bounds {
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
  readonly w: number;
  readonly h: number;
}

export interface DrawingView {
  readonly name: ViewName;
  /** On the paper. */
  readonly lines: readonly Line[];
  /** The cell of the sheet that the view stands in. */
  readonly box: { readonly x: number; readonly y: number; readonly w: number; readonly h: number };
  /** The view's extents before it was scaled. */
  readonly model: Bounds;
  /** Where the model's point (0, 0) lies on the paper. */
  readonly origin: readonly [number, number];
}

export interface DrawingLayout {
  readonly views: readonly DrawingView[];
  /** Paper millimetres for a millimetre of the model. */
  readonly scale: number;
  readonly dims: { readonly w: number; readonly h: number; readonly d: number };
}

/** A4 across, in millimetres. Another sheet has another `@page` in the dialog, and another shape in its preview. */
export const SHEET = { w: 297, h: 210 } as const;
const CELL = { w: 120, h: 80 } as const;
const LEFT = 14;
const RIGHT = LEFT + CELL.w + 16;
const TOP = 14;
const BOTTOM = TOP + CELL.h + 14;
const CELLS: Readonly<Record<ViewName, readonly [x: number, y: number]>> = {
  front: [LEFT, TOP],
  top: [LEFT, BOTTOM],
  side: [RIGHT, TOP],
  iso: [RIGHT, BOTTOM],
};
/** The isometric view stands above the title block and must not reach into it. */
const LOWEST: Readonly<Partial<Record<ViewName, number>>> = { iso: 178 };
const NAMES = Object.keys(CELLS) as ViewName[];

const SCALES = [5, 4, 2.5, 2, 1, 0.5, 0.4, 0.25, 0.2, 0.1, 0.05, 0.02, 0.01];
/** The rest of a cell belongs to the dimensions. */
const FILLED = 0.85;

const TILT = Math.cos(Math.PI / 6);
const POINTS: Readonly<Record<ViewName, (x: number, y: number, z: number) => readonly [s: number, t: number]>> = {
  front: (x, y) => [x, 0 - y],
  top: (x, _, z) => [x, z],
  side: (_, y, z) => [0 - z, 0 - y],
  iso: (x, y, z) => [(x - z) * TILT, (x + z) * 0.5 - y],
};

/** From the model to who looks at it. */
const DIRECTIONS: Readonly<Record<ViewName, Vec3>> = {
  front: [0, 0, 1],
  top: [0, 1, 0],
  side: [1, 0, 0],
  iso: unit([1, 1, 1]),
};

/** What is seen of the model from one side: its edges, and where its round surfaces end. */
export const seenFrom = (view: ViewName, edges: readonly LineEnds[], silhouette?: Silhouette): Line[] =>
  project([...edges, ...(silhouette?.(DIRECTIONS[view]) ?? [])], view);

function project(segments: readonly LineEnds[], view: ViewName): Line[] {
  const point = POINTS[view];
  return segments.map(([x1, y1, z1, x2, y2, z2]) => {
    const [s1, t1] = point(x1, y1, z1);
    const [s2, t2] = point(x2, y2, z2);
    return [s1, t1, s2, t2];
  });
}

export function bounds2d(lines: readonly Line[]): Bounds {
  let [x0, y0, x1, y1] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [s1, t1, s2, t2] of lines) {
    x0 = Math.min(x0, s1, s2);
    x1 = Math.max(x1, s1, s2);
    y0 = Math.min(y0, t1, t2);
    y1 = Math.max(y1, t1, t2);
  }
  return { x0, y0, x1, y1, w: x1 - x0, h: y1 - y0 };
}

export function layoutDrawing(edges: readonly LineEnds[], silhouette?: Silhouette): DrawingLayout {
  const found = NAMES.map((name) => {
    const seen = seenFrom(name, edges, silhouette);
    // The last pieces of a round rim are too short to be drawn, but the part is as wide as they reach.
    return { name, lines: visibleLines(seen), model: bounds2d(seen) };
  });
  const need = Math.max(1e-9, ...found.flatMap(({ model }) => [model.w / CELL.w, model.h / CELL.h]));
  const scale = SCALES.find((candidate) => candidate * need <= FILLED) ?? 0.01;
  const views = found.map(({ name, lines, model }): DrawingView => {
    const [x, y] = CELLS[name];
    const ox = x + (CELL.w - model.w * scale) / 2 - model.x0 * scale;
    const centered = y + (CELL.h - model.h * scale) / 2 - model.y0 * scale;
    const oy = Math.min(centered, (LOWEST[name] ?? Infinity) - model.y1 * scale);
    return {
      name,
      lines: lines.map(([s1, t1, s2, t2]) => [s1 * scale + ox, t1 * scale + oy, s2 * scale + ox, t2 * scale + oy]),
      box: { x, y, ...CELL },
      model,
      origin: [ox, oy],
    };
  });
  const [front, top] = found;
  return { views, scale, dims: { w: extent(front?.model.w), h: extent(front?.model.h), d: extent(top?.model.h) } };
}

/** A view without lines has no extents. */
const extent = (length = 0) => Math.max(0, length);
