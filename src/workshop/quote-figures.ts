/** What the overview says of the saved quotes. */
import { type Currency, currency } from "../core/model/money.ts";
import { cameOf, totalOf } from "../core/model/orders.ts";
import type { QuoteRecord } from "../core/model/workshop-records.ts";
import type { Workshop } from "./workshop.ts";

export function quoteFigures({
  quotes,
  currencyCode,
  currencyOf,
}: Pick<Workshop, "quotes" | "currencyCode" | "currencyOf">) {
  const paid = quotes.filter((quote) => cameOf(quote) > 0);
  return {
    "kpi-quotes": String(quotes.length),
    "kpi-quotes-total": paid.length ? `Zaplaceno ${sumOf(paid, cameOf)}` : `${sumOf(quotes, totalOf)} celkem`,
  };

  /** Crowns and euros don't make one sum. */
  function sumOf(list: readonly QuoteRecord[], amountOf: (quote: QuoteRecord) => number): string {
    const sums = new Map<Currency, number>();
    for (const quote of list) {
      const code = currencyOf(quote);
      sums.set(code, (sums.get(code) ?? 0) + amountOf(quote));
    }
    if (!sums.size) sums.set(currencyCode, 0);
    return [...sums].map(([code, sum]) => currency(sum, code)).join(" + ");
  }
}
