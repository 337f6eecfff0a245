import type { Need } from "../core/platform/command-table.ts";
import { answerNeeds, commandsChanged } from "../core/platform/commands.ts";
import type { Editor } from "../editor/editor-interface.ts";
import { isEdgeTaskOpen } from "./edge-task.ts";

/** What commands need of the editor, the same for phone and PC. */
export function followNeeds(editor: Editor): void {
  const isMet: Record<Need, () => boolean> = {
    leaving: () => !isEdgeTaskOpen(),
    design: () => document.body.classList.contains("workspace-editor") && !isEdgeTaskOpen(),
    rest: () => isMet.design() && editor.available && !editor.isBusy(),
    part: () => isMet.rest() && Boolean(editor.state().body),
  };
  answerNeeds((need) => isMet[need]());
  // They say whether a design is in sight, and whether an operation on edges is open.
  new MutationObserver(commandsChanged).observe(document.body, { attributeFilter: ["class"] });
}
