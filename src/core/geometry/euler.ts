import { mapped, withAxis } from "../model/axes.ts";
import type { Body, Vec3 } from "../model/types.ts";
import { add, subtract, turned } from "./vectors.ts";

/** The angles, in degrees, by which a body is turned as `turn` turns a point. */
export function anglesOf(turn: (point: Vec3) => Vec3): Vec3 {
  const [x, y, z] = [turn([1, 0, 0]), turn([0, 1, 0]), turn([0, 0, 1])];
  const upright = Math.hypot(z[1], z[2]);
  const aboutY = Math.atan2(z[0], upright);
  // With the body on end, turns about X and about Z are the same, and X does it all.
  const isOnEnd = upright < 1e-9;
  const aboutX = isOnEnd ? Math.atan2(y[2], y[1]) : Math.atan2(-z[1], z[2]);
  // Almost on end, rounding spoils the share of X, and Z makes up for it.
  const left = (side: Vec3) => side[1] * Math.cos(aboutX) + side[2] * Math.sin(aboutX);
  const aboutZ = Math.atan2(left(x), left(y));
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
