import { define } from "../../core/platform/commands.ts";
import type { EditorContext } from "../editor-context.ts";

/**
 * Undo and redo; `stepped` finishes a step like an edit. While a hand holds a part, what it does is taken back by `drop`
 * instead: its release would write the part's old place again.
 */
export function defineUndo({ store }: EditorContext, drop: () => boolean, stepped: () => void): void {
  define("undo", { isPossible: store.canUndo, run: () => drop() || (store.undo() && stepped()) });
  define("redo", { isPossible: store.canRedo, run: () => drop() || (store.redo() && stepped()) });
}
