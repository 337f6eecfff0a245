import { mapped } from "../model/axes.ts";
import type { Vec3 } from "../model/types.ts";

export const add = (a: Vec3, b: Vec3): Vec3 => [a[0] + b[0], a[1] + b[1], a[2] + b[2]];
export const subtract = (a: Vec3, b: Vec3): Vec3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
export const scaled = (a: Vec3, factor: number): Vec3 => [a[0] * factor, a[1] * factor, a[2] * factor];
export const dot = (a: Vec3, b: Vec3): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
export const length = (a: Vec3): number => Math.sqrt(dot(a, a));

export const cross = (a: Vec3, b: Vec3): Vec3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];

/** The vector at length 1; a zero vector stays zero. */
export const unit = (a: Vec3): Vec3 => scaled(a, 1 / (length(a) || 1));

/** The point a fraction `t` of the way from `a` to `b`. */
export const between = (a: Vec3, b: Vec3, t: number): Vec3 => add(a, scaled(subtract(b, a), t));

export const sum = (list: readonly Vec3[]): Vec3 => list.reduce(add, [0, 0, 0]);
export const mean = (list: readonly Vec3[]): Vec3 => scaled(sum(list), 1 / list.length);

/** Turns a point as bodies are turned: about Z, then Y, then X, each about a fixed axis, in degrees. */
export function turned([x, y, z]: Vec3, rot: Vec3): Vec3 {
  const [a, b, c] = mapped(rot, (angle) => (angle * Math.PI) / 180);
  const [x1, y1] = [x * Math.cos(c) - y * Math.sin(c), x * Math.sin(c) + y * Math.cos(c)];
  const [x2, z2] = [x1 * Math.cos(b) + z * Math.sin(b), z * Math.cos(b) - x1 * Math.sin(b)];
  return [x2, y1 * Math.cos(a) - z2 * Math.sin(a), y1 * Math.sin(a) + z2 * Math.cos(a)];
}
