/**
 * The PC workspace: menus, tools, the list of parts and the properties around the model. It makes no second copy of any
 * control: the editor's own blocks move into its docks, and back when the window is no PC's any more.
 */
import "./desktop-shell.css";
import { keysChanged } from "../core/platform/command-keys.ts";
import { define } from "../core/platform/commands.ts";
import { byId, dialog } from "../core/platform/elements.ts";
import { raise } from "../core/platform/page-events.ts";
import { hasMouse, isPcShell } from "../core/platform/pc-layout.ts";
import type { Editor, EditorState } from "../editor/editor-interface.ts";
import { arrangeBlocks, arrangePaint } from "./blocks.ts";
import { setupAddPopover } from "./pc/add-popover.ts";
import { setupContextMenu } from "./pc/context-menu.ts";
import { setupCursorTip } from "./pc/cursor-tip.ts";
import { setupFacePick } from "./pc/face-pick.ts";
import { setupFirstTour } from "./pc/first-tour.ts";
import { closeFloating, followPressesBeside } from "./pc/floating-panels.ts";
import { setupKeyboard } from "./pc/keyboard.ts";
import { setupMenus } from "./pc/menus.ts";
import { setupMouseWording } from "./pc/mouse-wording.ts";
import { setupPartSearch } from "./pc/part-search.ts";
import { fillPickBar } from "./pc/pick-bar.ts";
import { setupPropertiesPane } from "./pc/properties-pane.ts";
import { setupStatusLine } from "./pc/status-line.ts";
import { fillToolRail } from "./pc/tool-rail.ts";
import { setupViewBar } from "./pc/view-bar.ts";

export function setupDesktopShell(editor: Editor): void {
  const surfaces = [setupViewBar(), setupPropertiesPane(editor), setupStatusLine()];
  setupAddPopover();
  setupPartSearch();
  fillToolRail();
  fillPickBar();
  setupMenus();
  followPressesBeside();
  setupKeyboard(editor);
  setupContextMenu(editor);
  setupFacePick(editor, setupCursorTip(editor));
  const rewordPage = setupMouseWording();

  function draw(state: EditorState): void {
    if (!isPcShell()) return;
    byId("pc-object-count").textContent = String(state.bodyCount);
    for (const surface of surfaces) surface(state);
  }

  /** Also while the app runs: half of a wide screen is no PC's window any more. */
  function followLayout(): void {
    const isPc = hasMouse();
    if (isPc === isPcShell()) return;
    document.body.classList.toggle("pc-shell", isPc);
    closeFloating();
    byId("workspace-project-actions").hidePopover();
    byId("view-menu", HTMLDetailsElement).open = false;
    arrangeBlocks(isPc);
    keysChanged();
    rewordPage();
    if (isPc) {
      // The exact values are never folded there.
      for (const values of document.querySelectorAll<HTMLDetailsElement>(".numeric-details")) values.open = true;
      raise("trelmo:view-request");
      draw(editor.state());
    } else {
      arrangePaint(false);
      dialog("pc-shortcuts").close();
      raise("trelmo:mobile-panel", { open: false });
    }
  }

  const { classList } = document.body;
  const pane = (closed: string) => ({ isOn: () => !classList.contains(closed), run: () => classList.toggle(closed) });
  define("leftPane", pane("pc-left-closed"));
  define("rightPane", pane("pc-right-closed"));
  editor.follow(draw);
  new MutationObserver(followLayout).observe(document.documentElement, { attributeFilter: ["class"] });
  followLayout();
  setupFirstTour();
}
