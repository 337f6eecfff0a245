/** The list of parts with its search, and the popover that adds new ones. */
import { define } from "../../core/platform/commands.ts";
import { button, byId, input } from "../../core/platform/elements.ts";
import type { EditorState } from "../../editor/editor-interface.ts";
import { closeFloating, toggleFloating } from "./floating-panels.ts";

export function setupOutliner(): (facts: EditorState) => void {
  const toggle = button("pc-add-toggle");
  const panel = byId("pc-add");
  define("addPart", { run: () => toggleFloating(panel, toggle) });
  panel.addEventListener("click", ({ target }) => {
    // After the button itself has acted.
    if (target instanceof Element && target.closest("button") && !target.closest("summary")) setTimeout(closeFloating);
  });

  const search = input("pc-object-search");
  const objects = byId("objects");
  function filter(): void {
    const term = search.value.trim().toLowerCase();
    for (const row of objects.querySelectorAll<HTMLElement>(".object-row")) {
      row.hidden = !row.textContent.toLowerCase().includes(term);
    }
  }
  search.oninput = filter;
  new MutationObserver(() => search.value && filter()).observe(objects, { childList: true, subtree: true });

  return ({ bodyCount }) => {
    byId("pc-object-count").textContent = String(bodyCount);
  };
}
