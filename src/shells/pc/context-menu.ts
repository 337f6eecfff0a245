/** The menu of the right mouse button on the model: what can be done with the part under it, or what can be added. */
import { byId } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import { isPcEditor } from "../../core/platform/pc-layout.ts";
import type { Editor } from "../../editor/editor-interface.ts";
import { openFloating } from "./floating-panels.ts";
import { FOR_PART, WITHOUT_PART } from "./menu-entries.ts";
import { fillMenu } from "./menus.ts";

/** A press that moves further than this turns the view. */
const WANDERS = 5;

export function setupContextMenu(editor: Editor): void {
  const viewport = byId("viewport");
  const menu = byId("pc-context");
  /** The last one, if it was the right button's. */
  let press: MouseEvent | undefined;

  window.addEventListener(
    "pointerdown",
    (event) => {
      press = event.button === 2 ? event : undefined;
    },
    { capture: true },
  );
  // Windows asks for the menu where the button is let go: after a turn of any 3D view that may be beside the picture.
  window.addEventListener("contextmenu", (event) => {
    const start = press?.target;
    if (event.button === 2 && start instanceof HTMLCanvasElement && start !== event.target) event.preventDefault();
  });
  viewport.addEventListener("contextmenu", (event) => {
    if (!isPcEditor()) return;
    event.preventDefault();
    // Some systems ask for the menu before the button is let go, when the view may still be turned.
    if (event.buttons) window.addEventListener("pointerup", open, { once: true });
    else open(event);
  });

  function open(at: MouseEvent): void {
    if (!press || Math.hypot(at.clientX - press.clientX, at.clientY - press.clientY) > WANDERS) return;
    // Another part would end what is being measured or painted.
    if (press.target instanceof HTMLCanvasElement && !editor.state().surfaceTool) raise("trelmo:pick-front", at);
    fillMenu(menu, editor.state().body ? FOR_PART : WITHOUT_PART, "context");
    openFloating(menu);
    menu.style.left = `${Math.min(at.clientX, innerWidth - 230)}px`;
    menu.style.top = `${Math.min(at.clientY, innerHeight - 40 - 32 * menu.childElementCount)}px`;
  }
}
