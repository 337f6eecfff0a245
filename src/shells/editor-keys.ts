/** Keys of the editor that nobody can change; a PC's workspace has more, which come first. */
import type { CommandName } from "../core/platform/command-table.ts";
import { isPossible, runCommand } from "../core/platform/commands.ts";
import { isInSight } from "../core/platform/in-sight.ts";
import { isTyping, keysOf } from "../core/platform/keys.ts";

/** `mod` is Ctrl or Command. */
export const EDITOR_KEYS = new Map<string, CommandName>([
  ["mod+z", "undo"],
  ["mod+shift+z", "redo"],
  ["mod+y", "redo"],
  ["mod+d", "duplicate"],
  ["delete", "remove"],
  ["backspace", "remove"],
  ["f", "fit"],
  ["g", "translate"],
  ["r", "rotate"],
  ["s", "scale"],
]);

export function setupEditorKeys(): void {
  document.addEventListener("keydown", (event) => {
    const command = EDITOR_KEYS.get(keysOf(event));
    const isHere = isInSight("design") && !document.querySelector("dialog[open]");
    if (!command || !isHere || isTyping(event)) return;
    // Without a step to take back, the browser would take back letters of a field.
    event.preventDefault();
    if (isPossible(command)) runCommand(command);
  });
}
