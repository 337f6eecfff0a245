/** A transform that the mouse drives without a pressed button, as long as it runs; the keyboard can lock an axis or say a number. */
import { subtract } from "../../core/geometry/vectors.ts";
import type { Vec2, Vec3 } from "../../core/model/types.ts";
import { byId } from "../../core/platform/elements.ts";
import { oncePerFrame } from "../../core/platform/once-per-frame.ts";
import type { EditedMesh } from "./edited-mesh.ts";
import { type HeldVertices, holdVertices } from "./held-vertices.ts";
import type { MeshView } from "./mesh-view.ts";
import { AXES, type AxisName, TRANSFORMS, type TransformKind, withKey } from "./transform-rules.ts";

export interface TransformHost {
  readonly edited: EditedMesh;
  readonly view: MeshView;
  isSymmetric(): boolean;
  /** Shows the vertices where they are now. */
  follow(): void;
  /** Shows everything anew when the transform is over. */
  rebuild(): void;
}

/** A direction that is no axis of the world, with its own name for the way along it. */
interface Course {
  readonly direction: Vec3 | undefined;
  readonly label: string;
}

export interface ModalTransform {
  isRunning(): boolean;
  /** With a course the undo step has been begun already. */
  start(kind: TransformKind, course?: Course): void;
  /** The mouse is somewhere over the view. */
  point(at: Vec2, snap: boolean): void;
  /** The mouse has left the view. */
  leave(): void;
  press(key: string): void;
  snap(on: boolean): void;
  confirm(): void;
  /** As if it had never begun. */
  cancel(): void;
}

interface Running {
  readonly kind: TransformKind;
  readonly course: Course | undefined;
  readonly held: HeldVertices;
  readonly center: Vec2;
  readonly start: Vec2;
  readonly startPoint: Vec3 | undefined;
  axis?: AxisName | undefined;
  typed: string;
}

export function createModalTransform({ edited, view, isSymmetric, follow, rebuild }: TransformHost): ModalTransform {
  let running: Running | undefined;
  let pointer: Vec2 = [0, 0];
  let isOverView = false;
  let isSnapping = false;
  const updates = oncePerFrame(update);

  function update() {
    if (!running) return;
    const { kind, course, held, center, start, startPoint, axis, typed } = running;
    const here = view.onPlane(held.pivot, pointer);
    const { move, reading } = TRANSFORMS[kind](
      {
        pivot: held.pivot,
        center,
        start,
        pointer,
        dragged: here && startPoint && subtract(here, startPoint),
        axis: axis ? AXES[axis] : course?.direction,
        towardsCamera: view.towardsCamera(),
        typed,
        snap: isSnapping,
      },
      course?.label,
    );
    held.move(move, isSymmetric());
    follow();
    showReading(reading, running);
  }

  function end() {
    updates.drop();
    running = undefined;
    byId("mesh-edit-reading").hidden = true;
    view.controls.enabled = true;
  }

  return {
    isRunning: () => running !== undefined,
    start(kind, course) {
      if (running || !edited.selectedVerts().size) return;
      if (!course) edited.checkpoint();
      const held = holdVertices(edited);
      const center = view.toWindow(held.pivot);
      // Started by a button: the mouse is still on its way here.
      if (!isOverView) pointer = [center[0] + 80, center[1]];
      const startPoint = view.onPlane(held.pivot, pointer);
      running = { kind, course, held, center, start: pointer, startPoint, typed: "" };
      view.controls.enabled = false;
      byId("mesh-edit-reading").hidden = false;
      update();
    },
    point(at, snap) {
      pointer = at;
      isOverView = true;
      isSnapping = snap;
      if (running) updates.add(undefined);
    },
    leave() {
      isOverView = false;
    },
    press(key) {
      if (!running) return;
      const name = key.toLowerCase();
      if (name in AXES) running.axis = running.axis === name ? undefined : (name as AxisName);
      else running.typed = withKey(running.typed, key) ?? running.typed;
      update();
    },
    snap(on) {
      isSnapping = on;
      update();
    },
    confirm() {
      if (!running) return;
      update();
      running.held.settle();
      end();
      rebuild();
    },
    cancel() {
      if (!running) return;
      end();
      edited.takeBack();
      rebuild();
    },
  };
}

function showReading(reading: string, { axis, course, typed }: Running) {
  byId("mesh-edit-value").textContent = reading;
  byId("mesh-edit-axis").textContent = axis ? ` · osa ${axis.toUpperCase()}` : course?.direction ? " · po normále" : "";
  byId("mesh-edit-typed-label").textContent = typed && " · zadáno ";
  byId("mesh-edit-typed").textContent = typed;
}
