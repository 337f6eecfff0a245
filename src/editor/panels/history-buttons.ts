/*
 * Steps the store back or forth, unless the exact kernel is busy, and reports only steps that
 * really happened. The handlers check for themselves, because the buttons are only as current as
 * the last refresh.
 */
import { button } from "../../core/platform/elements.ts";
import type { EditorContext } from "../editor-context.ts";

/** Undo and redo; `stepped` finishes a step like an edit. */
export function setupHistoryButtons(ctx: EditorContext, stepped: () => void): { refresh(): void } {
  const { store } = ctx;
  const undo = button("undo");
  const redo = button("redo");
  undo.onclick = () => {
    if (!ctx.exact().isBusy() && store.undo()) stepped();
  };
  redo.onclick = () => {
    if (!ctx.exact().isBusy() && store.redo()) stepped();
  };
  return {
    refresh() {
      const busy = ctx.exact().isBusy();
      undo.disabled = busy || !store.canUndo();
      redo.disabled = busy || !store.canRedo();
    },
  };
}
