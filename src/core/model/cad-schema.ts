/**
 * An exact solid is stored as a recipe: a small tree of plain records that the CAD kernel follows. Whatever reaches the
 * kernel has passed `validRecipe`, in the page and again in the worker.
 */

import { AXES, mapped } from "./axes.ts";
import { type Fields, isAbsentOr, isOneOf, isRecord, isText, isVector, isWholeWithin, isWithin } from "./checks.ts";
import { type Look, lookOf } from "./look.ts";
import { holesError, outlineError } from "./photo-outline.ts";
import { presetError } from "./preset-schema.ts";
import { Refusal } from "./refusal.ts";
import { holesOf } from "./through-holes.ts";
import type { Body, CadBody, CadResult, RecipeNode, ToolHome, Vec3 } from "./types.ts";

/**
 * Names the kernel whose results the stored sizes and edge references fit. It is part of every file with an exact part
 * and must not follow the version of an installed package: a part with another text here is refused.
 */
export const CAD_ENGINE = "opencascade-8.0.0";

/** Preset shapes that are swept meshes and have no exact form. */
export const MESH_PRESETS: ReadonlySet<string> = new Set(["hull", "blade", "spike"]);

const MAX_NODES = 256;
const MAX_DEPTH = 80;

export function validRecipe(root: unknown): root is RecipeNode {
  let nodes = 0;
  function accepts(node: unknown, depth: number): boolean {
    // Counted on the way, so that a huge tree is left at its first node too many.
    if (!isRecord(node) || depth > MAX_DEPTH || ++nodes > MAX_NODES) return false;
    const kind = KINDS.get(node.kind);
    if (!kind?.accepts(node)) return false;
    return kind.sources.every((key) => accepts(node[key], depth + 1));
  }
  return accepts(root, 0);
}

interface Kind {
  /** The fields that hold further nodes. */
  readonly sources: readonly string[];
  accepts(node: Fields): boolean;
}

const operation = (accepts: Kind["accepts"], sources = ["source"]): Kind => ({ sources, accepts });
const solid = (accepts: Kind["accepts"]): Kind => operation(accepts, []);

const edgeOperation = operation(
  ({ radius, edges }) => isWithin(radius, 0.05, 200) && isList(edges, 1, 32, isEdgeReference),
);

const KINDS: ReadonlyMap<unknown, Kind> = new Map([
  [
    "preset",
    solid(({ shape, size, params = null }) => !MESH_PRESETS.has(shape as string) && !presetError(shape, size, params)),
  ],
  ["photo-profile", solid(isPhotoProfile)],
  ["primitive", solid(isPrimitive)],
  ["sketch", solid(isSketch)],
  ["revolve", solid(({ profile, angle }) => isSketchProfile(profile, -1e-9) && isWithin(angle, 1, 360))],
  ["loft", solid((node) => isLoftSection(node.bottom) && isLoftSection(node.top) && isWithin(node.height, 0.1, 1000))],
  ["transform", operation(({ pos, rot }) => isPoint(pos) && isVector(rot, 3, -360, 360))],
  ["boolean", operation((node) => isOneOf(node.op, ["union", "cut"]) && isToolMemory(node), ["left", "right"])],
  ["fillet", edgeOperation],
  ["chamfer", edgeOperation],
  ["draft", operation(isDraft)],
  ["shell", operation(({ thickness, face }) => isWithin(thickness, 0.1, 100) && isFaceReference(face))],
  ["feature", operation(isFeature)],
]);

function isPhotoProfile({ points, height, holes, offset }: Fields): boolean {
  return (
    !outlineError(points) &&
    isWithin(height, 1, 1000) &&
    !holesError(points as [], (holes ?? []) as []) &&
    isAbsentOr(offset, (value) => isWithin(value, 0, 5))
  );
}

function isPrimitive({ type, size, profile, holes }: Fields): boolean {
  return (
    isOneOf(type, ["box", "cylinder", "sphere", "cone", "extrusion"]) &&
    isVector(size, 3, 1, 1000) &&
    (type !== "extrusion" || isOneOf(profile, ["rectangle", "circle"])) &&
    isList(holes ?? [], 0, 24, isHole)
  );
}

