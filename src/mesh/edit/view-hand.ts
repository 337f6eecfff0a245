/** What the pointer does in the mesh editor's view: it drives a transform, pulls the selection, or taps. */
import { subtract } from "../../core/geometry/vectors.ts";
import type { Vec2, Vec3 } from "../../core/model/types.ts";
import { oncePerFrame } from "../../core/platform/once-per-frame.ts";
import { giveToCamera, isForCamera } from "../camera-gestures.ts";
import { type HeldVertices, holdVertices } from "./held-vertices.ts";
import type { ModalTransform, TransformHost } from "./modal-transform.ts";
import { AXES, type AxisName, dragOffset } from "./transform-rules.ts";

/** A pointer that moved further (pixels) was turning the view. */
const TAP_REACH = 6;

interface HandHost extends TransformHost {
  readonly modal: ModalTransform;
  /** Whether a press takes hold of the selection instead of turning the view. */
  isMoveMode(): boolean;
  tap(at: Vec2, add: boolean): void;
}

export interface ViewHand {
  isDragging(): boolean;
  /** Holds a running drag to one axis; the same one again frees it. */
  lockAxis(axis: AxisName): void;
  /** As if the running drag had never begun. */
  cancelDrag(): void;
}

interface Drag {
  readonly held: HeldVertices;
  readonly from: Vec3;
  newest: PointerEvent;
  hasStep: boolean;
  axis?: AxisName | undefined;
}

export function setupViewHand(host: HandHost, signal: AbortSignal): ViewHand {
  const { edited, view, modal } = host;
  const { canvas, controls } = view;
  let drag: Drag | undefined;
  let pressed: { readonly pointer: number; readonly at: Vec2 } | undefined;

  const pulls = oncePerFrame(() => {
    const here = drag && view.onPlane(drag.held.pivot, placeOf(drag.newest));
    if (!drag || !here) return;
    beginStep(drag);
    const { held, from, axis } = drag;
    const [x, y, z] = dragOffset(subtract(here, from), axis && AXES[axis]);
    held.move(([px, py, pz]) => [px + x, py + y, pz + z], host.isSymmetric());
    host.follow();
  });

  function startDrag(event: PointerEvent): boolean {
    if (!host.isMoveMode() || !edited.selection.size) return false;
    const held = holdVertices(edited);
    const from = view.onPlane(held.pivot, placeOf(event));
    if (!from) return false;
    drag = { held, from, newest: event, hasStep: false };
    controls.enabled = false;
    canvas.setPointerCapture(event.pointerId);
    return true;
  }

  /** Not before something moves: the press may be the first of two fingers, which only turn the view. */
  function beginStep(started: Drag) {
    if (!started.hasStep) edited.checkpoint();
    started.hasStep = true;
  }

  function letGo() {
    drag = undefined;
    pulls.drop();
    controls.enabled = true;
  }

  function cancelDrag() {
    if (!drag) return;
    const { hasStep } = drag;
    letGo();
    if (hasStep) edited.takeBack();
    host.rebuild();
  }

  function press(event: PointerEvent) {
    if (isForCamera(event)) return;
    if (modal.isRunning()) {
      // The press that ends a transform begins nothing else.
      event.preventDefault();
      event.stopImmediatePropagation();
      pressed = undefined;
      if (event.button === 2) modal.cancel();
      else modal.confirm();
      return;
    }
    if (drag) {
      const { newest } = drag;
      if (event.pointerType !== "touch") return;
      cancelDrag();
      giveToCamera(controls, newest);
      return;
    }
    // Two fingers turn the view, and neither of them taps.
    pressed = event.isPrimary && !startDrag(event) ? { pointer: event.pointerId, at: placeOf(event) } : undefined;
  }

  function move(event: PointerEvent) {
    modal.point(placeOf(event), event.ctrlKey || event.metaKey);
    if (event.pointerId !== drag?.newest.pointerId) return;
    drag.newest = event;
    pulls.add(undefined);
  }

  function lift(event: PointerEvent) {
    if (drag) {
      if (event.pointerId !== drag.newest.pointerId) return;
      pulls.finish();
      beginStep(drag);
      letGo();
      host.rebuild();
      return;
    }
    const start = pressed;
    pressed = undefined;
    if (!start || start.pointer !== event.pointerId) return;
    const at = placeOf(event);
    if (Math.hypot(at[0] - start.at[0], at[1] - start.at[1]) <= TAP_REACH) host.tap(at, event.shiftKey);
  }

  function lose() {
    pressed = undefined;
    cancelDrag();
  }

  // Before the camera, which listens on the same canvas.
  canvas.addEventListener("pointerdown", press, { capture: true, signal });
  canvas.addEventListener("pointermove", move, { signal });
  canvas.addEventListener("pointerleave", modal.leave, { signal });
  canvas.addEventListener("pointerup", lift, { signal });
  canvas.addEventListener("pointercancel", lose, { signal });
  canvas.addEventListener("contextmenu", (event) => event.preventDefault(), { signal });

  return {
    isDragging: () => drag !== undefined,
    lockAxis(axis) {
      if (!drag) return;
      drag.axis = drag.axis === axis ? undefined : axis;
      pulls.add(undefined);
    },
    cancelDrag,
  };
}

const placeOf = ({ clientX, clientY }: PointerEvent): Vec2 => [clientX, clientY];
