/** Moving, turning and scaling a selection: from what the hand and the keyboard say to where each vertex goes. */
import { MathUtils, Quaternion, Vector3 } from "three";
import { add, dot, scaled, subtract } from "../../core/geometry/vectors.ts";
import { toStep } from "../../core/model/numbers.ts";
import { distance } from "../../core/model/photo-outline.ts";
import type { Vec2, Vec3 } from "../../core/model/types.ts";

export type TransformKind = "move" | "rotate" | "scale";
export type AxisName = "x" | "y" | "z";
export type Move = (point: Vec3) => Vec3;

export const AXES: Readonly<Record<AxisName, Vec3>> = { x: [1, 0, 0], y: [0, 1, 0], z: [0, 0, 1] };

/** What a transform is told while it runs. Screen points are pixels, with y downwards. */
export interface TransformInput {
  /** The middle of the selection, in the mesh and on the screen. */
  readonly pivot: Vec3;
  readonly center: Vec2;
  readonly start: Vec2;
  readonly pointer: Vec2;
  /** How far the pointer has moved through the pivot's plane; undefined when it points past that. */
  readonly dragged: Vec3 | undefined;
  readonly axis: Vec3 | undefined;
  readonly towardsCamera: Vec3;
  readonly typed: string;
  readonly snap: boolean;
}

interface Transform {
  readonly move: Move;
  /** What it comes to, for the person to read. */
  readonly reading: string;
}

export const TRANSFORMS: Record<TransformKind, (input: TransformInput, label?: string) => Transform> = {
  move({ dragged = [0, 0, 0], axis, typed, snap }, label = "Posun") {
    const value = typedValue(typed);
    const offset = value === undefined ? dragOffset(dragged, axis, snap) : scaled(axis ?? AXES.x, value);
    const [x, y, z] = offset.map((part) => part.toFixed(2));
    const reading = axis ? `${label} ${dot(offset, axis).toFixed(2)} mm` : `${label} X ${x} · Y ${y} · Z ${z} mm`;
    return { move: (point) => add(point, offset), reading };
  },
  scale({ pivot, center, start, pointer, axis, typed, snap }) {
    const factor =
      typedValue(typed) ?? snapped(distance(pointer, center) / Math.max(20, distance(start, center)), snap && 0.1);
    return {
      move: axis ? stretched(pivot, axis, factor) : scaledAbout(pivot, factor),
      reading: `Měřítko ${factor.toFixed(3)}× (${Math.round(factor * 100)} %)`,
    };
  },
  rotate({ pivot, center, start, pointer, axis, towardsCamera, typed, snap }) {
    const angle = typedValue(typed) ?? snapped(direction(center, pointer) - direction(center, start), snap && 15);
    return { move: turnedAbout(pivot, axis ?? towardsCamera, angle), reading: `Otočení ${angle.toFixed(1)}°` };
  },
};

/** The part of a drag that counts; snapping leaves whole millimetres. */
export function dragOffset(dragged: Vec3, axis?: Vec3, snap = false): Vec3 {
  const [x, y, z] = axis ? scaled(axis, dot(dragged, axis)) : dragged;
  return snap ? [Math.round(x), Math.round(y), Math.round(z)] : [x, y, z];
}

export const scaledAbout =
  (pivot: Vec3, factor: number): Move =>
  (point) =>
    add(pivot, scaled(subtract(point, pivot), factor));

const stretched =
  (pivot: Vec3, axis: Vec3, factor: number): Move =>
  (point) =>
    add(point, scaled(axis, dot(subtract(point, pivot), axis) * (factor - 1)));

/** Turns by degrees, counter-clockwise seen from where the axis points to. */
export function turnedAbout(pivot: Vec3, axis: Vec3, degrees: number): Move {
  const turn = new Quaternion().setFromAxisAngle(new Vector3(...axis), MathUtils.degToRad(degrees));
  return (point) => add(pivot, new Vector3(...subtract(point, pivot)).applyQuaternion(turn).toArray());
}

/** What the keys typed so far say; undefined while they are no number yet, as "5." or "-". */
function typedValue(text: string): number | undefined {
  return /^-?\d*\.?\d+$/.test(text) ? Number(text) : undefined;
}

/** The typed text after one more key; undefined when the key is no part of a number. */
export function withKey(text: string, key: string): string | undefined {
  if (/^[\d.]$/.test(key)) return text + key;
  // The decimal key of a Czech keyboard.
  if (key === ",") return `${text}.`;
  if (key === "-") return text.startsWith("-") ? text.slice(1) : `-${text}`;
  return key === "Backspace" ? text.slice(0, -1) : undefined;
}

const snapped = (value: number, step: number | false): number => (step ? toStep(value, step) : value);
/** In degrees, counter-clockwise as the person sees it. */
const direction = (from: Vec2, to: Vec2): number => (Math.atan2(from[1] - to[1], to[0] - from[0]) * 180) / Math.PI;
