/** Which spools the stock shows. */

import { brands, colors, hasFacet, names } from "../../core/model/filament-catalog.ts";
import { spoolFinish, spoolQuality } from "../../core/model/stock-rules.ts";
import { fold, matchesQuery } from "../../core/model/text-search.ts";
import { finishLabels } from "../../core/model/workshop-labels.ts";
import type { SpoolQuality, SpoolRecord } from "../../core/model/workshop-records.ts";
import { filamentInLanguage, inLanguage } from "../../core/platform/i18n.ts";

/** An empty text lets everything through. */
export interface SpoolFilters {
  readonly query: string;
  readonly quality: SpoolQuality | "";
  readonly brand: string;
  readonly color: string;
}

export type Facet = "brand" | "color";

export const NO_FILTERS: SpoolFilters = { query: "", quality: "", brand: "", color: "" };

export function passes(spool: SpoolRecord, { query, quality, brand, color }: SpoolFilters): boolean {
  if (quality && spoolQuality(spool) !== quality) return false;
  const finish = spoolFinish(spool);
  return (
    isCalled(spool, "brand", brand) &&
    isCalled(spool, "color", color) &&
    matchesQuery(
      query,
      spool.label,
      spool.material,
      finishLabels[finish],
      finish === "silk" ? "silk" : "",
      spool.printTemp,
      names(spool.brand ?? ""),
      names(spool.color ?? ""),
      [spool.color ?? "", spool.material].map(filamentInLanguage),
      inLanguage(finishLabels[finish]),
      spool.note,
    )
  );
}

/** Whether a spool is of this brand or colour, by the catalogue's name or by that in the language on show. */
export const isCalled = (spool: SpoolRecord, facet: Facet, value: string): boolean =>
  hasFacet(spool, facet, value) || hasFacet(spool, facet, filamentInLanguage(value));

const CATALOGUE = { brand: brands, color: colors };
const inCzechOrder = new Intl.Collator("cs").compare;

/** Every brand or colour that the catalogue or a spool names. */
export function knownValues(spools: readonly SpoolRecord[], facet: Facet): string[] {
  const shown = new Set(CATALOGUE[facet].map((value) => fold(filamentInLanguage(value))));
  const own = spools.map((spool) => spool[facet] ?? "").filter((value) => value && !shown.has(fold(value)));
  const values = [...new Set([...CATALOGUE[facet], ...own])];
  return values.sort((a, b) => inCzechOrder(filamentInLanguage(a), filamentInLanguage(b)));
}

/** Those by which the stock can be filtered. */
export function offeredValues(spools: readonly SpoolRecord[], facet: Facet): string[] {
  const own = new Set(spools.map((spool) => fold(spool[facet])));
  const unnamed = spools.filter((spool) => !spool[facet]);
  return knownValues(spools, facet).filter(
    (value) =>
      own.has(fold(value)) ||
      own.has(fold(filamentInLanguage(value))) ||
      unnamed.some((spool) => isCalled(spool, facet, value)),
  );
}

/** The filters without a brand or colour that no spool has any more. */
export function stillOffered(filters: SpoolFilters, spools: readonly SpoolRecord[]): SpoolFilters {
  const kept = (facet: Facet) => (spools.some((spool) => isCalled(spool, facet, filters[facet])) ? filters[facet] : "");
  return { ...filters, brand: kept("brand"), color: kept("color") };
}
