import { byId } from "../../core/platform/elements.ts";
import type { OverhangSummary } from "../scene/overhang-view.ts";

/** What the colours of the overhang view mean for this model; gone while that view is off. */
export function showOverhangLegend(summary: OverhangSummary | undefined): void {
  const legend = byId("overhang-legend");
  legend.hidden = !summary;
  if (!summary) return;
  legend.replaceChildren(
    item("ov-crit", `>55° ${summary.criticalPercent} %`),
    " · ",
    item("ov-warn", `45° ${summary.warningPercent} %`),
    ...(summary.thinWall ? [" · ", item("ov-thin", "Tenká stěna")] : []),
  );
}

function item(color: string, text: string): HTMLElement {
  const dot = document.createElement("i");
  dot.className = `ov-dot ${color}`;
  const words = document.createElement("span");
  words.append(dot, text);
  return words;
}
