/** Draws the sketch: grid, axis, outline, points and lengths. */

import { type Drawing, startDrawing, strokeLine } from "../../core/look/drawing-canvas.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import { distance, oneDecimal, type Sketch } from "./sketch-edits.ts";
import { outline } from "./sketch-profile.ts";
import { HEIGHT, type SketchView, segLabels, toDrawing, WIDTH } from "./sketch-view.ts";

/**
 * What one repaint needs. The optional fields only add marks: without a cursor no line leads on to
 * a next point, and without a side no length stands out.
 */
interface Painting {
  readonly sketch: Sketch;
  readonly view: SketchView;
  /** Where the next point would stand. */
  readonly cursor?: Vec2 | undefined;
  /** The side whose values are being edited. */
  readonly side?: number | undefined;
}

/**
 * Must stay in rising order, because paintGrid takes the first distance that is wide enough.
 */
const GRID_STEPS = [1, 2, 5, 10, 20, 50, 100];

export function paintSketch(canvas: HTMLCanvasElement, painting: Painting): void {
  const drawing = startDrawing(canvas, WIDTH, HEIGHT);
  if (!drawing) return;
  const { pen, font, color } = drawing;
  const { sketch, view, cursor } = painting;
  const { markScale } = view;
  pen.font = `${12 * markScale}px ${font}`;
  pen.textBaseline = "middle";

  // Later steps paint over earlier ones, so the grid lies lowest and the labels stay readable on
  // top of outline and points.
  paintGrid(pen, view, color);
  if (view.revolve) paintAxis(pen, view);
  // An empty sketch still shows its grid and, for a turned part, its axis.
  if (!sketch.points.length) return;
  paintOutline(pen, painting, color);
  paintPoints(pen, painting, color);
  paintLabels(pen, painting, color);
  const last = sketch.points.at(-1);
  if (cursor && last && !sketch.closed) {
    const [x, y] = toDrawing(view, cursor);
    pen.fillStyle = color("act-hover");
    pen.textAlign = "left";
    pen.fillText(`${oneDecimal(distance(last, cursor))} mm`, x + 30, y - 14);
  }
}

type Color = Drawing["color"];

function paintGrid(pen: CanvasRenderingContext2D, view: SketchView, color: Color) {
  const { span, markScale } = view;
  // Lines stand at least 14 units apart: with a span of 200, 2 mm would give 6.4 units and 5 mm
  // gives 16, so 5 is taken. Very wide views fall back to 100.
  const step = GRID_STEPS.find((millimetres) => (millimetres * WIDTH) / span >= 14) ?? 100;
  // Reaches beyond both edges wherever the origin stands, as it moves to a quarter of the width
  // for a turned part. Counting from the origin keeps every fifth line in place.
  for (let i = -Math.ceil(span / step); i * step <= 1.5 * span; i++) {
    const [x, y] = toDrawing(view, [i * step, i * step]);
    pen.strokeStyle = color(i === 0 ? "edge" : i % 5 === 0 ? "control-hover" : "card");
    pen.lineWidth = 1;
    strokeLine(pen, [x, 0], [x, HEIGHT]);
    strokeLine(pen, [0, y], [WIDTH, y]);
  }
  pen.fillStyle = color("text-3");
  pen.textAlign = "left";
  pen.fillText(inLanguage(`mřížka ${step} mm`), 8, HEIGHT - 8 - 6 * markScale);
}

const AXIS = "#f97316";

function paintAxis(pen: CanvasRenderingContext2D, view: SketchView) {
  const [x] = toDrawing(view, [0, 0]);
  pen.strokeStyle = pen.fillStyle = AXIS;
  pen.lineWidth = 2;
  pen.setLineDash([6, 5]);
  strokeLine(pen, [x, 0], [x, HEIGHT]);
  // The pen keeps its dashes, so without this the outline would be dashed too.
  pen.setLineDash([]);
  pen.textAlign = "left";
  pen.fillText(inLanguage("osa otáčení"), x + 8, 14 * view.markScale);
}

function paintOutline(pen: CanvasRenderingContext2D, { sketch, view, cursor }: Painting, color: Color) {
  pen.beginPath();
  // On a fresh path the first lineTo only sets the starting point, so no moveTo is needed.
  for (const point of outline(sketch)) pen.lineTo(...toDrawing(view, point));
  if (cursor && !sketch.closed) pen.lineTo(...toDrawing(view, cursor));
  pen.lineJoin = "round";
  pen.lineWidth = 2;
  pen.strokeStyle = color("act");
  if (sketch.closed) {
    pen.fillStyle = color("act");
    pen.globalAlpha = 0.16;
    pen.fill();
    // Back to full strength before the stroke, or the outline and all that follows would be as
    // faint as the filling.
    pen.globalAlpha = 1;
  }
  pen.stroke();
}

function paintPoints(pen: CanvasRenderingContext2D, { sketch, view }: Painting, color: Color) {
  const { markScale } = view;
  sketch.points.forEach((point, i) => {
    const [x, y] = toDrawing(view, point);
    const radius = sketch.radii[i] ?? 0;
    const closes = i === 0 && !sketch.closed;
    pen.fillStyle = closes ? color("sel") : color(radius ? "warn" : "text");
    pen.beginPath();
    pen.arc(x, y, (closes ? 6 : 4.5) * markScale, 0, 2 * Math.PI);
    pen.fill();
  });
}

function paintLabels(pen: CanvasRenderingContext2D, { sketch, view, side }: Painting, color: Color) {
  pen.textAlign = "center";
  // The same boxes that `pressed` tests, so what is seen is what can be hit. `reach` is half a
  // box, hence the doubled sizes below.
  for (const { what, i, text, at, reach } of segLabels(sketch, view)) {
    const [[x, y], [width, height]] = [at, reach];
    // Sides and corners are both counted from 0, so the number alone could also light up a
    // corner's radius.
    const isOpen = what === "side" && i === side;
    pen.fillStyle = color(isOpen ? "sel" : "control");
    pen.beginPath();
    pen.roundRect(x - width, y - height, 2 * width, 2 * height, 5 * view.markScale);
    pen.fill();
    pen.fillStyle = color(isOpen ? "well" : what === "corner" ? "warn" : "text");
    pen.fillText(text, x, y);
  }
}
