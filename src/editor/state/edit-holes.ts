import { refuseLocked } from "../../core/model/parts.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { holeError, isProfiled } from "../../core/model/through-holes.ts";
import type { Hole, ProfiledBody } from "../../core/model/types.ts";
import type { EditorContext } from "../editor-context.ts";
import { changed, withBody } from "./body-edits.ts";

/** Gives a part other through holes. Its painted faces get new numbers by that, and keep their colours. */
export async function editHoles(ctx: EditorContext, body: ProfiledBody, holes: readonly Hole[]): Promise<boolean> {
  refuseLocked(body);
  const error = holeError(body, holes);
  if (error) throw new Refusal(error);
  const next = changed(body, { holes, faceColors: undefined });
  const faceColors = await ctx.exact().colorsFor(body, next);
  const now = ctx.store.stillCurrent(body);
  return !!now && isProfiled(now) && ctx.edit((bodies) => withBody(bodies, changed(now, { holes, faceColors })));
}
