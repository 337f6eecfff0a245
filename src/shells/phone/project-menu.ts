/** The project menu of the header. */
import { byId } from "../../core/platform/elements.ts";
import { isInSight } from "../../core/platform/in-sight.ts";
import type { Panels } from "./panels.ts";

export function setupProjectMenu(panels: Panels): void {
  const menu = byId("workspace-project-actions");
  menu.addEventListener("beforetoggle", (event) => {
    if (event.newState === "open" && isInSight("edgeTask")) event.preventDefault();
  });
  menu.addEventListener("toggle", ({ newState }) => {
    const isOpen = newState === "open";
    byId("mobile-menu").ariaExpanded = String(isOpen);
    if (isOpen) panels.close("sheet");
  });
}