function isSketch({ profile, height, taper }: Fields): boolean {
  return (
    isSketchProfile(profile) && isWithin(height, 0.1, 1000) && isAbsentOr(taper, (value) => isWithin(value, 0, 0.95))
  );
}

function isDraft({ angle, face }: Fields): boolean {
  return isWithin(angle, -45, 45) && Math.abs(angle) >= 0.1 && isFaceReference(face);
}

function isFeature(node: Fields): boolean {
  const { mode, profile, face, width, depth, height, u, v, text, loops } = node;
  return (
    isOneOf(mode, ["add", "cut"]) &&
    isOneOf(profile, ["rectangle", "circle", "text"]) &&
    (profile !== "text" || textLoopsValid(text, loops)) &&
    isFaceReference(face) &&
    isWithin(width, 0.1, 1000) &&
    isWithin(depth, 0.1, 1000) &&
    isWithin(height, 0.1, 20_000) &&
    isWithin(u, -1000, 1000) &&
    isWithin(v, -1000, 1000) &&
    isToolMemory(node)
  );
}

const isToolStay = (stay: unknown): boolean =>
  isRecord(stay) &&
  isText(stay.on, 20) &&
  isPoint(stay.at) &&
  isList(stay.lengths, 0, 3, (length) => isWithin(length, 0, 20_000));

/** Another version of the app may remember something else: that is no fault of the recipe, and counts as nothing. */
export const isToolHome = (home: unknown): home is ToolHome =>
  isRecord(home) && isText(home.of, 20) && isSides(home.grows) && isList(home.stays, 0, 10, isToolStay);

const isSides = (sides: unknown): boolean =>
  isList(sides, 0, 6, (side) => isOneOf(side, ["-x", "+x", "-y", "+y", "-z", "+z"]));

/** What a tool remembers of its place; older recipes don't. */
const isToolMemory = ({ opens, spans }: Fields): boolean =>
  isAbsentOr(opens, isSides) && isAbsentOr(spans, (axes) => isList(axes, 0, 3, (axis) => isOneOf(axis, AXES)));

/** Whether a text and its glyph outlines may be engraved or raised. */
export function textLoopsValid(text: unknown, loops: unknown): boolean {
  if (!isText(text, 40) || !text.trim()) return false;
  let points = 0;
  return isList(loops, 1, 400, (loop) => {
    points += Array.isArray(loop) ? loop.length : 0;
    return points <= 40_000 && isList(loop, 3, 40_000, isPlanePoint);
  });
}

/** `leftmost` bounds the first coordinates: a profile that turns about an axis must not reach over it. */
function isSketchProfile(profile: unknown, leftmost = -1000): boolean {
  if (!isRecord(profile)) return false;
  const isRounding = (radius: unknown) => isAbsentOr(radius, (value) => isWithin(value, 0, 200));
  const isCorner = (point: unknown) => isPlanePoint(point) && point[0]! >= leftmost;
  return (
    isCorner(profile.start) &&
    isRounding(profile.startR) &&
    isList(
      profile.segs,
      1,
      200,
      (side) =>
        isRecord(side) &&
        (side.t === "L" || (side.t === "A" && isCorner(side.m))) &&
        isCorner(side.p) &&
        isRounding(side.r),
    )
  );
}

function isLoftSection(section: unknown): boolean {
  return (
    isRecord(section) &&
    isOneOf(section.shape, ["circle", "rect", "polygon"]) &&
    isWithin(section.w, 0.5, 1000) &&
    isAbsentOr(section.d, (depth) => isWithin(depth, 0.5, 1000)) &&
    (section.shape !== "polygon" || isWholeWithin(section.n, 3, 24))
  );
}

function isEdgeReference(edge: unknown): boolean {
  return (
    isRecord(edge) &&
    isText(edge.type, 29) &&
    [edge.start, edge.end, edge.mid].every(isPoint) &&
    isWithin(edge.length, 0.000001, 100_000)
  );
}

function isFaceReference(face: unknown): boolean {
  return (
    isRecord(face) &&
    isPoint(face.center) &&
    isPoint(face.normal) &&
    Math.abs(Math.hypot(...face.normal) - 1) < 0.0001 &&
    isAbsentOr(face.middle, isPoint)
  );
}

