import type { Currency } from "./money.ts";

/** The workshop's card. Money is in whole units of the currency here. */
export interface WorkshopProfile {
  readonly shopName: string;
  readonly contact: string;
  /** The supplier's address and its numbers, as invoices need them; absent on cards that have never had them. */
  readonly shopAddress?: string;
  readonly shopId?: string;
  /** A picture as a data address. */
  readonly logo: string;
  readonly currency: Currency;
  /** That of the quotes that name none, once the workshop has changed to another one. */
  readonly firstCurrency?: Currency;
  readonly kwh: number;
  readonly labor: number;
  readonly markup: number;
  readonly discount: number;
  /** At or below so many pieces a line of the stock is sold out, or at its minimum. */
  readonly emptyQty: number;
  readonly minQty: number;
  readonly note: string;
  /** Rates that only quotes know: per hour, per order, in per cent, in days, and by material per kilogram. */
  readonly laborHour?: number;
  readonly shipping?: number;
  readonly minPrice?: number;
  readonly vatRate?: number;
  readonly validDays?: number;
  readonly genericPrices?: Readonly<Record<string, number>>;
}

type FieldsOf<Kind> = {
  [Field in keyof Required<WorkshopProfile>]: Required<WorkshopProfile>[Field] extends Kind ? Field : never;
}[keyof WorkshopProfile];

/** What its numbers are. Money has to be known, or crowns would turn into as many euros where devices meet. */
const NUMBERS: Readonly<Record<FieldsOf<number | Readonly<Record<string, number>>>, "money" | "other">> = {
  kwh: "money",
  labor: "money",
  laborHour: "money",
  shipping: "money",
  minPrice: "money",
  genericPrices: "money",
  markup: "other",
  discount: "other",
  vatRate: "other",
  validDays: "other",
  emptyQty: "other",
  minQty: "other",
};

export const PRICES_ON_CARD = Object.entries(NUMBERS).flatMap(([field, kind]) => (kind === "money" ? [field] : []));
