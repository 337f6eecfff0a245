/** Where the outline stands in the drawing, and what a press on the drawing means. Positions are drawing units. */
import type { Vec2 } from "../../core/model/types.ts";
import { constraintBadge } from "./constraints.ts";
import { oneDecimal, type Sketch, sideCount, sideEnds, sideLength } from "./sketch-edits.ts";
import { arcMid } from "./sketch-profile.ts";

export const WIDTH = 640;
export const HEIGHT = 420;

export interface SketchView {
  /** The millimetres that fit into the width. */
  readonly span: number;
  /** Half an outline is drawn, to the right of the axis that it turns about. */
  readonly revolve: boolean;
  /** Marks and texts are drawn this much larger, so that they stay readable in a drawing that is shown small. */
  readonly markScale: number;
}

const originX = ({ revolve }: SketchView): number => (revolve ? WIDTH / 4 : WIDTH / 2);

/** The width in millimetres in which an outline around the middle is seen whole, with room for its lengths. */
export function widthAround(points: readonly Vec2[]): number {
  const farthest = (axis: 0 | 1) => Math.max(...points.map((point) => Math.abs(point[axis])));
  return 2.6 * Math.max(farthest(0), farthest(1) * (WIDTH / HEIGHT));
}

export function toDrawing(view: SketchView, [x, z]: Vec2): Vec2 {
  const scale = WIDTH / view.span;
  return [originX(view) + x * scale, HEIGHT / 2 + z * scale];
}

export function toMillimetres(view: SketchView, [x, y]: Vec2): Vec2 {
  const scale = WIDTH / view.span;
  return [(x - originX(view)) / scale, (y - HEIGHT / 2) / scale];
}

interface SideLabel {
  readonly at: Vec2;
  readonly text: string;
  /** There is no room for it beside those of longer sides. */
  readonly isHidden: boolean;
}

export function segLabels(sketch: Sketch, view: SketchView): SideLabel[] {
  const labels = Array.from({ length: sideCount(sketch) }, (_, i) => {
    const bulge = sketch.bulges[i] ?? 0;
    const badge = constraintBadge(sketch.constraints, i);
    const length = sideLength(sketch, i);
    return {
      length,
      at: toDrawing(view, arcMid(...sideEnds(sketch, i), bulge)),
      text: `${bulge ? "◠ " : ""}${oneDecimal(length)} mm${badge && `  ${badge}`}`,
    };
  });
  if (labels.length <= FEW_SIDES) return labels.map(({ at, text }) => ({ at, text, isHidden: false }));
  const shown: typeof labels = [];
  for (const label of labels.toSorted((a, b) => b.length - a.length)) {
    const isCovered = shown.some(
      ({ at, text }) =>
        Math.abs(at[1] - label.at[1]) < 22 * view.markScale &&
        Math.abs(at[0] - label.at[0]) < halfWidth(text, view) + halfWidth(label.text, view),
    );
    if (!isCovered) shown.push(label);
  }
  return labels.map((label) => ({ at: label.at, text: label.text, isHidden: !shown.includes(label) }));
}

/** So many sides can be told apart also when their labels touch. */
const FEW_SIDES = 12;
const halfWidth = (text: string, { markScale }: SketchView): number => Math.max(38, 3.6 * text.length) * markScale;

/** What was pressed: `hold` is a corner that may be dragged, `plane` free space for the next point. */
type Pressed =
  { readonly what: "close" | "plane" | "nothing" } | { readonly what: "hold" | "side" | "corner"; readonly i: number };

/** `reach` is how much farther than a mouse this pointer may miss. */
export function pressed(sketch: Sketch, view: SketchView, press: Vec2, reach = 1): Pressed {
  const { points, closed } = sketch;
  const scale = view.markScale * reach;
  const near = (radius: number) =>
    points.findIndex((point) => isWithinReach(toDrawing(view, point), press, radius * scale));
  // Before the labels, which cover the first point of a small shape.
  if (closesAt(sketch, view, press, reach)) return { what: "close" };
  const held = closed ? near(9) : -1;
  if (held >= 0) return { what: "hold", i: held };
  // Beside the length of an open outline there is room for its next point.
  const missed = closed ? reach : 1;
  const side = segLabels(sketch, view).findIndex(
    ({ at, text, isHidden }) =>
      !isHidden &&
      Math.abs(press[1] - at[1]) <= 13 * view.markScale * missed &&
      Math.abs(press[0] - at[0]) <= halfWidth(text, view) * missed,
  );
  if (side >= 0) return { what: "side", i: side };
  if (!closed) return { what: "plane" };
  const corner = near(11);
  return corner >= 0 ? { what: "corner", i: corner } : { what: "nothing" };
}

/** Whether a press or a new point here closes the outline. */
export function closesAt({ points, closed }: Sketch, view: SketchView, at: Vec2, reach = 1): boolean {
  const [first] = points;
  return !closed && points.length >= 3 && isWithinReach(toDrawing(view, first!), at, 12 * view.markScale * reach);
}

const isWithinReach = (a: Vec2, b: Vec2, reach: number): boolean => Math.hypot(a[0] - b[0], a[1] - b[1]) <= reach;
