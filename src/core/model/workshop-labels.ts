/** How the kinds and states that records store are called. */
import type { PrintStatus, QuoteStatus, SpoolFinish, SpoolQuality } from "./workshop-records.ts";

export const qualityLabels: Readonly<Record<SpoolQuality, string>> = {
  good: "Dobrá",
  medium: "Průměrná",
  bad: "Špatná",
};

export const finishLabels: Readonly<Record<SpoolFinish, string>> = { lesk: "Lesk", mat: "Mat", silk: "Hedvábí" };

export const reasonLabels: ReadonlyMap<string, string> = new Map([
  ["adhesion", "Přilnavost"],
  ["warp", "Odlepení rohu"],
  ["clog", "Ucpání trysky"],
  ["filament", "Filament"],
  ["support", "Podpory"],
  ["other", "Jiné"],
]);

export const statusLabels: Readonly<Record<PrintStatus, string>> = {
  ok: "Úspěšný",
  fail: "Neúspěšný",
  cancel: "Zrušený",
};

export const quoteStatusLabels: Readonly<Record<QuoteStatus, string>> = {
  draft: "Návrh",
  sent: "Odesláno",
  approved: "Schváleno",
  printing: "Tiskne se",
  done: "Hotovo",
  paid: "Zaplaceno",
};

/** The label of a stored key; records of other devices may hold anything. */
export const labelOf = (labels: Readonly<Record<string, string>>, key: string): string | undefined =>
  Object.hasOwn(labels, key) ? labels[key] : undefined;
