import type { Bodies } from "../../core/model/types.ts";
import { byId } from "../../core/platform/elements.ts";
import type { NeedsSupports } from "../../printing/printing-interface.ts";
import type { OverhangSummary } from "../scene/overhang-view.ts";

/** The model is measured once nobody has changed it for so many milliseconds. */
const REST_MS = 400;

/** Shows what the colours of the overhang view mean for this model; gone while that view is off. */
export function createOverhangLegend(needsSupports: NeedsSupports) {
  let judged: Bodies | undefined;
  let judging = new AbortController();
  let verdict: (Node | string)[] = [];

  async function judge(signal: AbortSignal): Promise<void> {
    await new Promise((rested) => setTimeout(rested, REST_MS));
    const needs = signal.aborted ? undefined : await needsSupports(signal);
    if (signal.aborted || needs === undefined) return;
    const words = document.createElement(needs ? "b" : "span");
    words.textContent = needs ? "Nutné podpory" : "Bez podpor ✓";
    verdict = [" · ", words];
    byId("overhang-legend").append(...verdict);
  }

  return (summary: OverhangSummary | undefined, bodies: Bodies): void => {
    const legend = byId("overhang-legend");
    legend.hidden = !summary;
    if (judged !== (summary && bodies)) {
      judging.abort();
      judging = new AbortController();
      judged = summary && bodies;
      verdict = [];
      if (summary) void judge(judging.signal);
    }
    if (!summary) return;
    legend.replaceChildren(
      item("ov-crit", `>55° ${summary.criticalPercent} %`),
      " · ",
      item("ov-warn", `45° ${summary.warningPercent} %`),
      ...(summary.thinWall ? [" · ", item("ov-thin", "Tenká stěna")] : []),
      ...verdict,
    );
  };
}

function item(color: string, text: string): HTMLElement {
  const dot = document.createElement("i");
  dot.className = `ov-dot ${color}`;
  const words = document.createElement("span");
  words.append(dot, text);
  return words;
}
