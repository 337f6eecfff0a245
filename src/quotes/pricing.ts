/**
 * What a print job costs. Rates are in whole units of the currency, as they are typed; every result is in whole hundredths.
 * Grams and hours stay unrounded until the end.
 */

import type { ActivePrinter } from "../core/model/bed-fit.ts";
import { PRINTABLE_MATERIALS, printableMaterial } from "../core/model/materials.ts";
import { type Currency, cents, partOf, printPrice, usualCost, wholeCents } from "../core/model/money.ts";
import type { QuoteExtra, QuoteSpool } from "../core/model/workshop-records.ts";

export interface Rates {
  /** Of one kWh. */
  readonly kwh: number;
  /** Once for the job, and for every hour of printing. */
  readonly labor: number;
  readonly laborHour: number;
  /** In per cent of the costs. */
  readonly markup: number;
  readonly discount: number;
  readonly shipping: number;
  /** The least that a job costs before the tax. */
  readonly minPrice: number;
  /** In per cent; 0 for a workshop that pays none. */
  readonly vatRate: number;
  readonly validDays: number;
}

/** Prices of one kilogram by material, where the workshop has its own. */
type GenericPrices = Readonly<Record<string, number>> | undefined;

export interface PartToPrice {
  readonly name: string;
  /** Of one piece; the hours are as estimated, before the printer's time factor. */
  readonly grams: number;
  readonly hours: number;
  readonly spool?: QuoteSpool | null;
  /** Counts where there is no spool. */
  readonly material?: string;
}

export type ExtraToPrice = Pick<QuoteExtra, "name" | "priceCents"> & Partial<QuoteExtra>;

interface JobToPrice<Part extends PartToPrice> {
  readonly parts?: readonly Part[];
  readonly extras?: readonly ExtraToPrice[];
  readonly qty?: number;
  readonly printer?: Partial<Pick<ActivePrinter, "watts" | "wearPerHour" | "timeFactor">> | undefined;
  readonly rates?: Partial<Rates> & { readonly genericPrices?: GenericPrices };
}

export type QuoteBreakdown<Part extends PartToPrice = PartToPrice> = ReturnType<typeof computeQuote<Part>>;

const MOST_MONEY = 10_000_000;
const MOST = 1_000_000_000;

/** Each rate with its default and the most that it can be. */
const RATES: Readonly<Record<keyof Rates, readonly [standard: number, most: number]>> = {
  kwh: [6, MOST_MONEY],
  labor: [0, MOST_MONEY],
  laborHour: [0, MOST_MONEY],
  markup: [30, 1000],
  discount: [0, 100],
  shipping: [0, MOST_MONEY],
  minPrice: [0, MOST_MONEY],
  vatRate: [0, 100],
  validDays: [14, MOST_MONEY],
};

const ratesBy = (value: (name: keyof Rates) => number): Rates =>
  Object.fromEntries(Object.keys(RATES).map((name) => [name, value(name as keyof Rates)])) as unknown as Rates;

export const DEFAULT_RATES: Rates = ratesBy((name) => RATES[name][0]);

/** How a filament is called that isn't in the stock. */
export const genericLabel = (material: string): string =>
  PRINTABLE_MATERIALS.has(material) ? `${material} (obecné)` : material;

/** Records of other devices and empty fields may hold anything: what is no number gives way to `otherwise`. */
export function numberWithin(value: unknown, least = 0, most = MOST, otherwise = 0): number {
  const number = Number(value ?? Number.NaN);
  return Number.isFinite(number) ? Math.min(Math.max(number, least), most) : otherwise;
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

/** An empty field takes the default, and a value outside of the bounds the nearest one inside. */
export const cleanRates = (raw: Partial<Rates> = {}): Rates =>
  ratesBy((name) => {
    const [standard, most] = RATES[name];
    return numberWithin(raw[name], 0, most, standard);
  });

/** The usual prices of one kilogram, with those that the workshop has of its own. */
export const genericPricesIn = (code: Currency, own: GenericPrices): GenericPrices => ({
  ...Object.fromEntries(
    Array.from(PRINTABLE_MATERIALS, ([name, { pricePerKg }]) => [name, usualCost(pricePerKg, code)]),
  ),
  ...own,
});

/** What one kilogram of a filament costs that isn't in the stock; an unknown one counts as PLA. */
export function genericPrice(material: string | undefined, prices: GenericPrices): number {
  const { label, pricePerKg } = printableMaterial(material);
  const own = prices && Object.hasOwn(prices, label) ? prices[label] : undefined;
  return numberWithin(own, 0, 100_000, pricePerKg);
}

/** The filament of one piece. */
export function materialCents({ grams, spool, material }: Omit<PartToPrice, "name">, prices?: GenericPrices): number {
  const used = numberWithin(grams, 0, 1_000_000);
  const net = numberWithin(spool?.net);
  if (net > 0) return partOf(numberWithin(spool?.priceCents), used, net);
  return cents((genericPrice(material, prices) * used) / 1000);
}

export function computeQuote<Part extends PartToPrice>(job: JobToPrice<Part>) {
  const { parts = [], printer } = job;
  const rates = { ...cleanRates(job.rates), genericPrices: job.rates?.genericPrices };
  const qty = Math.round(numberWithin(job.qty, 1, 100_000, 1));
  const timeFactor = numberWithin(printer?.timeFactor, 0.3, 3, 1);
  const lines = parts.map((part) => ({
    ...part,
    grams: numberWithin(part.grams, 0, 1_000_000),
    hours: numberWithin(part.hours, 0, 10_000) * timeFactor,
    /** Of one piece. */
    materialCents: materialCents(part, rates.genericPrices),
  }));
  const extraLines = (job.extras ?? [])
    .filter(({ name }) => name)
    .map((extra) => ({
      ...extra,
      priceCents: wholeCents(numberWithin(extra.priceCents)),
      perPiece: numberWithin(extra.perPiece, 0, 10_000, 1),
    }));
  const gramsPiece = sum(lines.map(({ grams }) => grams));
  const hoursPiece = sum(lines.map(({ hours }) => hours));
  const hours = hoursPiece * qty;

  const price = printPrice({
    ...rates,
    material: sum(lines.map((line) => line.materialCents)) * qty,
    extras: wholeCents(sum(extraLines.map(({ priceCents, perPiece }) => priceCents * perPiece)) * qty),
    hours,
    watts: numberWithin(printer?.watts),
    wearPerHour: numberWithin(printer?.wearPerHour),
    labor: rates.labor + rates.laborHour * hours,
  });
  return {
    qty,
    /** For one piece, with the time that the printer really takes. */
    lines,
    extraLines,
    gramsPiece,
    hoursPiece,
    grams: gramsPiece * qty,
    hours,
    ...price,
    unitPrice: partOf(price.total, 1, qty),
    rates,
  };
}
