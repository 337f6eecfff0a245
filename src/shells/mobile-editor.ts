/**
 * The phone workspace, which is the editor's form in every window but a PC's: the model fills the screen, one sheet with
 * one group of controls opens on demand, and the bars at the edges can be put away. It owns no editing logic.
 */
import "./mobile-editor.css";
import { button, byId } from "../core/platform/elements.ts";
import { setInSight } from "../core/platform/in-sight.ts";
import { on } from "../core/platform/page-events.ts";
import type { Editor } from "../editor/editor-interface.ts";
import { guardEdgeTask } from "./edge-task.ts";
import { followNeeds } from "./needs.ts";
import { setupContextBar } from "./phone/context-bar.ts";
import { isPanel, setupPanels } from "./phone/panels.ts";
import { setupPartRail } from "./phone/part-rail.ts";
import { setupProjectMenu } from "./phone/project-menu.ts";
import { setupPropertyTasks } from "./phone/property-tasks.ts";
import { setupQuickTools } from "./quick-tools.ts";

/** Windows that are small in a hand; the rail opens there by itself at the first selection. */
const COMPACT = "(max-width: 650px), (pointer: coarse) and (max-height: 500px)";

export function setupMobileEditor(editor: Editor): void {
  followNeeds(editor);
  guardEdgeTask();
  const compact = matchMedia(COMPACT);
  const viewMenu = byId("view-menu", HTMLDetailsElement);
  const panels = setupPanels(draw);
  setupPropertyTasks(editor, panels);
  const drawContext = setupContextBar(panels);
  const drawRail = setupPartRail(panels);
  setupProjectMenu(panels);
  setupQuickTools(editor);
  editor.follow(draw);

  let isActive = false;
  /** Once a visit is enough: who closes the rail wants it closed. */
  let railHasOpened = false;

  function draw(state = editor.state()): void {
    drawContext(state);
    drawRail(state);
  }

  /** Every visit starts from the same view. */
  function follow(): void {
    const { classList } = document.body;
    const isVisible = !byId("editor-screen").hidden && !byId("editor-content").hidden;
    setInSight("design", isVisible);
    classList.toggle("selection-workspace", isVisible);
    classList.toggle("mobile-editor", isVisible && compact.matches);
    if (isVisible && !isActive) {
      railHasOpened = false;
      showGizmoBar(false);
      panels.reset();
    }
    if (!isVisible) {
      viewMenu.open = false;
      byId("workspace-project-actions").hidePopover();
    }
    isActive = isVisible;
  }

  on("trelmo:selection", ({ body }) => {
    if (!body || panels.isOpen("rail") || railHasOpened || !compact.matches) return;
    railHasOpened = true;
    panels.open("rail");
  });
  // A part that was chosen or is being picked on must not disappear behind the sheet.
  on("trelmo:mobile-panel", ({ panel: wanted, open }) => {
    if (wanted === "edit") panels.show(open === false ? panels.current() : "edit", false);
    else if (wanted === "tools") panels.show("select", open === true);
    else if (isPanel(wanted)) panels.show(wanted, open !== false);
    else if (open !== undefined) panels.show(panels.current(), open);
  });

  document.addEventListener("pointerdown", ({ target }) => {
    if (!viewMenu.contains(target as Node)) viewMenu.open = false;
  });
  viewMenu.addEventListener("click", ({ target }) => {
    // The cameras act once; the switches are often pressed in a row.
    const pressed = (target as Element).closest("button");
    if (pressed && pressed.ariaPressed === null) viewMenu.open = false;
  });
  button("gizmo-bar-toggle").onclick = () => showGizmoBar(!document.body.classList.contains("gizmo-bar-open"));

  for (const id of ["editor-screen", "editor-content"]) {
    new MutationObserver(follow).observe(byId(id), { attributeFilter: ["hidden"] });
  }
  compact.addEventListener("change", follow);
  panels.reset();
  follow();
}

function showGizmoBar(open: boolean): void {
  document.body.classList.toggle("gizmo-bar-open", open);
  const toggle = button("gizmo-bar-toggle");
  toggle.textContent = open ? "‹" : "✥ ›";
  toggle.ariaExpanded = String(open);
  toggle.ariaLabel = open ? "Zasunout lištu šipek" : "Vysunout lištu šipek (posun, otočení, rozměr)";
}
