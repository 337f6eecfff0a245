/** Where a part stands, how it is turned and how large it is: every way to change one of the three passes here. */

import { AXES, type Axis, mapped, perAxis, withAxis } from "../../core/model/axes.ts";
import { FARTHEST } from "../../core/model/limits.ts";
import { czechNumber, rounded } from "../../core/model/numbers.ts";
import { valid } from "../../core/model/parts.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { holeError } from "../../core/model/through-holes.ts";
import type { Bodies, Body, Vec3 } from "../../core/model/types.ts";
import { type Unit, unitFactor } from "./display-units.ts";

export type Transform = "pos" | "rot" | "size";
export const AXIS_NAMES = ["X", "Y", "Z"] as const;

/** Positions and lengths are kept to a millionth of a millimetre. */
const DECIMALS = 6;
export const exactly = (value: number): number => rounded(value, DECIMALS);

const sameVector = (a: Vec3, b: Vec3): boolean => a.every((value, axis) => value === b[axis]);
export const sameTransform = (a: Body, b: Body): boolean =>
  sameVector(a.pos, b.pos) && sameVector(a.rot, b.rot) && sameVector(a.size, b.size);

/** An angle within a full turn either way. */
export const withinTurn = (angle: number): number => (Math.abs(angle) > 360 ? angle % 360 : angle);

/** The body with another position, rotation or size. Refuses a size that its holes don't fit into. */
export function withTransform(body: Body, what: Transform, vector: Vec3): Body {
  if (sameVector(body[what], vector)) return body;
  const next = { ...body, [what]: vector };
  if (what === "size") refuse(holeError(next));
  return next;
}

/** The list after a drag: these bodies with their new vectors. One that has gone meanwhile stays away. */
export function withTransforms(bodies: Bodies, what: Transform, vectors: ReadonlyMap<string, Vec3>): Bodies {
  const next = bodies.map((body) => withTransform(body, what, vectors.get(body.id) ?? body[what]));
  return next.some((body, i) => body !== bodies[i]) ? next : bodies;
}

/** What each value may be; `Body` itself allows a little more. */
export function limits(body: Body, what: Transform): readonly [min: number, max: number] {
  if (what === "pos") return [-FARTHEST, FARTHEST];
  if (what === "rot") return [-360, 360];
  return [body.type === "mesh" ? 0.001 : 1, 1000];
}

export interface Change {
  readonly mode: Transform;
  readonly axis: Axis;
  /** Millimetres or degrees. */
  readonly value: number;
  /** A mesh keeps its proportions. */
  readonly proportional?: boolean;
}

/** What a value may lie outside its range: lengths in inches are never quite exact. */
const TOLERANCE = 0.000001;

/** The body with one typed value changed. A refusal names the limits in the unit that the person types in. */
export function transformedBody(body: Body | undefined, change: Change, unit: Unit = "mm"): Body {
  const { mode, axis } = change;
  if (!body || !["pos", "rot", "size"].includes(mode) || !AXES.includes(axis)) {
    throw new Refusal("Zadej platnou hodnotu a vyber osu.");
  }
  if (mode === "size" && body.type === "preset") throw new Refusal("Rozměry tohoto tvaru změň v jeho parametrech.");
  if (mode === "size" && body.type === "cad") throw new Refusal("Rozměry CAD dílu měň modelovací operací.");

  const [min, max] = limits(body, mode);
  const value = exactly(change.value);
  if (!(value >= min - TOLERANCE && value <= max + TOLERANCE)) throw new Refusal(outOfRange(mode, min, max, unit));
  const vector = vectorAfter(body, { ...change, value: Math.min(max, Math.max(min, value)) });
  if (vector.some((entry) => entry < min || entry > max)) {
    throw new Refusal("Změnou měřítka by rozměry překročily rozsah 0,001 až 1 000 mm.");
  }
  const next = withTransform(body, mode, vector);
  if (!valid([next])) throw new Refusal("Tato změna by vytvořila neplatné těleso.");
  return next;
}

function vectorAfter(body: Body, { mode, axis, value, proportional = false }: Change): Vec3 {
  if (mode !== "size" || body.type !== "mesh" || !proportional) return withAxis(body[mode], axis, value);
  return mapped(body.size, (length) => exactly(length * (value / body.size[axis])));
}

function outOfRange(mode: Transform, min: number, max: number, unit: Unit): string {
  const factor = mode === "rot" ? 1 : unitFactor(unit);
  const [from, to] = [min, max].map((limit) =>
    czechNumber(limit / factor, 4)
      .replace(/\s/, " ")
      .replace("-", "−"),
  );
  if (mode === "rot") return `Úhel musí být od ${from} do ${to}°.`;
  return mode === "pos"
    ? `Pozice musí být od ${from} do ${to} ${unit}.`
    : `Rozměry musí být od ${from} do ${to} ${unit}.`;
}

function refuse(reason: string): void {
  if (reason) throw new Refusal(reason);
}

/** A box of the world, in millimetres. */
export interface WorldBox {
  readonly min: Vec3;
  readonly max: Vec3;
}

export type Anchor = "center" | "min" | "max" | "touch-max" | "touch-min";

const SHIFT: Record<Anchor, (own: WorldBox, target: WorldBox, axis: Axis) => number> = {
  center: (own, target, axis) => middle(target, axis) - middle(own, axis),
  min: (own, target, axis) => target.min[axis] - own.min[axis],
  max: (own, target, axis) => target.max[axis] - own.max[axis],
  // Side by side, on the far or the near side of the target.
  "touch-max": (own, target, axis) => target.max[axis] - own.min[axis],
  "touch-min": (own, target, axis) => target.min[axis] - own.max[axis],
};
const middle = ({ min, max }: WorldBox, axis: Axis) => (min[axis] + max[axis]) / 2;

/** The body moved along these axes until its box stands to the target's as the anchor says. */
export function alignedBody(body: Body, own: WorldBox, target: WorldBox, anchor: Anchor, axes: readonly Axis[]): Body {
  const shift = perAxis((axis) => (axes.includes(axis) ? SHIFT[anchor](own, target, axis) : 0));
  return shifted(body, shift, "Zarovnání přesahuje povolený rozsah polohy.");
}

/** The body with its lowest point on the bed. */
export function onBed(body: Body, { min: [, lowest] }: WorldBox): Body {
  if (!Number.isFinite(lowest)) throw new Refusal("Nelze určit spodní plochu dílu.");
  return transformedBody(body, { mode: "pos", axis: 1, value: body.pos[1] - lowest });
}

/** The body with the middle of its box above the middle of the bed. */
export const centredBody = (body: Body, own: WorldBox): Body =>
  shifted(body, [-middle(own, 0), 0, -middle(own, 2)], "Pozice přesahuje povolený rozsah.");

function shifted(body: Body, shift: Vec3, refusal: string): Body {
  const pos = mapped(body.pos, (value, axis) => (shift[axis] ? exactly(value + shift[axis]) : value));
  const next = withTransform(body, "pos", pos);
  if (!valid([next])) throw new Refusal(refusal);
  return next;
}
