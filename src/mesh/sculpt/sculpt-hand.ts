/** Which pointer sculpts and which turns the view. */
import type { Vec2 } from "../../core/model/types.ts";
import { giveToCamera, isForCamera } from "../camera-gestures.ts";
import type { SculptView } from "./sculpt-view.ts";
import { type Sample, sampleOf } from "./stroke-rules.ts";
import type { Stroke } from "./strokes.ts";

/** A hand that holds a pen also rests on the screen (milliseconds since the pen last touched it). */
const PALM_REST = 1500;
/** The mouse has no second finger, but a second button. */
const RIGHT = 2;

interface HandHost {
  readonly view: SculptView;
  /** The tool turns the view. */
  isViewTool(): boolean;
  /** Whether a second finger may turn the view while another tool is chosen. */
  hasFreeOrbit(): boolean;
  begin(sample: Sample): Stroke | undefined;
  /** The stroke is over. One that was broken off must leave no trace. */
  end(finished: boolean): void;
  /** A stroke has begun or ended. */
  refresh(): void;
  /** The pointer is over this point of the window, or nowhere. */
  showCursor(at?: Vec2): void;
}

interface SculptHand {
  isSculpting(): boolean;
  /** Breaks a running stroke off; returns whether there was one. */
  drop(): boolean;
  /** Lets the stroke catch up with the pointer. */
  advance(): void;
}

export function setupSculptHand(host: HandHost, signal: AbortSignal): SculptHand {
  const { canvas, controls } = host.view;
  /** Every pointer that is down, by its newest event. */
  const down = new Map<number, PointerEvent>();
  let drawing: { readonly pointer: number; readonly stroke: Stroke } | undefined;
  let isOrbiting = false;
  let penAt = Number.NEGATIVE_INFINITY;

  function press(event: PointerEvent) {
    if (isForCamera(event)) return;
    if (event.pointerType === "pen") penAt = event.timeStamp;
    else if (event.pointerType === "touch" && !down.size && event.timeStamp - penAt < PALM_REST) {
      event.stopImmediatePropagation();
      return;
    }
    const [first] = down.values();
    down.set(event.pointerId, event);
    if (host.isViewTool() || isOrbiting) return;
    if (host.hasFreeOrbit() && (first || event.button === RIGHT)) {
      end(false);
      isOrbiting = true;
      host.showCursor();
      if (first) giveToCamera(controls, first);
      return;
    }
    event.stopImmediatePropagation();
    if (!first && event.button === 0 && event.isPrimary) begin(event);
  }

  function begin(event: PointerEvent) {
    const sample = sampleOf(event);
    const stroke = host.begin(sample);
    if (!stroke) return;
    drawing = { pointer: event.pointerId, stroke };
    controls.enabled = false;
    canvas.setPointerCapture(event.pointerId);
    host.showCursor(sample.at);
    host.refresh();
  }

  function end(finished: boolean) {
    if (!drawing) return;
    const { stroke } = drawing;
    if (finished) {
      stroke.advance?.(24, 100);
      stroke.finish?.();
    }
    drawing = undefined;
    controls.enabled = true;
    host.end(finished);
    host.refresh();
  }

  function move(event: PointerEvent) {
    const isDown = down.has(event.pointerId);
    if (isDown) down.set(event.pointerId, event);
    const isPalm = event.pointerType === "touch" && !isDown;
    if (host.isViewTool() || isOrbiting || isPalm || !event.isPrimary) return;
    const sample = sampleOf(event);
    if (drawing?.pointer === event.pointerId) drawing.stroke.move(sample);
    host.showCursor(sample.at);
  }

  function lift(event: PointerEvent) {
    down.delete(event.pointerId);
    if (!down.size) isOrbiting = false;
    if (drawing?.pointer !== event.pointerId) return;
    end(event.type === "pointerup");
    if (event.pointerType === "touch") host.showCursor();
  }

  // Before the camera, which listens on the same canvas.
  canvas.addEventListener("pointerdown", press, { capture: true, signal });
  canvas.addEventListener("pointermove", move, { signal });
  for (const type of ["pointerup", "pointercancel", "lostpointercapture"] as const) {
    canvas.addEventListener(type, lift, { signal });
  }
  canvas.addEventListener("pointerleave", () => host.showCursor(), { signal });
  canvas.addEventListener("contextmenu", (event) => event.preventDefault(), { signal });

  return {
    isSculpting: () => drawing !== undefined,
    drop() {
      const wasDrawing = drawing !== undefined;
      end(false);
      return wasDrawing;
    },
    advance() {
      // What a frame cannot hold waits for the next one: the picture never stands still under the hand.
      drawing?.stroke.advance?.(8, 12);
    },
  };
}
