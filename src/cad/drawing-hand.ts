/** A hand that draws a shape into the fields beside a canvas. A stroke that is broken off leaves them as they were. */
import { drawingPoint } from "../core/look/drawing-canvas.ts";
import type { Vec2 } from "../core/model/types.ts";
import { oncePerFrame } from "../core/platform/once-per-frame.ts";
import { HEIGHT, WIDTH } from "./top-view.ts";

interface DrawingHost {
  readonly canvas: HTMLCanvasElement;
  /** The millimetres that the width of the view shows. */
  span(): number;
  isBusy(): boolean;
  /** What the fields say of a point in mm from the middle of the view, to the right and down. */
  place(at: Vec2): Vec2;
  /** Returns what puts everything back. */
  begin(at: Vec2): () => void;
  draw(from: Vec2, to: Vec2): void;
}

interface Stroke {
  readonly pointer: number;
  readonly from: Vec2;
  takeBack(): void;
}

/** Returns what ends a stroke whose dialog is closed. */
export function followDrawingHand({ canvas, span, isBusy, place, begin, draw }: DrawingHost): () => void {
  function placeOf(event: PointerEvent): Vec2 {
    const [x, y] = drawingPoint(canvas, event, WIDTH, HEIGHT);
    const scale = span() / WIDTH;
    return place([(x - WIDTH / 2) * scale, (y - HEIGHT / 2) * scale]);
  }
  let stroke: Stroke | undefined;
  const moves = oncePerFrame((event: PointerEvent) => stroke && draw(stroke.from, placeOf(event)));
  const isDrawing = ({ pointerId }: PointerEvent) => pointerId === stroke?.pointer;
  function end() {
    moves.drop();
    stroke = undefined;
  }

  canvas.onpointerdown = (event) => {
    if (stroke || isBusy() || !event.isPrimary || event.button !== 0) return;
    canvas.setPointerCapture(event.pointerId);
    const from = placeOf(event);
    stroke = { pointer: event.pointerId, from, takeBack: begin(from) };
  };
  canvas.onpointermove = (event) => {
    if (isDrawing(event)) moves.add(event);
  };
  canvas.onpointerup = (event) => {
    if (!isDrawing(event)) return;
    moves.finish();
    end();
  };
  canvas.onpointercancel = (event) => {
    if (!isDrawing(event)) return;
    stroke?.takeBack();
    end();
  };
  return end;
}

/** What these fields hold now: returns what writes it back. */
export function remembered(fields: readonly HTMLInputElement[]): () => void {
  const values = fields.map((field) => [field, field.value] as const);
  return () => {
    for (const [field, value] of values) field.value = value;
  };
}
