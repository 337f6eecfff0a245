import type { Need } from "../core/platform/command-table.ts";
import { answerNeeds } from "../core/platform/commands.ts";
import { isInSight } from "../core/platform/in-sight.ts";
import type { Editor } from "../editor/editor-interface.ts";

/** What commands need of the editor, the same for phone and PC. */
export function followNeeds(editor: Editor): void {
  const isMet: Record<Need, () => boolean> = {
    leaving: () => !isInSight("edgeTask"),
    design: () => isInSight("design") && !isInSight("edgeTask"),
    rest: () => isMet.design() && editor.available && !editor.isBusy(),
    part: () => isMet.rest() && Boolean(editor.state().body),
  };
  answerNeeds((need) => isMet[need]());
}
