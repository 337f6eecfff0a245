import { button } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import type { EditorContext } from "../editor-context.ts";

/** Names the selected part over the model, and leads to its properties. */
export function setupSelectionChip(ctx: EditorContext): { refresh(): void } {
  const chip = button("selection-chip");
  const name = chip.firstElementChild as HTMLElement;
  chip.onclick = () => raise("trelmo:mobile-panel", { panel: "edit", open: true });
  return {
    refresh() {
      const body = ctx.store.current();
      chip.hidden = !body;
      name.textContent = body?.name ?? "";
    },
  };
}
