import { drawingPoint } from "../core/look/drawing-canvas.ts";
import type { Vec2 } from "../core/model/types.ts";
import { oncePerFrame } from "../core/platform/once-per-frame.ts";
import { HEIGHT, WIDTH } from "./top-view.ts";

/** What drawing does. Points are millimetres from the middle of the view, to the right and down. */
interface Drawer {
  /** The millimetres that the width of the view shows. */
  span(): number;
  isFree(): boolean;
  press?(at: Vec2): void;
  drag(from: Vec2, to: Vec2): void;
}

/** Lets one pointer at a time draw on a view from above. The returned function takes the pen away. */
export function setupDrawingHand(canvas: HTMLCanvasElement, drawer: Drawer): () => void {
  let pressed: { readonly pointer: number; readonly at: Vec2 } | undefined;

  function place(event: PointerEvent): Vec2 {
    const [x, y] = drawingPoint(canvas, event, WIDTH, HEIGHT);
    const scale = drawer.span() / WIDTH;
    return [(x - WIDTH / 2) * scale, (y - HEIGHT / 2) * scale];
  }
  const moves = oncePerFrame((event: PointerEvent) => pressed && drawer.drag(pressed.at, place(event)));

  canvas.onpointerdown = (event) => {
    if (!drawer.isFree() || pressed || !event.isPrimary || event.button !== 0) return;
    canvas.setPointerCapture(event.pointerId);
    pressed = { pointer: event.pointerId, at: place(event) };
    drawer.press?.(pressed.at);
  };
  canvas.onpointermove = (event) => {
    if (event.pointerId === pressed?.pointer) moves.add(event);
  };
  canvas.onpointerup = canvas.onpointercancel = (event) => {
    if (event.pointerId !== pressed?.pointer) return;
    moves.finish();
    pressed = undefined;
  };
  return () => {
    moves.drop();
    pressed = undefined;
  };
}
