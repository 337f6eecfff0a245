import { mapped } from "../../core/model/axes.ts";
import { FARTHEST, MAX_BODIES } from "../../core/model/limits.ts";
import { names } from "../../core/model/parts.ts";
import { PRESETS, presetBody, presetDefaults } from "../../core/model/preset-schema.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Bodies, Body, BodyType } from "../../core/model/types.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import type { QuickSketch } from "../tools-interface.ts";
import { changed, withBody } from "./body-edits.ts";
import type { WorldBox } from "./transform-rules.ts";

export type PrimitiveType = Extract<BodyType, "box" | "cylinder" | "sphere" | "cone">;

const COLORS = ["#63b5a0", "#deb979", "#8fa9c2", "#c78e80"] as const;

/** New bodies take turns in four colours, so that neighbours can be told apart. */
const nextColor = (bodies: Bodies): string => COLORS[(bodies.length % 4) as 0 | 1 | 2 | 3];

export const TOO_MANY_BODIES = "Projekt může mít nejvýše 200 těles";

/** Refuses when `more` bodies would not fit into the project. */
export function checkRoom(bodies: Bodies, more = 1): void {
  if (bodies.length + more > MAX_BODIES) throw new Refusal(TOO_MANY_BODIES);
}

/** A primitive of 4 cm, standing on the bed. */
export function withPrimitive(bodies: Bodies, type: PrimitiveType): Bodies {
  checkRoom(bodies);
  const body: Body = {
    id: crypto.randomUUID(),
    type,
    name: `${inLanguage(names[type])} ${bodies.length + 1}`,
    size: [40, 40, 40],
    pos: [0, 20, 0],
    rot: [0, 0, 0],
    color: nextColor(bodies),
  };
  return [...bodies, body];
}

/** A shape of the catalogue as it stands there, without asking for its parameters. */
export function withPreset(bodies: Bodies, id: string): Bodies {
  const shape = PRESETS.find((preset) => preset.id === id);
  if (!shape) return bodies;
  checkRoom(bodies);
  const body = presetBody(id, shape.size, presetDefaults(id), `${inLanguage(shape.name)} ${bodies.length + 1}`);
  return [...bodies, { ...body, color: nextColor(bodies) }];
}

/**
 * A box beside a part, as large as the part's own envelope and `allowance` more on every side. The part itself becomes the
 * reference that the box is shaped by.
 */
export function withEnvelopeBox(bodies: Bodies, body: Body, { min, max }: WorldBox, allowance: number): Bodies {
  checkRoom(bodies);
  if (!(allowance >= 0 && allowance <= 100)) throw new Refusal("Přídavek musí být od 0 do 100 mm.");
  const size = mapped(max, (end, axis) => end - min[axis] + 2 * allowance);
  const x = max[0] + 5 + size[0] / 2;
  if (size.some((length) => length < 1 || length > 1000) || x > FARTHEST) {
    throw new Refusal("Rozměry nového boxu musí být od 1 do 1 000 mm.");
  }
  const box: Body = {
    id: crypto.randomUUID(),
    type: "box",
    name: inLanguage(`Základ podle ${body.name}`).slice(0, 100),
    size,
    pos: [x, size[1] / 2, (min[2] + max[2]) / 2],
    rot: [0, 0, 0],
    color: COLORS[1],
  };
  return [...withBody(bodies, changed(body, { reference: true })), box];
}

/** A quick sketch pulled up from the bed. */
export function withSketch(bodies: Bodies, { profile, width, height, depth, x, z }: QuickSketch): Bodies {
  checkRoom(bodies);
  const body: Body = {
    id: crypto.randomUUID(),
    type: "extrusion",
    profile,
    name: `${inLanguage("Skica")} ${bodies.length + 1}`,
    size: [width, height, depth],
    pos: [x, height / 2, z],
    rot: [0, 0, 0],
    color: COLORS[0],
    holes: [],
  };
  return [...bodies, body];
}
