import { loadActivePrinter } from "../../core/platform/active-printer.ts";
import { byId } from "../../core/platform/elements.ts";
import type { NeedsSupports } from "../../printing/printing-interface.ts";
import type { BodyMesh } from "../scene/displayed-part.ts";
import { kept } from "../scene/kept.ts";
import type { OverhangSummary } from "../scene/overhang-view.ts";

/** The model is measured once nobody has changed it for so many milliseconds. */
const REST_MS = 400;

/** Shows what the colours of the overhang view mean for what is printed; gone while that view is off. */
export function createOverhangLegend(needsSupports: NeedsSupports) {
  const legend = byId("overhang-legend");
  const verdict = document.createElement("b");
  const judging = kept<AbortController>((outdated) => outdated.abort());

  function judge(isComplete: boolean): AbortController {
    const own = new AbortController();
    verdict.textContent = isComplete ? "Kontroluji podpory…" : "Chybí přesný tvar";
    // To wait for the shape would begin again what the person has stopped.
    if (!isComplete) return own;
    setTimeout(async () => {
      const needs = own.signal.aborted ? undefined : await needsSupports(own.signal);
      if (own.signal.aborted) return;
      if (needs === undefined) verdict.textContent = "Podpory nezkontrolovány";
      else verdict.textContent = needs ? "Nutné podpory" : "Bez podpor ✓";
    }, REST_MS);
    return own;
  }

  return (summary: OverhangSummary | undefined, printed: readonly BodyMesh[]): void => {
    legend.hidden = !summary;
    if (!summary) {
      judging.release();
      return;
    }
    // A part whose exact shape arrives is another one, too, and a printer for resin needs other supports.
    const parts = printed.flatMap(({ userData: { body, pending } }) => [body, pending]);
    const isComplete = !printed.some(({ userData }) => userData.pending);
    judging([loadActivePrinter()?.nozzle, ...parts], () => judge(isComplete));
    legend.replaceChildren(
      item("ov-crit", `>55° ${summary.criticalPercent} %`),
      " · ",
      item("ov-warn", `45° ${summary.warningPercent} %`),
      ...(summary.thinWall ? [" · ", item("ov-thin", "Tenká stěna")] : []),
      " · ",
      verdict,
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
