/** Which spools the stock shows. */

import { brands, colors, hasFacet, names } from "../../core/model/filament-catalog.ts";
import { spoolFinish, spoolQuality } from "../../core/model/stock-rules.ts";
import { fold, matchesQuery } from "../../core/model/text-search.ts";
import { finishLabels } from "../../core/model/workshop-labels.ts";
import type { SpoolQuality, SpoolRecord } from "../../core/model/workshop-records.ts";
import { inLanguage } from "../../core/platform/i18n.ts";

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
    hasFacet(spool, "brand", brand) &&
    hasFacet(spool, "color", color) &&
    matchesQuery(
      query,
      spool.label,
      spool.material,
      finishLabels[finish],
      finish === "silk" ? "silk" : "",
      spool.printTemp,
      names(spool.brand ?? ""),
      names(spool.color ?? ""),
      [spool.color ?? "", finishLabels[finish]].map(inLanguage),
      spool.note,
    )
  );
}

const CATALOGUE = { brand: brands, color: colors };
const inCzechOrder = new Intl.Collator("cs").compare;

/** Every brand or colour that the catalogue or a spool names. */
export const knownValues = (spools: readonly SpoolRecord[], facet: Facet): string[] =>
  [...new Set([...CATALOGUE[facet], ...spools.map((spool) => spool[facet] ?? "")])].filter(Boolean).sort(inCzechOrder);

/** Those by which the stock can be filtered. */
export function offeredValues(spools: readonly SpoolRecord[], facet: Facet): string[] {
  const own = new Set(spools.map((spool) => fold(spool[facet])));
  const unnamed = spools.filter((spool) => !spool[facet]);
  return knownValues(spools, facet).filter(
    (value) => own.has(fold(value)) || unnamed.some((spool) => hasFacet(spool, facet, value)),
  );
}

/** The filters without a brand or colour that no spool has any more. */
export function stillOffered(filters: SpoolFilters, spools: readonly SpoolRecord[]): SpoolFilters {
  const kept = (facet: Facet) => (spools.some((spool) => hasFacet(spool, facet, filters[facet])) ? filters[facet] : "");
  return { ...filters, brand: kept("brand"), color: kept("color") };
}
