/** Places and extents along three directions at right angles, which needn't be those of the world. */
import type { TopoDS_Shape } from "replicad-opencascadejs";
import { add, dot, scaled } from "../../core/geometry/vectors.ts";
import { perAxis } from "../../core/model/axes.ts";
import type { Vec3 } from "../../core/model/types.ts";
import type { KernelScope } from "./kernel.ts";
import { boundsOf } from "./measures.ts";
import type { Extent } from "./placement-rule.ts";
import { transformed } from "./solids.ts";
import { axes, ORIGIN } from "./wires.ts";

/** Right-handed. */
export type Frame = readonly [Vec3, Vec3, Vec3];

export const within = (frame: Frame, place: Vec3): Vec3 => perAxis((axis) => dot(place, frame[axis]));
export const outOf = (frame: Frame, [a, b, c]: Vec3): Vec3 =>
  add(add(scaled(frame[0], a), scaled(frame[1], b)), scaled(frame[2], c));

export function extentOf(scope: KernelScope, shape: TopoDS_Shape, frame: Frame): Extent {
  const isAlongWorld = frame.every((direction) => direction.some((part) => Math.abs(part) > 1 - 1e-9));
  if (isAlongWorld) {
    const { min, max } = boundsOf(scope, shape);
    const [a, b] = [within(frame, min), within(frame, max)];
    return { min: perAxis((axis) => Math.min(a[axis], b[axis])), max: perAxis((axis) => Math.max(a[axis], b[axis])) };
  }
  const { oc, keep } = scope;
  const change = keep(new oc.gp_Trsf());
  change.SetTransformation(keep(new oc.gp_Ax3(axes(scope, ORIGIN, frame[2], frame[0]))));
  return boundsOf(scope, transformed(scope, shape, change));
}
