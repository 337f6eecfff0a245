/** Copies of parts: beside the original, or mirrored to the other side of the plane X = 0. */
import { MAX_PROJECT_TRIANGLES } from "../../core/model/limits.ts";
import { mirroredMesh, projectTriangleCount } from "../../core/model/mesh-data.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { isProfiled } from "../../core/model/through-holes.ts";
import type { Bodies, Body, Vec3 } from "../../core/model/types.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import { changed, withBody } from "./body-edits.ts";
import { checkRoom } from "./new-bodies.ts";

const FARTHEST = 5000;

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

/** The mirror image of a part. */
function opposite(body: Body, name: string): Body {
  const [x, y, z] = body.pos;
  const [a, b, c] = body.rot;
  return { ...mirroredShape(body), id: crypto.randomUUID(), name, pos: [0 - x, y, z], rot: [a, 0 - b, 0 - c] };
}

/**
 * What of a shape differs from side to side, changed over. Exact solids and shapes of the catalogue stay as they are:
 * those that aren't the same on both sides have no mirrored form of their own.
 */
function mirroredShape(body: Body): Body {
  const { twist, array } = body.mods ?? {};
  const mods = {
    ...body.mods,
    ...(twist && { twist: 0 - twist }),
    ...(array?.dx && { array: { ...array, dx: 0 - array.dx } }),
  };
  const own = body.mods ? { ...body, mods } : body;
  if (own.type === "mesh") return { ...own, mesh: mirroredMesh(own.mesh) };
  if (!isProfiled(own) || !own.holes) return own;
  return { ...own, holes: own.holes.map((hole) => ({ ...hole, x: 0 - hole.x })) };
}

/** The same, but a part in the middle gets its copy beside it, as the two would cover each other. */
export function mirroredCopy(body: Body, name = named(body, 88, "(zrcadlo)")): Body {
  const copy = opposite(body, name);
  return Math.abs(body.pos[0]) < 0.01 ? { ...copy, pos: atX(body, body.size[0] + 6) } : copy;
}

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

/** The live mirror image becomes a part of its own. */
export function withSplitMirror(bodies: Bodies, body: Body): Bodies {
  checkCopies(bodies, [body]);
  const own = changed(body, { mirrorX: undefined });
  return [...withBody(bodies, own), opposite(own, named(body, 88, "(zrcadlo)"))];
}
