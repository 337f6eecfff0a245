import { turnedAbout } from "../../core/geometry/euler.ts";
import { withAxis } from "../../core/model/axes.ts";
import type { Body, Vec3 } from "../../core/model/types.ts";

export type HingePlace = "center" | "min" | "max";

/** The part after a turn on a hinge whose pin lies along a world axis. */
export const turnedOnHinge = (body: Body, axis: number, place: HingePlace, degrees: number): Body => ({
  ...body,
  ...turnedAbout(body, axis, pivotOf(body, axis, place), degrees),
});

/** The middle of the part, or of one of its ends across the axis. */
export function pivotOf({ pos, size }: Body, axis: number, place: HingePlace): Vec3 {
  if (place === "center") return pos;
  const [first, second] = [0, 1, 2].filter((other) => other !== axis) as [number, number];
  const along = size[second]! > size[first]! ? second : first;
  const half = size[along]! / 2;
  return withAxis(pos, along, pos[along]! + (place === "min" ? -half : half));
}
