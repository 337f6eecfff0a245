import { names } from "../../core/model/model.ts";
import type { Bodies, Body, BodyType } from "../../core/model/types.ts";
import type { QuickSketch } from "../tools-interface.ts";

export type PrimitiveType = Extract<BodyType, "box" | "cylinder" | "sphere" | "cone">;

const COLORS = ["#63b5a0", "#deb979", "#8fa9c2", "#c78e80"] as const;

/** New bodies take turns in four colours, so that neighbours can be told apart. */
export const nextColor = (bodies: Bodies): string => COLORS[(bodies.length % 4) as 0 | 1 | 2 | 3];

export const MAX_BODIES = 200;
export const TOO_MANY_BODIES = "Projekt může mít nejvýše 200 těles";

/** Refuses when `more` bodies would not fit into the project. */
export function checkRoom(bodies: Bodies, more = 1): void {
  if (bodies.length + more > MAX_BODIES) throw new Error(TOO_MANY_BODIES);
}

/** A primitive of 4 cm, standing on the bed. */
export function withPrimitive(bodies: Bodies, type: PrimitiveType): Bodies {
  checkRoom(bodies);
  const body: Body = {
    id: crypto.randomUUID(),
    type,
    name: `${names[type]} ${bodies.length + 1}`,
    size: [40, 40, 40],
    pos: [0, 20, 0],
    rot: [0, 0, 0],
    color: nextColor(bodies),
  };
  return [...bodies, body];
}

/** A quick sketch pulled up from the bed. */
export function withSketch(bodies: Bodies, { profile, width, height, depth, x, z }: QuickSketch): Bodies {
  checkRoom(bodies);
  const body: Body = {
    id: crypto.randomUUID(),
    type: "extrusion",
    profile,
    name: `Skica ${bodies.length + 1}`,
    size: [width, height, depth],
    pos: [x, height / 2, z],
    rot: [0, 0, 0],
    color: COLORS[0],
    holes: [],
  };
  return [...bodies, body];
}
