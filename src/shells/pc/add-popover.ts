import { define } from "../../core/platform/commands.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { closeFloating, toggleFloating } from "./floating-panels.ts";

/** The popover with everything that adds a part. */
export function setupAddPopover(): void {
  const toggle = button("pc-add-toggle");
  const panel = byId("pc-add");
  define("addPart", { run: () => toggleFloating(panel, toggle) });
  panel.addEventListener("click", ({ target }) => {
    // After the button itself has acted.
    if (target instanceof Element && target.closest("button") && !target.closest("summary")) setTimeout(closeFloating);
  });
}
