import { type Bodies, type Body, type BodyField, SHAPE_FIELDS } from "../../core/model/types.ts";
import { fieldOf } from "../state/body-edits.ts";
import { exactly, type WorldBox } from "../state/transform-rules.ts";

/** Millimetres that a part may be above or in the bed and still stand on it. */
const STANDS = 0.01;
/** What decides how far a part reaches down from its middle. */
const HEIGHT: readonly BodyField[] = ["size", "rot", ...SHAPE_FIELDS];

/**
 * The changed parts with those on the bed that stood there before. A part grows and turns about its middle, and would
 * hover over the bed or sink into it whenever its height becomes another.
 */
export function keptOnBed(next: Bodies, before: Bodies, boxOf: (body: Body) => WorldBox | undefined): Bodies {
  const lowest = (body: Body) => boxOf(body)?.min[1];
  const old = new Map(before.map((body) => [body.id, body]));
  return next.map((body) => {
    const source = old.get(body.id);
    if (!source || HEIGHT.every((field) => fieldOf(source, field) === fieldOf(body, field))) return body;
    const stands = Math.abs(lowest(source) ?? Infinity) < STANDS;
    return stands ? lowered(body, exactly(lowest(body) ?? 0)) : body;
  });
}

function lowered(body: Body, by: number): Body {
  const [x, y, z] = body.pos;
  return by ? { ...body, pos: [x, exactly(y - by), z] } : body;
}
