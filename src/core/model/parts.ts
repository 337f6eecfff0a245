/** What a part may be, and which list of parts is a project. Everything that comes from outside passes `valid`. */
import { CAD_ENGINE, validRecipe } from "./cad-schema.ts";
import {
  askingOnce,
  type Fields,
  isAbsentOr,
  isOneOf,
  isRecord,
  isRecordOf,
  isText,
  isVector,
  isWithin,
  type RulesFor,
} from "./checks.ts";
import { FARTHEST, MAX_BODIES, MAX_PAINTED, MAX_PROJECT_TRIANGLES } from "./limits.ts";
import { projectTriangleCount, validMesh } from "./mesh-data.ts";
import { modsError } from "./mods-schema.ts";
import { presetError } from "./preset-schema.ts";
import { Refusal } from "./refusal.ts";
import { holeError } from "./through-holes.ts";
import type { Bodies, Body, BodyField, BodyType, Hole } from "./types.ts";

/** The types of parts with the names that the user reads. */
export const names: Readonly<Record<BodyType, string>> = {
  box: "Kvádr",
  cylinder: "Válec",
  sphere: "Koule",
  cone: "Kužel",
  extrusion: "Vytažení",
  cad: "CAD díl",
  mesh: "Síť STL",
  preset: "Předpřipravený tvar",
};

/** What a part is called where its name stands alone; it may have none. */
export const partName = ({ name }: Pick<Body, "name">): string => name || "Díl";

export function valid(bodies: unknown): bodies is Bodies {
  if (!Array.isArray(bodies) || bodies.length > MAX_BODIES || !bodies.every(isBody)) return false;
  return (
    new Set(bodies.map((body) => body.id)).size === bodies.length &&
    projectTriangleCount(bodies) <= MAX_PROJECT_TRIANGLES &&
    // Last, because a mesh has to be decoded.
    bodies.every((body) => body.type !== "mesh" || validMesh(body.mesh))
  );
}

/** A locked part may be moved and dressed, but keeps its shape. */
export function refuseLocked({ locked }: Pick<Body, "locked">): void {
  if (locked) throw new Refusal("Díl je zamčený — nejprve ho odemkni v záložce Díly.");
}

const anything = () => true;
const isPlace = (vector: unknown) => isVector(vector, 3, -FARTHEST, FARTHEST);

/** Fields that only some shapes have are looked at with the shape. */
type PlainField = Exclude<BodyField, "profile" | "holes" | "preset" | "mesh" | "cad">;

const RULES: RulesFor<Record<PlainField, unknown>> = {
  id: (id) => isText(id, 99),
  type: (type) => typeof type === "string" && Object.hasOwn(names, type),
  name: (name) => isText(name, 100),
  color: isColor,
  size: isPlace,
  pos: isPlace,
  rot: isPlace,
  reference: isFlag,
  hidden: isFlag,
  locked: isFlag,
  mirrorX: isFlag,
  smooth: isFlag,
  sculpted: anything,
  mods: (mods) => !modsError(mods),
  taper: (taper) => isAbsentOr(taper, (share) => isWithin(share, -0.85, 0.85)),
  material: (material) => isAbsentOr(material, isMaterial),
  faceColors: (colors) => isAbsentOr(colors, isPaint),
  bindings: anything,
};
const hasPlainFields = isRecordOf<Fields>(RULES);

/** Every rule for a single part, but for its mesh. */
const isBody = askingOnce(
  (body): body is Body =>
    hasPlainFields(body) &&
    isVector(body.size, 3, body.type === "cad" || body.type === "mesh" ? 0.001 : 1, 1000) &&
    hasItsShape(body) &&
    !holeError(body as unknown as Body, body.holes as readonly Hole[]),
);

function hasItsShape({ type, profile, preset, size, cad }: Fields): boolean {
  if (type === "extrusion") return isOneOf(profile, ["rectangle", "circle"]);
  // Every reader of a preset part counts on its parameters, even where the shape uses none.
  if (type === "preset") return isRecord(preset) && !presetError(preset.shape, size, preset.params ?? null);
  if (type === "cad") return isRecord(cad) && cad.version === 1 && cad.engine === CAD_ENGINE && validRecipe(cad.root);
  return true;
}

function isFlag(value: unknown): boolean {
  return isOneOf(value, [undefined, true, false]);
}

function isColor(value: unknown): boolean {
  return typeof value === "string" && /^#[0-9a-f]{6}$/i.test(value);
}

function isMaterial(material: unknown): boolean {
  if (!isRecord(material)) return false;
  const shares = [material.metalness, material.roughness, material.emissive];
  return shares.every((share) => isAbsentOr(share, (value) => isWithin(value, 0, 1)));
}

/** Painted regions: faces of an exact solid under "c:", flat regions of a mesh under "m:". */
function isPaint(regions: unknown): boolean {
  if (!isRecord(regions)) return false;
  const entries = Object.entries(regions);
  return entries.length <= MAX_PAINTED && entries.every(([key, color]) => /^[cm]:\d{1,6}$/.test(key) && isColor(color));
}
