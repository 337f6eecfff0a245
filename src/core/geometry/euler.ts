import { mapped, withAxis } from "../model/axes.ts";
import type { Body, Vec3 } from "../model/types.ts";
import { add, subtract, turned } from "./vectors.ts";

/** The angles, in degrees, by which a body is turned as `turn` turns a point. */
export function anglesOf(turn: (point: Vec3) => Vec3): Vec3 {
  const [x, y, z] = [turn([1, 0, 0]), turn([0, 1, 0]), turn([0, 0, 1])];
  const aboutY = Math.asin(Math.max(-1, Math.min(1, z[0])));
  // With the body on end, turns about X and about Z are the same, and X does it all.
  const isOnEnd = Math.abs(z[0]) >= 0.9999999;
  const aboutX = isOnEnd ? Math.atan2(y[2], y[1]) : Math.atan2(-z[1], z[2]);
  const aboutZ = isOnEnd ? 0 : Math.atan2(-y[0], x[0]);
  return mapped([aboutX, aboutY, aboutZ], (angle) => (angle * 180) / Math.PI);
}

/** Where a body stands, and how it is turned, after a turn about the line through `center` along a world axis. */
export function turnedAbout(
  { pos, rot }: Pick<Body, "pos" | "rot">,
  axis: number,
  center: Vec3,
  degrees: number,
): Pick<Body, "pos" | "rot"> {
  const turn = withAxis([0, 0, 0], axis, degrees);
  return {
    pos: add(turned(subtract(pos, center), turn), center),
    rot: anglesOf((point) => turned(turned(point, rot), turn)),
  };
}
