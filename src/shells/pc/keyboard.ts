/** The keys of the PC workspace. They come before the editor's own, which stay in force for what no command has. */
import type { CommandName } from "../../core/platform/command-table.ts";
import { runCommand } from "../../core/platform/commands.ts";
import { isTyping } from "../../core/platform/keys.ts";
import { isPcEditor, isPcShell } from "../../core/platform/pc-layout.ts";
import type { Editor } from "../../editor/editor-interface.ts";
import { closeFloating, isFloatingOpen, isInFloating } from "./floating-panels.ts";
import { isNextControl, setupFreeKeys } from "./free-keys.ts";
import { BINDINGS, KEYPAD, KEYPAD_VIEWS } from "./key-bindings.ts";
import { loadKeyChoice } from "./key-choice.ts";
import { bindingOf, comboOf } from "./key-map.ts";
import { setupKeySettings } from "./key-settings.ts";
import { setupShortcutsDialog } from "./shortcuts-dialog.ts";

/**
 * Do nothing when no command has them: the editor's own keys would do what a person has taken them away from, and the
 * browser would mark every number on the page.
 */
const IDLE_KEYS = ["G", "R", "S", "F", "Ctrl+A"];

export function setupKeyboard(editor: Editor): void {
  const keys = loadKeyChoice();
  // Its listener comes first: a key that is being chosen runs nothing.
  setupKeySettings(keys);
  setupShortcutsDialog(keys);
  setupFreeKeys();

  /** The command of a key press; undefined when the press is left to others. */
  function commandOf(event: KeyboardEvent): CommandName | "none" | undefined {
    const { code, key, ctrlKey, altKey } = event;
    const { body, mode, surfaceTool } = editor.state();
    if (key === "Escape" && body && mode !== "body" && surfaceTool !== "paint") return "pickBody";
    const onKeypad = KEYPAD.get(code) ?? (ctrlKey || altKey ? undefined : KEYPAD_VIEWS.get(code));
    if (onKeypad) return onKeypad;
    const combo = comboOf(event);
    if (!combo) return undefined;
    return bindingOf(BINDINGS, keys.current(), combo)?.command ?? (IDLE_KEYS.includes(combo) ? "none" : undefined);
  }

  window.addEventListener(
    "keydown",
    (event) => {
      if (event.key === "Escape" && isPcShell() && isFloatingOpen()) {
        event.preventDefault();
        closeFloating();
        return;
      }
      if (!isPcEditor() || isTyping(event) || isInFloating() || isNextControl(event)) return;
      if (document.querySelector("dialog[open]")) return;
      const command = commandOf(event);
      if (!command) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (command !== "none") runCommand(command);
    },
    { capture: true },
  );
}
