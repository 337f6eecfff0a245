import { define } from "../../core/platform/commands.ts";
import type { EditorContext } from "../editor-context.ts";

/** Undo and redo; `stepped` finishes a step like an edit. */
export function defineUndo({ store }: EditorContext, stepped: () => void): void {
  define("undo", { isPossible: store.canUndo, run: () => store.undo() && stepped() });
  define("redo", { isPossible: store.canRedo, run: () => store.redo() && stepped() });
}
