/**
 * Money is kept in whole hundredths of the user's currency; amounts are never converted. Whoever rounds money, takes a share of
 * it or prices a print does it here, so that two rooms never differ by a hundredth.
 */

export type Currency = "CZK" | "EUR";

/**
 * Halves go up. Fourteen digits hide the traces of binary fractions: 8.575 crowns are 858 hundredths, though a computer says
 * 857.4999….
 */
export const wholeCents = (hundredths: number): number => Math.round(Number(hundredths.toPrecision(14)));

/** An amount in whole units of the currency, as people type it, in hundredths. */
export const cents = (amount: number): number => wholeCents(amount * 100);

/** An amount that stays in whole units, with the two decimals that stand on paper. */
export const roundedAmount = (amount: number): number => cents(amount) / 100;

export const percentOf = (hundredths: number, percent: number): number => wholeCents((hundredths * percent) / 100);

/** What a part costs of something that has one price: some grams of a spool, one piece of an order. Nothing has no parts. */
export const partOf = (hundredths: number, part: number, whole: number): number =>
  whole > 0 ? wholeCents((hundredths * part) / whole) : 0;

/** Roughly. What people have typed is never converted. */
const CROWNS_PER_EURO = 25;

/** What something usually costs, which the app knows in crowns, in whole units of the currency in use. */
export const usualCost = (crowns: number, code: Currency): number =>
  code === "EUR" ? roundedAmount(crowns / CROWNS_PER_EURO) : crowns;

/** What is left of a final price without the tax that is in it. */
export const withoutTax = (total: number, percent: number): number => partOf(total, 100, 100 + percent);

/** What a print job takes, all of its pieces together. */
interface PrintEffort {
  /** In hundredths: filament, and the bought pieces that go into it. */
  readonly material: number;
  readonly extras?: number;
  readonly hours: number;
  readonly watts: number;
  /** In whole units of the currency: a kilowatt-hour, an hour of the printer's wear, the work, the shipping. */
  readonly kwh: number;
  readonly wearPerHour: number;
  readonly labor: number;
  readonly shipping?: number;
  /** The least that a job costs before the tax. */
  readonly minPrice?: number;
  /** In per cent. The discount lowers the markup and the shipping, too. */
  readonly markup: number;
  readonly discount: number;
  readonly vatRate?: number;
}

/** The price of a print in hundredths, with everything that it is made of. */
export function printPrice(effort: PrintEffort) {
  const { material, extras = 0, hours, vatRate = 0 } = effort;
  const energy = cents(((hours * effort.watts) / 1000) * effort.kwh);
  const wear = cents(hours * effort.wearPerHour);
  const labor = cents(effort.labor);
  const costs = material + energy + wear + labor + extras;
  const markup = percentOf(costs, effort.markup);
  const shipping = cents(effort.shipping ?? 0);
  const full = costs + markup + shipping;
  const discount = percentOf(full, effort.discount);
  const least = cents(effort.minPrice ?? 0);
  /** The least price took the place of the computed one. */
  const minApplied = full - discount < least;
  /** Before the tax. */
  const net = minApplied ? least : full - discount;
  const vat = percentOf(net, vatRate);
  return { material, energy, wear, labor, extras, markup, shipping, discount, minApplied, net, vat, total: net + vat };
}

const formats = new Map<string, Intl.NumberFormat>();

/** An amount as the user reads it: "1 746,11 Kč". More than two decimals show where there are any. */
export function currency(hundredths: number, code: Currency, decimals = 2): string {
  const key = code + decimals;
  let format = formats.get(key);
  if (!format) {
    format = new Intl.NumberFormat("cs-CZ", { style: "currency", currency: code, maximumFractionDigits: decimals });
    formats.set(key, format);
  }
  return format.format(hundredths / 100);
}
