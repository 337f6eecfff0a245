/** What a hand does in the drawing: it adds points, closes the outline, opens the forms and pulls corners. */

import { drawingPoint } from "../../core/look/drawing-canvas.ts";
import { toStep } from "../../core/model/numbers.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { oncePerFrame } from "../../core/platform/once-per-frame.ts";
import type { SideEditor } from "./side-editor.ts";
import { closed, nextPoint, type Sketch, withCornerAt, withPoint } from "./sketch-edits.ts";
import { closesAt, HEIGHT, pressed, type SketchView, toDrawing, toMillimetres, WIDTH } from "./sketch-view.ts";

interface SketchHandHost {
  readonly canvas: HTMLCanvasElement;
  readonly editor: SideEditor;
  sketch(): Sketch;
  view(): SketchView;
  /** The step of the grid, in mm. */
  snap(): number;
  isBusy(): boolean;
  /** Takes over the changed sketch; a refusal is shown. */
  edit(change: () => Sketch): void;
  /** Only the drawing, when nothing but the cursor has moved. */
  paint(): void;
}

interface SketchHand {
  /** Where the next point would stand. */
  cursor(): Vec2 | undefined;
  /** Lets go of everything. */
  reset(): void;
}

/** A finger misses by more than a mouse. */
const TOUCH_REACH = 1.5;
/** A corner that moved less was only pressed. */
const DRAG_START = 4;

interface Drag {
  readonly corner: number;
  readonly press: Vec2;
  /** Every move starts from here, so that the solver's small errors don't add up. */
  readonly from: Sketch;
  moved: boolean;
}

export function setupSketchHand({
  canvas,
  editor,
  sketch,
  view,
  snap,
  isBusy,
  edit,
  paint,
}: SketchHandHost): SketchHand {
  let cursor: Vec2 | undefined;
  let drag: Drag | undefined;

  const position = (event: PointerEvent) => drawingPoint(canvas, event, WIDTH, HEIGHT);
  const placed = (event: PointerEvent) =>
    nextPoint(sketch(), toMillimetres(view(), position(event)), {
      snap: snap(),
      free: event.shiftKey,
      revolve: view().revolve,
    });

  function press(event: PointerEvent) {
    if (isBusy() || drag || !event.isPrimary || event.button !== 0) return;
    if (editor.isOpen()) {
      editor.close();
      return;
    }
    const at = position(event);
    const target = pressed(sketch(), view(), at, event.pointerType === "mouse" ? 1 : TOUCH_REACH);
    switch (target.what) {
      case "close":
        return edit(() => closed(sketch()));
      case "plane":
        return addPoint(placed(event));
      case "side":
      case "corner":
        return editor.open(target.what, target.i, at);
      case "hold":
        canvas.setPointerCapture(event.pointerId);
        drag = { corner: target.i, press: at, from: sketch(), moved: false };
    }
  }

  function addPoint(point: Vec2) {
    const closes = closesAt(sketch(), view(), toDrawing(view(), point));
    edit(() => (closes ? closed(sketch()) : withPoint(sketch(), point)));
  }

  function move(event: PointerEvent) {
    if (drag) pull(drag, event);
    else if (!sketch().closed && !editor.isOpen() && !isBusy()) {
      cursor = placed(event);
      paint();
    }
  }

  function pull(held: Drag, event: PointerEvent) {
    const at = position(event);
    held.moved ||= Math.hypot(at[0] - held.press[0], at[1] - held.press[1]) >= DRAG_START;
    if (!held.moved) return;
    const step = event.shiftKey ? 0 : snap();
    const [x, z] = toMillimetres(view(), at);
    const pulled = withCornerAt(held.from, held.corner, [toStep(x, step), toStep(z, step)]);
    if (pulled) edit(() => pulled);
  }

  const moves = oncePerFrame(move);
  canvas.onpointerdown = press;
  canvas.onpointermove = moves.add;
  canvas.onpointerup = () => {
    moves.finish();
    const held = drag;
    drag = undefined;
    if (held && !held.moved) editor.open("corner", held.corner, held.press);
  };
  canvas.onpointercancel = () => {
    moves.drop();
    const held = drag;
    drag = undefined;
    if (held) edit(() => held.from);
  };
  canvas.onpointerleave = () => {
    if (drag) return;
    moves.drop();
    cursor = undefined;
    paint();
  };
  // Else the press would take the focus from the field that it has just opened, and a finger would press on what lies there.
  for (const follower of ["mousedown", "touchend"]) {
    canvas.addEventListener(follower, (event) => event.cancelable && event.preventDefault());
  }

  return {
    cursor: () => cursor,
    reset() {
      moves.drop();
      cursor = drag = undefined;
    },
  };
}
