/** Where the outline stands in the drawing, and what a press on the drawing means. Positions are drawing units. */
import type { Vec2 } from "../../core/model/types.ts";
import { constraintBadge } from "./constraints.ts";
import { distance, oneDecimal, type Sketch, sideCount, sideEnds, sideLength } from "./sketch-edits.ts";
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

/** A text in the drawing that opens the form of its side or corner. */
interface Label {
  readonly what: "side" | "corner";
  readonly i: number;
  readonly text: string;
  /** The middle of its box, and how far that reaches from there. */
  readonly at: Vec2;
  readonly reach: Vec2;
}

type Box = Pick<Label, "at" | "reach">;

/** The texts that have room: none lies over another. Those of long sides choose first. */
export function segLabels(sketch: Sketch, view: SketchView): Label[] {
  const { markScale } = view;
  const corners = sketch.points.map((point) => toDrawing(view, point));
  const dots = corners.map((at): Box => ({ at, reach: [6 * markScale, 6 * markScale] }));
  const labels: Label[] = [];
  function put(what: Label["what"], i: number, text: string, placesFor: (reach: Vec2) => readonly Vec2[]) {
    const reach: Vec2 = [(3.6 * text.length + 5) * markScale, 10 * markScale];
    const isClear = (of: readonly Box[]) => (at: Vec2) => of.every((other) => gap({ at, reach }, other) >= 0);
    const places = placesFor(reach).filter(isClear(labels));
    // Where corners crowd there is no other way than over them.
    const at = places.find(isClear(dots)) ?? places[0];
    if (at) labels.push({ what, i, text, at, reach });
  }
  for (const [i, radius] of sketch.radii.entries()) {
    if (radius) put("corner", i, `R${oneDecimal(radius)}`, (reach) => placesAround(corners[i]!, reach, 7 * markScale));
  }
  const lengths = Array.from({ length: sideCount(sketch) }, (_, i) => sideLength(sketch, i));
  for (const i of [...lengths.keys()].sort((a, b) => lengths[b]! - lengths[a]!)) {
    const bulge = sketch.bulges[i] ?? 0;
    const badge = constraintBadge(sketch.constraints, i);
    const text = `${bulge ? "◠ " : ""}${oneDecimal(lengths[i]!)} mm${badge && `  ${badge}`}`;
    const middle = toDrawing(view, arcMid(...sideEnds(sketch, i), bulge));
    put("side", i, text, (reach) => placesAlong(middle, corners, i, reach));
  }
  return labels;
}

const placesAround = ([x, y]: Vec2, [width, height]: Vec2, away: number): Vec2[] =>
  [-1, 1].flatMap((up) => [1, -1].map((right): Vec2 => [x + right * (width + away), y + up * (height + away)]));

/** On the middle of the side, right beside it, first where the outline doesn't lie, or nearer to one of its ends. */
function placesAlong([x, y]: Vec2, corners: readonly Vec2[], i: number, [width, height]: Vec2): Vec2[] {
  const [from, to] = [corners[i]!, corners[(i + 1) % corners.length]!];
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
  const length = Math.hypot(dx, dy) || 1;
  const [nx, ny] = [-dy / length, dx / length];
  const inwards = corners.reduce((sum, corner) => sum + (corner[0] - x) * nx + (corner[1] - y) * ny, 0);
  const beside = (Math.abs(nx) * width + Math.abs(ny) * height) * (inwards > 0 ? -1.7 : 1.7);
  return [0, 0.25, -0.25].flatMap((along) =>
    [0, beside, -beside].map((off): Vec2 => [x + nx * off + dx * along, y + ny * off + dy * along]),
  );
}

/** The gap between two boxes; less than nothing where they overlap. */
const gap = (a: Box, b: Box): number =>
  Math.max(
    Math.abs(a.at[0] - b.at[0]) - a.reach[0] - b.reach[0],
    Math.abs(a.at[1] - b.at[1]) - a.reach[1] - b.reach[1],
  );

/** What was pressed: `hold` is a corner that may be dragged, `plane` free space for the next point. */
type Pressed =
  { readonly what: "close" | "plane" | "nothing" } | { readonly what: "hold" | "side" | "corner"; readonly i: number };

/** `missed` is how much farther than a mouse this pointer may miss. A text under it comes first, then what is nearest. */
export function pressed(sketch: Sketch, view: SketchView, press: Vec2, missed = 1): Pressed {
  const { points, closed } = sketch;
  const scale = view.markScale * missed;
  const finger: Box = { at: press, reach: [0, 0] };
  const label = nearest(segLabels(sketch, view).map((each) => ({ ...each, away: gap(each, finger) })));
  const corner = nearest(points.map((point, i) => ({ i, away: distance(toDrawing(view, point), press) })));
  const isOnText = label && label.away <= 0;
  // Before the labels, which lie around the first point of a small shape; what only missed it may have meant a text.
  if (closesAt(sketch, view, press, isOnText ? 1 : missed)) return { what: "close" };
  if (closed && !isOnText && corner && corner.away <= 11 * scale) return { what: "hold", i: corner.i };
  // Beside the length of an open outline there is room for its next point.
  if (label && label.away <= (closed ? 7 * scale : 3 * view.markScale)) return { what: label.what, i: label.i };
  return { what: closed ? "nothing" : "plane" };
}

const nearest = <Item extends { readonly away: number }>(items: readonly Item[]): Item | undefined =>
  items.toSorted((a, b) => a.away - b.away)[0];

/** Whether a press or a new point here closes the outline. */
export function closesAt({ points, closed }: Sketch, view: SketchView, at: Vec2, reach = 1): boolean {
  const [first] = points;
  return !closed && points.length >= 3 && distance(toDrawing(view, first!), at) <= 12 * view.markScale * reach;
}
