/** Vectors taken axis by axis, for whom a plain `map` would forget that there are three numbers. */
import type { Vec3 } from "./types.ts";

export type Axis = 0 | 1 | 2;
export const AXES: readonly Axis[] = [0, 1, 2];

export const perAxis = (value: (axis: Axis) => number): Vec3 => [value(0), value(1), value(2)];

export const mapped = (vector: Vec3, change: (value: number, axis: Axis) => number): Vec3 =>
  perAxis((axis) => change(vector[axis], axis));

/** The vector with one number changed. */
export const withAxis = (vector: Vec3, axis: number, value: number): Vec3 =>
  mapped(vector, (old, own) => (own === axis ? value : old));
