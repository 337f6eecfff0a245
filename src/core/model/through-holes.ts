/** Vertical through holes, which a part with the same outline at every height keeps beside its shape. */
import type { Body, FlatProfile, Hole, ProfiledBody, Vec3 } from "./types.ts";

const MAX_HOLES = 24;

/** A part, or the base shape of an exact one. */
interface Drillable {
  readonly type: Body["type"];
  readonly size: Vec3;
  readonly profile?: FlatProfile;
  readonly holes?: readonly Hole[];
}

/** The outline of a part that is the same at every height. */
export function profileOf(body: Drillable): FlatProfile | undefined {
  if (body.type === "box") return "rectangle";
  if (body.type === "cylinder") return "circle";
  return body.type === "extrusion" ? body.profile : undefined;
}

export const isProfiled = (body: Body): body is ProfiledBody => profileOf(body) !== undefined;

export const holesOf = (body: Drillable): readonly Hole[] => (profileOf(body) && body.holes) || [];

/** What is wrong with the through holes that a part has, or is about to get, or an empty text. */
export function holeError(body: Drillable, holes: readonly Hole[] | null | undefined = holesOf(body)): string {
  const list: readonly (Hole | null | undefined)[] = holes ?? [];
  if (!Array.isArray(list) || list.length > MAX_HOLES) return "Jedno těleso může mít nejvýše 24 děr.";
  if (!list.length) return "";
  const profile = profileOf(body);
  if (!profile) return "Díry jsou dostupné pro kvádr, válec a vytaženou skicu.";
  const earlier: Hole[] = [];
  for (const hole of list) {
    if (!isHole(hole)) return "Průměr díry musí být alespoň 1 mm.";
    if (!isInside(hole, profile, body)) return "Díra musí zůstat uvnitř tělesa s okrajem alespoň 0,1 mm.";
    if (earlier.some((other) => areTouching(hole, other))) return "Díry se nesmí dotýkat ani překrývat.";
    earlier.push(hole);
  }
  return "";
}

const MARGIN = 0.1;

function isHole(hole: Hole | null | undefined): hole is Hole {
  return [hole?.x, hole?.z, hole?.diameter].every(Number.isFinite) && (hole?.diameter ?? 0) >= 1;
}

function isInside({ x, z, diameter }: Hole, profile: FlatProfile, { size }: Drillable): boolean {
  const radius = diameter / 2;
  const [a, b] = [size[0] / 2, size[2] / 2];
  if (profile === "rectangle") return Math.abs(x) + radius <= a - MARGIN && Math.abs(z) + radius <= b - MARGIN;
  const smaller = Math.min(a, b);
  // A circle is shown and printed with 96 corners, whose sides run a little inside it.
  const inset = Math.max(a, b) * (1 - Math.cos(Math.PI / 96));
  return Math.hypot(x / a, z / b) + radius / smaller <= 1 - (MARGIN + inset) / smaller;
}

function areTouching(one: Hole, other: Hole): boolean {
  return Math.hypot(one.x - other.x, one.z - other.z) < one.diameter / 2 + other.diameter / 2 + MARGIN;
}
