/** How the price of a model is told: its parts line by line, and what the person should know before offering it. */

import { czechNumber } from "../../core/model/numbers.ts";
import { hoursText, newestFirst } from "../../core/model/orders.ts";
import type { ExtraItem, QuoteRecord } from "../../core/model/workshop-records.ts";
import { extraDeductions, stockShortages } from "../order-stock.ts";
import type { QuoteBreakdown } from "../pricing.ts";
import type { PartEstimate, QuoteLine } from "./quote-lines.ts";

export interface PriceRow {
  readonly text: string;
  /** A row without an amount is a remark. */
  readonly amount?: string;
  readonly isTotal?: boolean;
}

export function priceRows(quote: QuoteBreakdown<QuoteLine>, currency: (hundredths: number) => string): PriceRow[] {
  const { rates, net, vat, qty } = quote;
  const row = (text: string, cents: number, sign = ""): PriceRow[] =>
    cents === 0 ? [] : [{ text, amount: `${sign}${currency(cents)}` }];
  return [
    ...row(`Materiál (${Math.round(quote.grams)} g)`, quote.material),
    ...row(`Elektřina (${hoursText(quote.hours)} tisku)`, quote.energy),
    ...row("Opotřebení tiskárny", quote.wear),
    ...row("Práce", quote.labor),
    ...row("Další položky", quote.extras),
    ...row(`Přirážka ${czechNumber(rates.markup)} %`, quote.markup),
    ...row("Doprava a balné", quote.shipping),
    ...row(`Sleva ${czechNumber(rates.discount)} %`, quote.discount, "−"),
    ...(quote.minApplied ? [{ text: `Použita nejnižší cena zakázky ${currency(net)}.` }] : []),
    ...(vat > 0 ? [...row("Bez DPH", net), ...row(`DPH ${czechNumber(rates.vatRate)} %`, vat)] : []),
    { text: "Celkem", amount: currency(quote.total), isTotal: true },
    ...(qty > 1 ? [{ text: `${currency(quote.unitPrice)} za kus · ${qty} ks` }] : []),
  ];
}

/** So many quotes without tax say that the workshop pays none any more. */
const RECENT_QUOTES = 5;

/** The tax in the workshop's last quotes, in per cent. A quote for a foreign firm leaves none in the rates. */
export const recentTax = (quotes: readonly QuoteRecord[]): number =>
  newestFirst(quotes)
    .slice(0, RECENT_QUOTES)
    .find(({ cost }) => cost?.vatRate)?.cost.vatRate ?? 0;

interface QuoteSurroundings {
  readonly hasPrinter: boolean;
  /** In per cent. */
  readonly recentTax?: number;
  readonly items: readonly ExtraItem[];
  /** The parts of the model with what is known of them. */
  readonly estimated: readonly {
    readonly name: string;
    readonly estimate: PartEstimate | undefined;
    /** What its further filaments take in all, in per cent. */
    readonly extraShares?: number;
  }[];
  /** Why the model may need supports. */
  readonly doubts?: readonly string[];
}

/** True before there is a price, too. */
export const WITHOUT_PRINTER =
  "ℹ Nemáš uloženou tiskárnu – elektřina a opotřebení jsou odhadnuté obecně. Tiskárnu přidáš v Nastavení → Tiskárny.";

export function priceWarnings(
  { lines, extraLines, qty, rates }: QuoteBreakdown<QuoteLine>,
  { hasPrinter, recentTax = 0, items, estimated, doubts = [] }: QuoteSurroundings,
): string[] {
  return [
    ...(recentTax > 0 && !rates.vatRate
      ? [`⚠ Cena je bez DPH, minule bylo ${czechNumber(recentTax)} %. Sazbu změníš v Sazbách.`]
      : []),
    ...stockShortages(lines, qty).map(
      ({ label, left, need }) => `⚠ Na cívce ${label} zbývá ${left} g, zakázka potřebuje ~${need} g.`,
    ),
    ...(hasPrinter ? [] : [WITHOUT_PRINTER]),
    ...(lines.length ? [] : ["Vyber aspoň jeden díl."]),
    ...extraDeductions(extraLines, qty).flatMap(({ stockId, count }) => {
      const item = items.find(({ id }) => id === stockId);
      if (!item || item.stock === null || item.stock >= count) return [];
      return [`⚠ ${item.name}: skladem ${item.stock} ks, zakázka potřebuje ${count} ks.`];
    }),
    ...estimated.flatMap(({ name, extraShares = 0 }) =>
      extraShares > 100 ? [`⚠ ${name}: další filamenty dávají ${extraShares} %, počítají se poměrně do 100 %.`] : [],
    ),
    ...estimated.flatMap(({ name, estimate }) =>
      estimate?.error ? [`⚠ ${name}: odhad se nepovedl (${estimate.error}).`] : [],
    ),
    ...doubts.map((text) => `⚠ Cena nepočítá s podpěrami. ${text}`),
  ];
}
