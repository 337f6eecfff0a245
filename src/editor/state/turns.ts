import { Euler, MathUtils, Quaternion, Vector3 } from "three";
import { type Axis, mapped, withAxis } from "../../core/model/axes.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { exactly, withinTurn } from "./transform-rules.ts";

const orientation = (rot: Vec3) => new Quaternion().setFromEuler(new Euler(...mapped(rot, MathUtils.degToRad)));

/** Radians that two orientations may lie apart and still be the same one. */
const SAME = 0.00001;

/**
 * A part's three angles after a turn about this axis, or about `direction` where the axis leads another way. Of the ways to
 * write an orientation it takes the one that only adds to the axis's own angle, else the one nearest to the old numbers.
 */
export function turnedAbout(rot: Vec3, axis: Axis, by: number, direction = new Vector3().setComponent(axis, 1)): Vec3 {
  const after = new Quaternion().setFromAxisAngle(direction, MathUtils.degToRad(by)).multiply(orientation(rot));
  const added = withAxis(rot, axis, exactly(withinTurn(rot[axis] + by)));
  if (orientation(added).angleTo(after) < SAME) return added;
  const { x, y, z } = new Euler().setFromQuaternion(after);
  const one = mapped([x, y, z], (angle) => exactly(MathUtils.radToDeg(angle)) + 0);
  const other = mapped([one[0] + 180, 180 - one[1], one[2] + 180], (angle) => (angle > 180 ? angle - 360 : angle));
  return distance(one, rot) <= distance(other, rot) ? one : other;
}

const distance = (a: Vec3, b: Vec3) => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
