/**
 * What becomes of a part's fields when it gets another shape. Whatever edits, cuts, joins or rebuilds parts asks here, and so
 * does the joining of two devices' edits: the compiler wants a word on every new field.
 */
import type { Body, BodyField } from "./types.ts";

/**
 * `own`: given by its owner, whatever its shape is, and kept by every tool.
 * `shape`: gives it its surface, before `size` scales it.
 * `detail`: means something on this very shape only, and is found again on the next one or goes with the old.
 */
const FIELDS = {
  id: "detail",
  name: "own",
  color: "own",
  reference: "own",
  hidden: "own",
  locked: "own",
  mirrorX: "own",
  smooth: "own",
  material: "own",
  type: "shape",
  profile: "shape",
  holes: "shape",
  preset: "shape",
  mesh: "shape",
  cad: "shape",
  taper: "shape",
  mods: "shape",
  size: "detail",
  pos: "detail",
  rot: "detail",
  sculpted: "detail",
  bindings: "detail",
  faceColors: "detail",
} as const satisfies Readonly<Record<BodyField, "own" | "shape" | "detail">>;

type FieldsThatAre<Kind> = {
  [Field in BodyField]: (typeof FIELDS)[Field] extends Kind ? Field : never;
}[BodyField];

const fieldsThatAre = <Kind>(kind: Kind) =>
  Object.entries(FIELDS).flatMap(([field, each]) => (each === kind ? [field as FieldsThatAre<Kind>] : []));

export const SHAPE_FIELDS = fieldsThatAre("shape" as const);
export const OWN_FIELDS = fieldsThatAre("own" as const);

export type OwnFields = Pick<Body, FieldsThatAre<"own">>;

/** What every tool takes over from the part that it changes. A flag that is off leaves the record. */
export function ownFields(body: OwnFields): OwnFields {
  const given = OWN_FIELDS.map((field) => [field, body[field]] as const);
  return Object.fromEntries(
    given.filter(([, value]) => value !== undefined && value !== false),
  ) as unknown as OwnFields;
}
