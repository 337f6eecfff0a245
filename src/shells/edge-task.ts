/**
 * The dialog that rounds or bevels edges stands beside the model, which can be turned meanwhile. Until the operation is
 * through, nothing else may change the part, and nobody leaves it half done.
 */
import { byId } from "../core/platform/elements.ts";
import { followSight, isInSight } from "../core/platform/in-sight.ts";

const WAYS_OUT = "[data-nav], #workspace-back, .brand, #project-title, #header-export";
const TOOLS = ["workshop-left-tools", "mobile-toolbar", "pc-left", "pc-right", "pc-pickbar"];

export function guardEdgeTask(): void {
  document.addEventListener(
    "click",
    (event) => {
      if (!isInSight("edgeTask") || !(event.target as Element).closest(WAYS_OUT)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
  followSight(() => {
    for (const id of TOOLS) byId(id).inert = isInSight("edgeTask");
  });
}
