/** How the kinds and states that records store are called. */
import type { PrintStatus, QuoteStatus, SpoolFinish, SpoolQuality } from "./workshop-records.ts";

/** The materials on offer, with the temperatures that their labels usually give. */
export const materialTemps: ReadonlyMap<string, string> = new Map([
  ["PLA", "195–220 °C"],
  ["PETG", "230–255 °C"],
  ["ABS", "240–260 °C"],
  ["ASA", "245–265 °C"],
  ["TPU", "210–230 °C"],
  ["PA", "250–280 °C"],
  ["PC", "260–290 °C"],
  ["Jiný", "200–240 °C"],
]);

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