function isHole(hole: unknown): boolean {
  return (
    isRecord(hole) &&
    isWithin(hole.x, -10_000, 10_000) &&
    isWithin(hole.z, -10_000, 10_000) &&
    isWithin(hole.diameter, 1, 1000)
  );
}

function isPoint(point: unknown): point is Vec3 {
  return isVector(point, 3, -10_000, 10_000);
}

function isPlanePoint(point: unknown): point is readonly number[] {
  return isVector(point, 2, -1000, 1000);
}

function isList(value: unknown, shortest: number, longest: number, accepts: (entry: unknown) => boolean): boolean {
  return Array.isArray(value) && value.length >= shortest && value.length <= longest && value.every(accepts);
}

/** Whether a part has no exact solid, and so no recipe. */
export function isMeshLike(body: Body | null | undefined): boolean {
  return body?.type === "mesh" || (body?.type === "preset" && MESH_PRESETS.has(body.preset.shape));
}

/** The exact solid of a part in its own frame. What only changes its looks, such as taper and modifiers, stays out. */
export function localRecipe(body: Body): RecipeNode {
  if (body.type === "mesh")
    throw new Refusal("STL je trojúhelníková síť. Přesné CAD operace na ní zatím nejsou dostupné.");
  if (isMeshLike(body)) {
    throw new Refusal(
      "Díly lodí (trup, čepel, hrot) jsou síťové tvary. Přesné CAD operace na nich nejsou dostupné, tvar uprav jeho parametry.",
    );
  }
  const { type, size } = body;
  if (type === "cad") return body.cad.root;
  if (type === "preset") return { kind: "preset", shape: body.preset.shape, size, params: body.preset.params };
  const holes = holesOf(body);
  return {
    ...{ kind: "primitive", type, size },
    ...(type === "extrusion" && { profile: body.profile }),
    ...(holes.length && { holes }),
  };
}

/** The exact solid of a part where it stands in the project. */
export const worldRecipe = (body: Body): RecipeNode => placedRecipe(body, localRecipe(body));

/** A solid in the frame of a part, put where that part stands. */
export function placedRecipe({ pos, rot }: Pick<Body, "pos" | "rot">, source: RecipeNode): RecipeNode {
  // A part may have been turned round and round; a recipe holds one turn at most.
  const turns = mapped(rot, (angle) => (Math.abs(angle) > 360 ? angle % 360 : angle));
  return { kind: "transform", source, pos, rot: turns };
}

/** Writing down a long recipe takes a while, and every redraw asks for its key. */
const writtenRoots = new WeakMap<RecipeNode, string>();

/** Parts of the same shape share a key wherever they stand. */
export function recipeKey(body: Body): string {
  if (isMeshLike(body)) return `mesh:${body.id}`;
  const recipe = localRecipe(body);
  let key = writtenRoots.get(recipe);
  if (key === undefined) {
    key = JSON.stringify(recipe);
    writtenRoots.set(recipe, key);
  }
  return key;
}

/** The part that a kernel's result becomes. */
export function cadBody(
  source: Look & Pick<CadBody, "bindings">,
  result: Pick<CadResult, "root" | "origin" | "size">,
  name = source.name,
): CadBody {
  return {
    ...lookOf(source),
    type: "cad",
    name: name.slice(0, 100),
    size: mapped(result.size, storedLength),
    pos: result.origin,
    rot: [0, 0, 0],
    ...(source.bindings && { bindings: source.bindings }),
    cad: { version: 1, engine: CAD_ENGINE, root: result.root },
  };
}

/** A new part of a kernel's result: it keeps its place over the bed, and stands on it. */
export function newCadBody(look: Pick<Look, "name" | "color">, result: CadResult): CadBody {
  const body = cadBody({ id: crypto.randomUUID(), ...look }, result);
  const [x, , z] = body.pos;
  return { ...body, pos: [x, body.size[1] / 2, z] };
}

/** The kernel's rounding can end a hair above the greatest size, which no project may hold. */
function storedLength(length: number): number {
  return Math.min(1000, Math.round(length * 1e6) / 1e6);
}
