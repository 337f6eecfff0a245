/** The project menu of the header, and the way out of the editor while an edge operation is half done. */
import { byId } from "../../core/platform/elements.ts";
import { isEdgeTaskOpen, type Panels } from "./panels.ts";

const WAYS_OUT = "[data-nav], #workspace-back, .brand, #project-title, #header-export";

export function guardEdgeTask(): void {
  document.addEventListener(
    "click",
    (event) => {
      if (!isEdgeTaskOpen() || !(event.target as Element).closest(WAYS_OUT)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
}

export function setupProjectMenu(panels: Panels): void {
  const menu = byId("workspace-project-actions");
  menu.addEventListener("beforetoggle", (event) => {
    if (event.newState === "open" && isEdgeTaskOpen()) event.preventDefault();
  });
  menu.addEventListener("toggle", ({ newState }) => {
    const isOpen = newState === "open";
    document.body.classList.toggle("mobile-nav-open", isOpen);
    byId("mobile-menu").ariaExpanded = String(isOpen);
    if (isOpen) panels.close("sheet");
  });
}
