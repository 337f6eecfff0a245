/** Copies of parts: beside the original, or mirrored to the other side of the plane X = 0. */
import { anglesOf } from "../../core/geometry/euler.ts";
import { turned } from "../../core/geometry/vectors.ts";
import { FARTHEST, MAX_PROJECT_TRIANGLES } from "../../core/model/limits.ts";
import { mirroredMesh, projectTriangleCount } from "../../core/model/mesh-data.ts";
import { presetDefaults } from "../../core/model/preset-schema.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { isProfiled } from "../../core/model/through-holes.ts";
import type { Bodies, Body, Vec3 } from "../../core/model/types.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import { changed } from "./body-edits.ts";
import { checkRoom } from "./new-bodies.ts";

/** Refuses when the project has no room for copies of these bodies. */
export function checkCopies(bodies: Bodies, copied: Bodies): void {
  checkRoom(bodies, copied.length);
  if (projectTriangleCount(bodies) + projectTriangleCount(copied) > MAX_PROJECT_TRIANGLES) {
    throw new Refusal("Projekt může obsahovat nejvýše 300 000 importovaných trojúhelníků.");
  }
}

const named = (body: Body, length: number, ending: string) => `${body.name.slice(0, length)} ${inLanguage(ending)}`;
const atX = ({ pos: [, y, z] }: Body, x: number): Vec3 => [Math.min(FARTHEST, x), y, z];

export function copyBeside(body: Body): Body {
  const pos = atX(body, body.pos[0] + body.size[0] + 5);
  return { ...body, id: crypto.randomUUID(), name: named(body, 94, "kopie"), pos };
}

/** One of several copies, which all move by the same distance. */
export function copyInGroup(body: Body): Body {
  return { ...body, id: crypto.randomUUID(), name: named(body, 92, "kopie"), pos: atX(body, body.pos[0] + 15) };
}

/**
 * The mirror image of a part, as far as its record can be mirrored without looking at its shape: the recipe of an exact
 * part and the colours of single faces stay as they are.
 */
function opposite(body: Body, name: string): Body {
  const [x, y, z] = body.pos;
  const [a, b, c] = body.rot;
  const rot: Vec3 = [a, 0 - b, 0 - c];
  return {
    ...mirroredShape(body),
    id: crypto.randomUUID(),
    name,
    pos: [0 - x, y, z],
    rot: isWedge(body) ? anglesOf((point) => turned(turned(point, HALF_TURN), rot)) : rot,
  };
}

/** The one shape that differs from side to side but not from front to back: turned round it is its own mirror image. */
const isWedge = (body: Body): boolean => body.type === "preset" && body.preset.shape === "wedge";
const HALF_TURN: Vec3 = [0, 180, 0];

/** What of a shape differs from side to side, changed over. */
function mirroredShape(body: Body): Body {
  const { twist, array } = body.mods ?? {};
  // A row of parts that were turned round runs the other way sideways already.
  const axis = isWedge(body) ? "dz" : "dx";
  const mods = {
    ...body.mods,
    ...(twist && { twist: 0 - twist }),
    ...(array?.[axis] && { array: { ...array, [axis]: 0 - array[axis] } }),
  };
  const own = body.mods ? { ...body, mods } : body;
  if (own.type === "mesh") return { ...own, mesh: mirroredMesh(own.mesh) };
  if (own.type === "preset" && own.preset.shape === "blade") {
    const { bend } = { ...presetDefaults("blade"), ...own.preset.params };
    return { ...own, preset: { ...own.preset, params: { ...own.preset.params, bend: 0 - bend } } };
  }
  if (!isProfiled(own) || !own.holes) return own;
  return { ...own, holes: own.holes.map((hole) => ({ ...hole, x: 0 - hole.x })) };
}

/**
 * The same, but a part in the middle gets its copy beside it, as the two would cover each other. Where a part has a live mirror
 * image, that becomes the copy: the original is to give it up.
 */
export function mirroredCopy(body: Body, name = named(body, 88, "(zrcadlo)")): Body {
  const copy = opposite(withoutImage(body), name);
  const isCovered = !body.mirrorX && Math.abs(body.pos[0]) < 0.01;
  return isCovered ? { ...copy, pos: atX(body, body.size[0] + 6) } : copy;
}

export const withoutImage = (body: Body): Body => (body.mirrorX ? changed(body, { mirrorX: undefined }) : body);

/** A left wing is copied into a right one. */
export function nameOfMirrored(body: Body): string {
  for (const [side, other] of SIDES) {
    if (side.test(body.name)) return body.name.replace(side, (word) => other(word.at(-1) ?? "")).slice(0, 100);
  }
  return named(body, 88, "(zrcadlo)");
}
// A word boundary of the language itself would not count ě or ý as letters.
const SIDES: readonly (readonly [side: RegExp, other: (ending: string) => string])[] = [
  [/(?<![\p{L}\p{N}])lev[éýá](?![\p{L}\p{N}])/iu, (ending) => `Prav${ending}`],
  [/(?<![\p{L}\p{N}])prav[éýá](?![\p{L}\p{N}])/iu, (ending) => `Lev${ending}`],
  [/\bleft\b/i, () => "Right"],
  [/\bright\b/i, () => "Left"],
];
