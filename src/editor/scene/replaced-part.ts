/** What a tool has made takes the place of a part here: for all tools alike, the part loses nothing that it was given. */
import { Box3, Vector3 } from "three";
import { isMeshLike } from "../../core/model/cad-schema.ts";
import { isPainted, isReshaped } from "../../core/model/exact-surface.ts";
import { refuseLocked } from "../../core/model/parts.ts";
import { joined } from "../../core/model/phrases.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { holesOf } from "../../core/model/through-holes.ts";
import type { Bodies, Body, RecipeNode } from "../../core/model/types.ts";
import { trelmoAsk } from "../../core/platform/dialogs.ts";
import type { After, EditorContext } from "../editor-context.ts";
import { changed } from "../state/body-edits.ts";
import { around, preciseBox } from "./bounds.ts";
import { carriedPaint, paintOf } from "./carried-paint.ts";
import type { BodyMesh } from "./displayed-part.ts";
import { boundsOf } from "./world-bounds.ts";

/** What another shape may be unable to hold, and how much of it a part has. */
const GIVEN: readonly (readonly [name: string, amount: (body: Body) => number])[] = [
  ["historii úprav", (body) => (body.type === "cad" ? stepCount(body.cad.root) : 0)],
  ["parametry tvaru", ({ type }) => Number(type === "preset")],
  ["seznam děr", (body) => holesOf(body).length],
  ["modifikátory", (body) => Number(isReshaped(body))],
];

/** The steps that a person can change in the history. */
function stepCount(node: RecipeNode): number {
  if (node.kind === "boolean") return stepCount(node.left) + 1;
  if (!("source" in node)) return 1;
  return stepCount(node.source) + Number(node.kind !== "transform");
}

/** Refuses parts that together reach less far than what they replace, by more than so many millimetres. */
function refuseLoss(shown: BodyMesh, made: Bodies, most: number): void {
  const boxes = made.map((part) => {
    const { min, max } = boundsOf(part, undefined);
    return new Box3(new Vector3(...min), new Vector3(...max));
  });
  if (around(boxes).expandByScalar(most).containsBox(preciseBox(shown))) return;
  throw new Refusal("Výsledku by kus chyběl. Díl zůstal, jak byl.");
}

interface Replacing extends After {
  /** The new parts in the place of the old one, when they are to lie elsewhere. */
  readonly standing?: Bodies;
  /** How far (mm) painted faces may have been pulled. */
  readonly reach?: number;
  /** The person has been asked already whether the part may become another kind. */
  readonly isAgreed?: boolean;
  /** How far (mm) the outside may draw back; without it any piece may go. */
  readonly within?: number;
}

/**
 * One undo step. What can't be kept is asked about first; returns false when the person would rather keep it. `old` is the part
 * without what the command itself is there to end.
 */
export async function replacePart(
  ctx: EditorContext,
  old: Body,
  made: Bodies,
  { standing = made, reach = 0.01, within, isAgreed, ...after }: Replacing,
): Promise<boolean> {
  refuseLocked(old);
  const started = ctx.store.find(old.id);
  const shown = ctx.meshOf(old.id);
  if (shown && within !== undefined) refuseLoss(shown, standing, within);
  const colors = isPainted(old) ? await Promise.all(standing.map(paintFor)) : [];
  const parts = made.map((part, i) => changed(part, { faceColors: colors[i] }));
  const given = isAgreed ? [] : GIVEN;
  const lost = given.filter(([, amount]) => parts.every((part) => amount(part) < amount(old))).map(([name]) => name);
  // Cutting a painted face off a mesh is no loss, but the kernel may not find one again.
  const isFound = (found: Body["faceColors"], i: number) =>
    found && (isMeshLike(made[i]) || Object.keys(found).length >= Object.keys(old.faceColors ?? {}).length);
  if (!colors.every(isFound)) lost.push("všechny barvy ploch");
  const text = `Po téhle úpravě už díl nebude mít: ${joined(...lost)}. Jde to vrátit přes Zpět (Ctrl+Z).`;
  if (lost.length && !(await trelmoAsk("Díl o něco přijde", text, "Přesto použít"))) return false;
  if (ctx.store.find(old.id) !== started) throw new Refusal("Díl se mezitím změnil. Zkus to znovu.");
  const [first] = parts;
  return ctx.edit((bodies) => bodies.flatMap((body) => (body.id === old.id ? parts : body)), {
    ...(first && { select: first }),
    ...{ frame: true, ...after },
  });

  async function paintFor(part: Body): Promise<Body["faceColors"]> {
    if (!isMeshLike(part)) return ctx.exact().colorsFor(old, part);
    return shown ? carriedPaint(paintOf(shown), part, reach) : undefined;
  }
}
