/** The drawings of the quick sketch and the hole dialog: the view from above, and the section under a hole. */

import { type Drawing, startDrawing, strokeLine } from "../core/look/drawing-canvas.ts";
import type { Body, FlatProfile, Hole, Vec2 } from "../core/model/types.ts";
import type { DrawnShape } from "./drawn-shape.ts";

export const WIDTH = 600;
export const HEIGHT = 360;

interface DrilledBody {
  readonly body: Body;
  /** The outline of a body that has no plain profile. */
  readonly footprint: Path2D | undefined;
  readonly profile: FlatProfile | undefined;
  readonly holes: readonly Hole[];
}

interface TopView {
  /** The millimetres that fit into the width. */
  readonly span: number;
  readonly sketch?: DrawnShape & { readonly profile: FlatProfile };
  /** A drawn shape of any other form, in millimetres. */
  readonly outline?: Path2D;
  readonly drilled?: DrilledBody;
  /** The rim of the surface that is drawn on, in millimetres. */
  readonly ground?: Path2D;
}

export const gridStep = (span: number): number => (span > 300 ? 100 : 10);

export function paintTopView(canvas: HTMLCanvasElement, { span, sketch, outline, drilled, ground }: TopView): void {
  const drawing = startDrawing(canvas, WIDTH, HEIGHT);
  if (!drawing) return;
  paintGrid(drawing, span);
  drawing.pen.translate(WIDTH / 2, HEIGHT / 2);
  const scale = WIDTH / span;
  if (ground) {
    drawing.pen.strokeStyle = drawing.color("text-3");
    drawing.pen.lineWidth = 1.5;
    drawing.pen.stroke(scaled(ground, scale));
  }
  if (sketch) paintDrawn(drawing, partPath(sketch.profile, sketch.center, [sketch.width, sketch.depth], scale));
  if (outline) paintDrawn(drawing, scaled(outline, scale));
  if (drilled) paintDrilled(drawing, drilled, scale);
}

function scaled(path: Path2D, scale: number): Path2D {
  const result = new Path2D();
  result.addPath(path, new DOMMatrix().scale(scale));
  return result;
}

function paintGrid({ pen, color }: Drawing, span: number) {
  const step = (gridStep(span) * WIDTH) / span;
  pen.lineWidth = 1;
  // The axes come last, over the other lines.
  for (let i = Math.floor(WIDTH / 2 / step); i >= 0; i--) {
    pen.strokeStyle = color(i ? "line" : "edge");
    for (const offset of [i * step, -i * step]) {
      strokeLine(pen, [WIDTH / 2 + offset, 0], [WIDTH / 2 + offset, HEIGHT]);
      strokeLine(pen, [0, HEIGHT / 2 + offset], [WIDTH, HEIGHT / 2 + offset]);
    }
  }
}

function paintDrawn({ pen, color }: Drawing, path: Path2D) {
  pen.fillStyle = pen.strokeStyle = color("act");
  pen.lineWidth = 2;
  pen.globalAlpha = 0.2;
  pen.fill(path, "evenodd");
  pen.globalAlpha = 1;
  pen.stroke(path);
}

function partPath(profile: FlatProfile, center: Vec2, size: Vec2, scale: number): Path2D {
  const [x, z] = [center[0] * scale, center[1] * scale];
  const [a, b] = [Math.max(0.1, (size[0] * scale) / 2), Math.max(0.1, (size[1] * scale) / 2)];
  const path = new Path2D();
  if (profile === "circle") path.ellipse(x, z, a, b, 0, 0, 2 * Math.PI);
  else path.rect(x - a, z - b, 2 * a, 2 * b);
  return path;
}

function paintDrilled({ pen, color }: Drawing, { body, footprint, profile, holes }: DrilledBody, scale: number) {
  pen.fillStyle = color("scroll");
  if (footprint) {
    pen.save();
    pen.scale(scale, scale);
    pen.fill(footprint);
    pen.restore();
  } else {
    pen.fill(partPath(profile ?? "rectangle", [0, 0], [body.size[0], body.size[2]], scale));
  }
  pen.fillStyle = color("bg");
  pen.strokeStyle = color("sel");
  pen.lineWidth = 2;
  for (const { x, z, diameter } of holes) {
    if (!(diameter > 0) || !Number.isFinite(x + z + diameter)) continue;
    const path = partPath("circle", [x, z], [diameter, diameter], scale);
    pen.fill(path);
    pen.stroke(path);
  }
}

/** The material under a hole, and how deep the hole reaches; undefined without material. */
export function paintSection(canvas: HTMLCanvasElement, share: number | undefined): void {
  const drawing = startDrawing(canvas, 360, 64);
  if (!drawing || share === undefined) return;
  const { pen, color } = drawing;
  pen.fillStyle = color("scroll");
  pen.fillRect(20, 8, 320, 48);
  pen.fillStyle = color("bg");
  pen.fillRect(156, 7, 48, 1 + 48 * Math.min(1, Math.max(0, share || 0)));
}
