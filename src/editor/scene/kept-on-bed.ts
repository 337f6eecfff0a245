import { type Bodies, type Body, type BodyField, SHAPE_FIELDS } from "../../core/model/types.ts";
import { fieldOf } from "../state/body-edits.ts";
import { exactly } from "../state/transform-rules.ts";
import type { BodyMesh } from "./displayed-part.ts";
import { knownBounds } from "./world-bounds.ts";

/** Millimetres that a part may be above or in the bed and still stand on it. */
const STANDS = 0.01;
const SHAPE: readonly BodyField[] = ["size", ...SHAPE_FIELDS];

/**
 * The changed parts with those on the bed that stood there before. A part grows about its middle, and would hover over the
 * bed or sink into it whenever its height becomes another.
 */
export function keptOnBed(next: Bodies, before: Bodies, meshOf: (id: string) => BodyMesh | undefined): Bodies {
  const old = new Map(before.map((body) => [body.id, body]));
  return next.map((body) => {
    const source = old.get(body.id);
    if (!source || SHAPE.every((field) => fieldOf(source, field) === fieldOf(body, field))) return body;
    return stands(knownBounds(source, meshOf(source.id))?.min[1]) ? lowered(body) : body;
  });
}

const stands = (lowest = Infinity) => Math.abs(lowest) < STANDS;

function lowered(body: Body): Body {
  const by = exactly(knownBounds(body)?.min[1] ?? 0);
  const [x, y, z] = body.pos;
  return by ? { ...body, pos: [x, exactly(y - by), z] } : body;
}
