import { AXES } from "../../core/model/axes.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { trelmoAsk } from "../../core/platform/dialogs.ts";
import { byId } from "../../core/platform/elements.ts";
import type { EditorContext } from "../editor-context.ts";
import type { EditPreview } from "../scene/edit-preview.ts";
import { displayedBounds } from "../scene/world-bounds.ts";
import type { ExactHost, HistoryHost, PatternHost } from "../tools-interface.ts";

/** Parts that are set side by side are seldom so to the last bit. */
const MEETS = 0.01;

export const exactHost = (ctx: EditorContext, preview: EditPreview): ExactHost => ({
  current: ctx.store.current,
  getBodies: ctx.store.bodies,
  touch(one, other) {
    const [a, b] = [one, other].map(({ id }) => displayedBounds(ctx.meshOf(id)));
    return (
      Boolean(a && b) &&
      AXES.every((axis) => a!.min[axis] <= b!.max[axis] + MEETS && b!.min[axis] <= a!.max[axis] + MEETS)
    );
  },
  toast: ctx.toast,
  ask: trelmoAsk,
  render: ctx.refresh,
  onPreview: preview.show,
  commit: (next, how) => void ctx.edit(() => next, { frame: true, ...how }),
});

export const patternHost = (ctx: EditorContext): PatternHost => ({
  current: ctx.store.current,
  getBodies: ctx.store.bodies,
  isBusy: () => ctx.exact().isBusy(),
  toast: ctx.toast,
  commit: (next, id) => void ctx.edit(() => next, { select: { id }, frame: true, openPanel: true }),
});

export const historyHost = (ctx: EditorContext): HistoryHost => ({
  container: byId("cad-history"),
  current: ctx.store.current,
  toast: ctx.toast,
  ask: trelmoAsk,
  async rebuild(body, root, removed) {
    await ctx.exact().whenReady();
    const part = await ctx.exact().rebuilt(body, root, removed);
    if (!part) throw new Refusal("výpočet byl přerušen nebo je jádro zaneprázdněné, zkus to prosím znovu");
    ctx.exact().putRebuilt([part]);
  },
});
