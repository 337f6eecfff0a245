/** The numbers behind the gizmo: where a hand has dragged a handle to, and what that makes of a part. */

import { MathUtils, type Ray, Vector3 } from "three";
import { type Axis, mapped, withAxis } from "../../core/model/axes.ts";
import { FARTHEST } from "../../core/model/limits.ts";
import { rounded, toStep } from "../../core/model/numbers.ts";
import type { Body, Vec3 } from "../../core/model/types.ts";
import { AXIS_NAMES, type Transform } from "../state/transform-rules.ts";
import { turnedAbout } from "../state/turns.ts";

/** Millimetres and degrees; 0 is off. */
export const POSITION_STEPS = [0, 1, 5, 10] as const;
export const ROTATION_STEPS = [0, 15, 45] as const;

/** How far along the axis, from its origin, is the point that the ray passes nearest. */
export function axisParameter(ray: Ray, origin: Vector3, axis: Vector3): number {
  const between = origin.clone().sub(ray.origin);
  const [aa, ar, rr] = [axis.dot(axis), axis.dot(ray.direction), ray.direction.dot(ray.direction)];
  const across = aa * rr - ar * ar;
  // Seen from its end, an axis leads nowhere.
  return Math.abs(across) < 1e-6 ? 0 : (ar * ray.direction.dot(between) - rr * axis.dot(between)) / across;
}

/** The angle about the axis at which the ray meets the ring's plane, in degrees; none when it runs along the plane. */
export function ringAngle(ray: Ray, origin: Vector3, axis: Vector3): number | undefined {
  const slope = axis.dot(ray.direction);
  const away = slope ? axis.dot(origin.clone().sub(ray.origin)) / slope : -1;
  if (away < 0) return undefined;
  const arm = ray.at(away, new Vector3()).sub(origin);
  const helper = Math.abs(axis.y) < 0.9 ? new Vector3(0, 1, 0) : new Vector3(1, 0, 0);
  const u = helper.cross(axis).normalize();
  const v = axis.clone().cross(u).normalize();
  return MathUtils.radToDeg(Math.atan2(arm.dot(v), arm.dot(u)));
}

/** The same angle, told as the one that is less than half a turn from the last: a hand doesn't jump. */
export const continued = (angle: number, last: number): number => angle - 360 * Math.round((angle - last) / 360);

/** A handle dragged by this much, in millimetres of the part or in degrees. */
interface Pull {
  readonly what: Transform;
  readonly axis: Axis;
  /** The handle's direction in the world. */
  readonly direction: Vector3;
  readonly by: number;
}

/** How much a hand that has gone this far along or around the handle changes the part. */
export function snapped(what: Transform, distance: number, step: number): number {
  // A part grows about its centre, so its side goes half as far as it grows.
  const by = toStep(what === "size" ? 2 * distance : distance, step);
  return what === "rot" ? rounded(by, 1) : by;
}

const LARGEST = 1000;

/** The part's new position, rotation or size. */
export function pulled(body: Body, { what, axis, direction, by }: Pull): Vec3 {
  if (!by) return body[what];
  if (what === "pos") {
    const shift = direction.toArray();
    return mapped(body.pos, (value, i) => MathUtils.clamp(rounded(value + shift[i] * by, 2), -FARTHEST, FARTHEST));
  }
  if (what === "rot") return turnedAbout(body.rot, axis, by, direction);
  const smallest = body.type === "mesh" ? 0.1 : 1;
  return withAxis(body.size, axis, MathUtils.clamp(rounded(body.size[axis] + by, 2), smallest, LARGEST));
}

/** What the hand reads while it drags. */
export const READOUTS: Record<Transform, (axis: Axis, amount: string) => string> = {
  pos: (axis, amount) => `Posun ${AXIS_NAMES[axis]}: ${amount}`,
  rot: (axis, amount) => `Otočení ${AXIS_NAMES[axis]}: ${amount}`,
  size: (axis, amount) => `Rozměr ${AXIS_NAMES[axis]}: ${amount}`,
};

/** `length` is the part's size along the handle. */
export function amountText({ what, by }: Pull, length: number): string {
  if (what === "size") return `${length.toFixed(1)} mm`;
  return `${by >= 0 ? "+" : ""}${what === "pos" ? `${by.toFixed(1)} mm` : `${by.toFixed(0)}°`}`;
}
