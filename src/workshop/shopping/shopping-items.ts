/** What of the filament has to be bought. */
import { type StockLevel, type StockLimits, spoolQty, stockLevel } from "../../core/model/stock-rules.ts";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";

export interface ShoppingItem {
  readonly spool: SpoolRecord;
  readonly qty: number;
  readonly level: StockLevel;
  /** Whole spools: enough to be above the minimum again. */
  readonly need: number;
  /** In hundredths. */
  readonly cost: number;
}

export function buildShoppingItems(spools: readonly SpoolRecord[], limits: StockLimits): ShoppingItem[] {
  const minimum = Math.max(limits.emptyQty || 0, limits.minQty ?? 1);
  return spools.flatMap((spool) => {
    const qty = spoolQty(spool);
    const level = stockLevel(qty, limits);
    const need = Math.max(1, minimum + 1 - qty);
    return level === "ok" ? [] : [{ spool, qty, level, need, cost: need * (spool.priceCents || 0) }];
  });
}

/** The list for a message or a file. `money` writes an amount of hundredths. */
export function shoppingText(items: readonly ShoppingItem[], money: (hundredths: number) => string): string[] {
  return [
    "Nákupní seznam filamentů (Zelvorn)",
    ...items.map(({ spool: { label, material, brand, color }, qty, need, cost }) => {
      const details = [material, brand, color].filter(Boolean).join(", ");
      return `- ${need}× ${label} (${details}) — skladem ${qty} ks, cca ${money(cost)}`;
    }),
    `Odhad celkem: ${money(totalCost(items))}`,
  ];
}

export const totalCost = (items: readonly ShoppingItem[]): number => items.reduce((sum, { cost }) => sum + cost, 0);
