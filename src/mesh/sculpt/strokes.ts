/** What a hand can do to a sculpture: brush over it, pull at it, cut it flat. */
import { type BufferGeometry, Vector3 } from "three";
import type { SculptBrushState } from "../../core/geometry/sculpt-brush-state.ts";
import {
  applyGrabBrush,
  applySculptBrush,
  type GrabOptions,
  type SurfaceBrush,
} from "../../core/geometry/sculpt-brushes.ts";
import { trimmedGeometry } from "../../core/geometry/trim.ts";
import { distance } from "../../core/model/photo-outline.ts";
import type { Vec2 } from "../../core/model/types.ts";
import type { SculptView } from "./sculpt-view.ts";
import { dabsBetween, type Sample } from "./stroke-rules.ts";

type StrokeKind = SurfaceBrush | "grab" | "trim";

/** One stroke, from the press that began it to the lift of the pointer. */
export interface Stroke {
  /** The pointer is here now. */
  move(sample: Sample): void;
  /** Catches up with the pointer, at most by so many dabs and for about so long. */
  advance?(most: number, milliseconds: number): void;
  /** The pointer was lifted where it was last. */
  finish?(): void;
}

interface StrokeSurface {
  readonly geometry: BufferGeometry;
  readonly brush: SculptBrushState;
  readonly view: SculptView;
  /** As they are when the stroke begins. */
  readonly options: GrabOptions;
  /** Tells that the surface has changed. */
  changed(): void;
  /** Shows another surface in its place. */
  replace(geometry: BufferGeometry): void;
  /** Shows the line of a cut. */
  showCut(from: Vec2, to: Vec2): void;
}

/** Undefined when this kind of stroke cannot begin here. */
export function startStroke(kind: StrokeKind, first: Sample, surface: StrokeSurface): Stroke | undefined {
  if (kind === "trim") return trimStroke(first, surface);
  return kind === "grab" ? grabStroke(first, surface) : brushStroke(kind, first, surface);
}

const surfaceAt = ({ view, brush }: Pick<StrokeSurface, "view" | "brush">, at: Vec2) =>
  brush.search(view.rayAt(at), "outside")[0];

/** In pixels, so that a stroke has as many dabs whatever the camera's distance. */
const brushDiameter = (view: SculptView, point: Vector3, radius: number) =>
  2 * radius * view.pixelsPerMillimetre(point);

function brushStroke(kind: SurfaceBrush, first: Sample, surface: StrokeSurface): Stroke {
  const { geometry, brush, view, options } = surface;
  const start = surfaceAt(surface, first.at);
  const spacing = Math.max(2, 0.18 * brushDiameter(view, start?.point ?? view.controls.target, options.radius));
  let last = first;
  let newest = first;

  function dab({ at, weight }: Sample) {
    const hit = surfaceAt(surface, at);
    if (!hit) return;
    const direction = hit.softNormal.lengthSq() ? hit.softNormal : hit.normal;
    const strength = options.strength * weight;
    if (applySculptBrush(geometry, brush, hit.point, direction, { ...options, kind, strength })) surface.changed();
  }

  dab(first);
  return {
    move(sample) {
      newest = sample;
    },
    advance(most, milliseconds) {
      const deadline = performance.now() + milliseconds;
      for (const sample of dabsBetween(last, newest, spacing, most)) {
        dab(sample);
        last = sample;
        if (performance.now() > deadline) return;
      }
    },
  };
}

/** A step of the pointer (mm) that is too short to pull at anything. */
const LEAST_PULL = 0.12;
/** How far the hold on the surface follows in one step, as a part of the radius. */
const HOLD_REACH = 0.28;

function grabStroke(first: Sample, surface: StrokeSurface): Stroke | undefined {
  const { geometry, brush, view, options } = surface;
  const hold = surfaceAt(surface, first.at)?.point;
  if (!hold) return undefined;
  return {
    move({ at }) {
      const step = view.onPlane(hold, at)?.sub(hold);
      if (!step || step.length() <= LEAST_PULL || !applyGrabBrush(geometry, brush, hold, step, options)) return;
      hold.add(step.clampLength(0, HOLD_REACH * options.radius));
      surface.changed();
    },
  };
}

/** In pixels; a shorter line was no cut. */
const LEAST_CUT = 12;

/** Cuts off what lies to the left of a line, seen in the direction in which it was drawn. */
function trimStroke({ at: from }: Sample, surface: StrokeSurface): Stroke {
  const { geometry, view } = surface;
  let to = from;
  surface.showCut(from, to);
  return {
    move({ at }) {
      to = at;
      surface.showCut(from, to);
    },
    finish() {
      if (distance(from, to) <= LEAST_CUT) return;
      const start = view.onPlane(view.controls.target, from);
      const end = view.onPlane(view.controls.target, to);
      if (!start || !end) return;
      const normal = new Vector3().subVectors(end, start).cross(view.direction()).normalize();
      const rest = trimmedGeometry(geometry, start, normal);
      if (rest) surface.replace(rest);
    },
  };
}

/** The brush as a circle on the screen, where it lies on the surface. */
export function brushCircle(
  surface: Pick<StrokeSurface, "view" | "brush">,
  at: Vec2,
  radius: number,
): number | undefined {
  const point = surfaceAt(surface, at)?.point;
  return point && Math.min(240, Math.max(8, brushDiameter(surface.view, point, radius)));
}
