/*
 * Totals triangle counts over the parts before taking percentages, so a finely meshed part weighs
 * more than a coarse one.
 */
import type { PrintStats } from "../../core/geometry/print-analysis.ts";

export type OverhangSummary = ReturnType<typeof summarise>;

/** What the legend of the overhang view says. */
export function summarise(parts: readonly PrintStats[]) {
  const sum = (count: (part: PrintStats) => number) => parts.reduce((total, part) => total + count(part), 0);
  const all = sum((part) => part.totalTris);
  // Without triangles the share is 0 instead of NaN; 1 of 8 gives 13.
  const percent = (triangles: number) => (all ? Math.round((triangles / all) * 100) : 0);
  return {
    criticalPercent: percent(sum((part) => part.critTris)),
    warningPercent: percent(sum((part) => part.warnTris)),
    thinWall: parts.some((part) => part.isThinBody),
  };
}
