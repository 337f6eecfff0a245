import type { Editor } from "../editor/editor-interface.ts";
import type { SculptTool } from "../editor/tools-interface.ts";
import { type Commands, createCommands } from "./commands.ts";

/** What the surfaces of both shells are drawn from, and what they offer. */
export interface Workspace {
  readonly editor: Pick<Editor, "state" | "follow">;
  readonly commands: Commands;
  /** Opens the sculpting dialog with a brush; missing without the 3D view. */
  readonly openSculpt: ((tool: SculptTool) => void) | undefined;
}

export function createWorkspace(editor: Editor): Workspace {
  const openSculpt = editor.available ? editor.openSculpt : undefined;
  return { editor, commands: createCommands(editor.state, openSculpt), openSculpt };
}
