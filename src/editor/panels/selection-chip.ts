import { button } from "../../core/platform/elements.ts";
import type { EditorContext } from "../editor-context.ts";

/** Names the selected part over the model; a press leads to its properties. */
export function setupSelectionChip(ctx: EditorContext): { refresh(): void } {
  const chip = button("selection-chip");
  const name = chip.firstElementChild as HTMLElement;
  return {
    refresh() {
      const body = ctx.store.current();
      chip.hidden = !body;
      name.textContent = body?.name ?? "";
    },
  };
}
