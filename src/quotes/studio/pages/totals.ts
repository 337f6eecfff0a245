/** What a document comes to. Every amount is rounded as it stands on the paper, so that the lines there add up. */
import { type Currency, cents, currency, percentOf } from "../../../core/model/money.ts";
import type { Payment } from "../../../core/model/payment-string.ts";
import { within } from "../../pricing.ts";
import type { StudioDocument, StudioItem } from "./studio-document.ts";

export type StudioTotals = ReturnType<typeof computeDocTotals>;

/** In whole units of the currency; the percentages are those that were used. */
export function computeDocTotals(document: StudioDocument) {
  const subtotal = (document.items ?? []).reduce((total, item) => total + cents(lineTotal(item)), 0);
  const discountPct = within(document.discountPct, 0, 100);
  const discount = percentOf(subtotal, discountPct);
  const net = subtotal - discount;
  const { vat, vatRate } = taxOf(document, net);
  const grandTotal = net + vat;
  const depositPct = within(Number(document.depositPct) || 50, 1, 100);
  /** What is to be paid now: only a deposit request asks for a part. */
  const deposit = document.templateId === "deposit" ? percentOf(grandTotal, depositPct) : grandTotal;
  return {
    subtotal: subtotal / 100,
    discountPct,
    discountAmt: discount / 100,
    afterDiscount: net / 100,
    vatRate,
    vatAmt: vat / 100,
    grandTotal: grandTotal / 100,
    depositPct,
    depositAmt: deposit / 100,
  };
}

/** The tax that is inside a price agreed before may be a hundredth off the one that is added to the net price. */
function taxOf({ agreedTax, vatRate }: StudioDocument, net: number) {
  if (agreedTax?.net === net && agreedTax.vatRate === vatRate) return agreedTax;
  const rate = within(vatRate, 0, 50);
  return { vat: percentOf(net, rate), vatRate: rate };
}

export const notNegative = (value: unknown): number => within(value, 0, Number.MAX_VALUE);

/** A line of which the number or the price makes no sense costs nothing. */
export const lineTotal = ({ qty, unitPrice }: StudioItem): number => notNegative(qty) * notNegative(unitPrice);

/** What a bank's app is asked to pay: the same amount that stands on the paper. */
export const paymentOf = (document: StudioDocument, currencyCode: Currency): Payment => ({
  iban: document.iban,
  amount: computeDocTotals(document).depositAmt,
  currency: currencyCode,
  vs: document.vs,
  message: `${document.docNumber} ${document.subject}`.replace(/\s+/g, " ").trim(),
});

export const formatMoney = (amount: number, code: Currency): string => currency(cents(amount), code);
