/** Multiplies a part into a straight row or onto a circle. Every limit is tested before anything changes. */

import { turnedAbout } from "../../core/geometry/euler.ts";
import { length, subtract } from "../../core/geometry/vectors.ts";
import { mapped, withAxis } from "../../core/model/axes.ts";
import { isVector, isWholeWithin, isWithin } from "../../core/model/checks.ts";
import { FARTHEST, MAX_BODIES, MAX_PROJECT_BYTES, MAX_PROJECT_TRIANGLES } from "../../core/model/limits.ts";
import { projectTriangleCount } from "../../core/model/mesh-data.ts";
import { rounded } from "../../core/model/numbers.ts";
import { valid } from "../../core/model/parts.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Bodies, Body, Vec3 } from "../../core/model/types.ts";
import { inLanguage } from "../../core/platform/i18n.ts";

export interface PatternOptions {
  readonly mode: "linear" | "circular";
  /** All pieces, the source part included. */
  readonly count: number;
  /** 0, 1 or 2: where a row leads, or what a circle turns about. */
  readonly axis: number;
  /** From centre to centre, in mm; a negative one turns the row round. */
  readonly step: number;
  /** A point on the axis of a circle. */
  readonly center: Vec3;
  /** The whole angle in degrees; a negative one turns the other way. */
  readonly angle: number;
  /** Whether the copies of a circle are turned too. */
  readonly rotate: boolean;
}

const MAX_PATTERN_COUNT = 60;
/** What a backup holds besides the parts, above all a photo. */
const OTHER_BYTES = 2_100_000;

export function planPattern(
  bodies: Bodies,
  sourceId: string,
  options: PatternOptions,
): { readonly copies: Bodies; readonly next: Bodies } {
  const source = bodies.find(({ id }) => id === sourceId);
  if (!source) throw new Refusal("Vybraný díl už v projektu není.");
  if (!isWholeWithin(options.count, 2, MAX_PATTERN_COUNT)) throw new Refusal("Počet musí být od 2 do 60 kusů.");
  const added = options.count - 1;
  if (bodies.length + added > MAX_BODIES) throw new Refusal("Pole by překročilo limit 200 těles v projektu.");
  if (projectTriangleCount(bodies) + added * projectTriangleCount([source]) > MAX_PROJECT_TRIANGLES) {
    throw new Refusal("Pole by překročilo limit 300 000 importovaných trojúhelníků. Zmenši počet kopií.");
  }
  const copies = patternCopies(source, options);
  const next = [...bodies, ...copies];
  if (!valid(next)) throw new Refusal("Pole obsahuje neplatné těleso nebo překračuje limity projektu.");
  if (backupBytes(bodies, source, copies) > MAX_PROJECT_BYTES - OTHER_BYTES) {
    throw new Refusal("Pole by vytvořilo příliš velký projekt pro zálohu. Zmenši počet kopií.");
  }
  return { copies, next };
}

/** The new pieces without their source. */
export function patternCopies(
  source: Body | undefined,
  options: PatternOptions | undefined,
  newId: () => string = () => crypto.randomUUID(),
): Bodies {
  if (!source || !options || !PLACES.has(options.mode)) throw new Refusal("Vyber díl a druh pole.");
  if (!isWholeWithin(options.count, 2, MAX_PATTERN_COUNT)) {
    throw new Refusal("Počet musí být od 2 do 60 kusů včetně původního dílu.");
  }
  if (!isWholeWithin(options.axis, 0, 2)) throw new Refusal("Vyber osu X, Y nebo Z.");
  const placeOf = PLACES.get(options.mode)!(source, options);
  return Array.from({ length: options.count - 1 }, (_, k) => {
    const place = placeOf(k + 1);
    if (!isVector(place.pos, 3, -FARTHEST, FARTHEST)) {
      throw new Refusal("Některá kopie je mimo pracovní rozsah ±5 000 mm. Zmenši počet, rozteč nebo poloměr.");
    }
    const name = `${source.name.slice(0, 83)} · ${inLanguage("pole")} ${k + 2}`.slice(0, 100);
    return { ...source, ...place, id: newId(), name };
  });
}

type Place = Partial<Pick<Body, "rot">> & Pick<Body, "pos">;
/** Where the copy with this number stands; the source has number 0. */
type Placement = (source: Body, options: PatternOptions) => (number: number) => Place;

const inARow: Placement = ({ pos }, { axis, step }) => {
  if (!isWithin(Math.abs(step), 0.001, 1000)) {
    throw new Refusal("Rozteč musí být od 0,001 do 1 000 mm; záporná hodnota obrátí směr.");
  }
  return (number) => ({ pos: withAxis(pos, axis, rounded(pos[axis]! + step * number, 6)) });
};

const onACircle: Placement = (source, { count, axis, center, angle, rotate }) => {
  if (!isVector(center, 3, -FARTHEST, FARTHEST)) throw new Refusal("Souřadnice středu musí být od −5 000 do 5 000 mm.");
  if (!isWithin(Math.abs(angle), 0.1, 360))
    throw new Refusal("Úhel musí být od 0,1 do 360°; záporný úhel obrátí směr.");
  if (radiusAbout(source.pos, center, axis) < 0.001)
    throw new Refusal("Zdrojový díl musí ležet mimo osu kruhového pole.");
  // On a full circle the last piece would fall onto the first.
  const gaps = Math.abs(Math.abs(angle) - 360) < 1e-8 ? count : count - 1;
  return (number) => {
    const { pos, rot } = turnedAbout(source, axis, center, (angle * number) / gaps);
    return { pos: stored(pos), ...(rotate && { rot: stored(rot) }) };
  };
};

const PLACES: ReadonlyMap<string, Placement> = new Map([
  ["linear", inARow],
  ["circular", onACircle],
]);

const stored = (values: Vec3): Vec3 => mapped(values, (value) => rounded(value, 6) + 0);

/** How far a point lies from the axis through `center`. */
export const radiusAbout = (point: Vec3, center: Vec3, axis: number): number =>
  length(withAxis(subtract(point, center), axis, 0));

const bytes = (value: unknown): number => new TextEncoder().encode(JSON.stringify(value)).length;
/** Writing a mesh down takes a while, and the plan is made anew with every keystroke. */
const bodyBytes = new WeakMap<Body, number>();

/** The length of the project's backup, of which only the parts are known here. */
function backupBytes(bodies: Bodies, source: Body, copies: Bodies): number {
  const sizeOf = (body: Body) => {
    const size = bodyBytes.get(body) ?? bytes(body);
    bodyBytes.set(body, size);
    return size;
  };
  // A copy is its source but for these fields.
  const own = ({ id, name, pos, rot }: Body) => bytes({ id, name, pos, rot });
  const frame = bytes({ format: "nubrix", version: 6, units: "mm", name: "Pole", bodies: [], photoDraft: null });
  const commas = bodies.length + copies.length - 1;
  const old = bodies.reduce((sum, body) => sum + sizeOf(body), 0);
  return copies.reduce((sum, copy) => sum + sizeOf(source) - own(source) + own(copy), frame + commas + old);
}
