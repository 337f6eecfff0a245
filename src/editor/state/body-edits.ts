import { refuseLocked } from "../../core/model/parts.ts";
import type { Bodies, Body, BodyField } from "../../core/model/types.ts";

/** The list with this record in place of the one with the same id, or at the end. */
export function withBody(bodies: Bodies, body: Body): Bodies {
  return bodies.some(({ id }) => id === body.id)
    ? bodies.map((old) => (old.id === body.id ? body : old))
    : [...bodies, body];
}

type Changes<Part extends Body> = { readonly [Field in keyof Part]?: Part[Field] | undefined };

/** The body with these fields; an undefined one is taken off the record. */
export function changed<Part extends Body>(body: Part, changes: Changes<Part>): Part {
  const next = { ...body, ...changes } as Record<string, unknown>;
  for (const [field, value] of Object.entries(changes)) if (value === undefined) delete next[field];
  return next as unknown as Part;
}

/** A field that other types of parts may have, or undefined. */
export const fieldOf = (body: Body, field: BodyField): unknown => (body as Partial<Record<BodyField, unknown>>)[field];

export const BUSY = "Počkej na dokončení CAD výpočtu.";

/** The list without these bodies. Locked ones stay, and when there is no other, nothing can be removed. */
export function without(bodies: Bodies, removed: Bodies): Bodies {
  const isGoing = (body: Body) => !body.locked && removed.includes(body);
  if (removed[0] && !bodies.some(isGoing)) refuseLocked(removed[0]);
  return bodies.filter((body) => !isGoing(body));
}
