import type { SculptTool } from "../editor/tools-interface.ts";
import { type Commands, createCommands } from "./commands.ts";
import { type EditorWatch, watchEditor } from "./editor-facts.ts";

/** What the surfaces of both shells are drawn from, and what they offer. */
export interface Workspace {
  readonly editor: EditorWatch;
  readonly commands: Commands;
  /** Opens the sculpting dialog with a brush; missing without the 3D view. */
  readonly openSculpt: ((tool: SculptTool) => void) | undefined;
}

export function createWorkspace(openSculpt?: (tool: SculptTool) => void): Workspace {
  const editor = watchEditor();
  return { editor, commands: createCommands(editor.current, openSculpt), openSculpt };
}
