/** Keys of the editor screen. Each presses a button, so that the button's own checks apply. */
import { isTyping, keysOf } from "../platform/keys.ts";
import type { Session } from "../session/session.ts";

/** The first of these buttons that is there is pressed; `mod` is Ctrl or Command. */
const SHORTCUTS = new Map([
  ["mod+z", ["#undo"]],
  ["mod+shift+z", ["#redo"]],
  ["mod+y", ["#redo"]],
  ["mod+d", ["#multi-duplicate", "#duplicate"]],
  ["delete", ["#multi-delete", "#remove"]],
  ["backspace", ["#multi-delete", "#remove"]],
  ["f", ["#fit"]],
  ["g", ['#gizmo-bar [data-gizmo-mode="translate"]']],
  ["r", ['#gizmo-bar [data-gizmo-mode="rotate"]']],
  ["s", ['#gizmo-bar [data-gizmo-mode="scale"]']],
]);

/** These are there only while they are shown; every other button counts even while its panel is closed. */
const ONLY_WHEN_SHOWN = "#multi-duplicate, #multi-delete, #gizmo-bar *";

export function setupEditorShortcuts(session: Session): void {
  document.addEventListener("keydown", (event) => {
    if (session.screen() !== "editor" || !session.getProject() || isTyping(event)) return;
    if (document.querySelector("dialog[open]")) return;
    const button = (SHORTCUTS.get(keysOf(event)) ?? [])
      .map((selector) => document.querySelector<HTMLButtonElement>(selector))
      .find((found) => found && !(found.matches(ONLY_WHEN_SHOWN) && found.closest("[hidden]")));
    if (!button || button.disabled) return;
    event.preventDefault();
    button.click();
  });
}
