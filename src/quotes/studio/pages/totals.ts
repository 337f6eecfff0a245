/** What a document comes to, in hundredths. Every amount is rounded as it stands on the paper, so that the lines there add up. */
import { type Currency, cents, percentOf } from "../../../core/model/money.ts";
import { cameFor, cameOf, leftToTake, totalOf } from "../../../core/model/orders.ts";
import type { Payment } from "../../../core/model/payment-string.ts";
import { numberWithin } from "../../pricing.ts";
import type { StudioDocument, StudioItem } from "./studio-document.ts";

export type StudioTotals = ReturnType<typeof computeDocTotals>;

/** The percentages are those that were used. */
export function computeDocTotals(document: StudioDocument) {
  const { templateId, docNumber, isExtra, paidDeposit: typed, order = {} } = document;
  const subtotal = (document.items ?? []).reduce((total, item) => total + lineTotal(item), 0);
  const discountPct = numberWithin(document.discountPct, 0, 100);
  const discountAmt = percentOf(subtotal, discountPct);
  const afterDiscount = subtotal - discountAmt;
  const { vat: vatAmt, vatRate } = taxOf(document, afterDiscount);
  const grandTotal = afterDiscount + vatAmt;
  const depositPct = numberWithin(Number(document.depositPct) || 50, 1, 100);
  const known = isExtra ? 0 : cameForPaper(document, grandTotal);
  const came = typed === undefined ? known : cents(numberWithin(typed));
  // What gives money back takes nothing off.
  const paidAmt = grandTotal < 0 ? 0 : came;
  const rest = grandTotal - paidAmt;
  const ownDeposit = cameFor(order, docNumber);
  const deposit = percentOf(grandTotal, depositPct) - ownDeposit;
  return {
    subtotal,
    discountPct,
    discountAmt,
    afterDiscount,
    vatRate,
    vatAmt,
    grandTotal,
    depositPct,
    /** What has come for this very request for a deposit. */
    ownDeposit,
    /** What has come of it. */
    paidAmt,
    /** What is to be paid now: a deposit request asks for what is missing of its part, and any other paper for the rest. */
    depositAmt: templateId === "deposit" ? Math.max(0, Math.min(deposit, rest)) : rest,
  };
}

/** How much of the order's money is for this paper. */
function cameForPaper({ docNumber, bills, order = {} }: StudioDocument, total: number): number {
  const came = cameOf(order);
  if (bills === "part") {
    // It takes off what the others have left, and asks for no more than the order still does.
    const due = Math.max(0, totalOf(order) - came);
    return Math.min(came, total, Math.max(leftToTake(order, docNumber), total - due));
  }
  if (bills === "order" || order.status !== "paid") return came;
  // Nobody has said yet whether a smaller sum is a new price. Earlier versions noted none beside what they knew of the order.
  return order.cost ? Math.min(came, total) : total;
}

/** An amount that a sum is lowered by. A discount on what is given back raises it again. */
export const takenOff = (hundredths: number, money: (hundredths: number) => string): string =>
  hundredths > 0 ? `−${money(hundredths)}` : money(Math.abs(hundredths));

/** The tax that is inside a price agreed before may be a hundredth off the one that is added to the net price. */
function taxOf({ agreedTax, vatRate }: StudioDocument, net: number) {
  if (agreedTax?.net === net && agreedTax.vatRate === vatRate) return agreedTax;
  const rate = numberWithin(vatRate, 0, 50);
  return { vat: percentOf(net, rate), vatRate: rate };
}

/** What is no number counts as nothing. */
export const numberIn = (value: unknown): number => numberWithin(value, -Number.MAX_VALUE, Number.MAX_VALUE);

/** A price below zero takes something off. There is no zero below zero on a paper. */
export const lineTotal = ({ qty, unitPrice }: StudioItem): number => cents(numberIn(qty) * numberIn(unitPrice)) || 0;

/** What a bank's app is asked to pay: the same amount that stands on the paper. */
export const paymentOf = (document: StudioDocument, currencyCode: Currency): Payment => ({
  iban: document.iban,
  amount: computeDocTotals(document).depositAmt / 100,
  currency: currencyCode,
  vs: document.vs,
  message: `${document.docNumber} ${document.subject}`.replace(/\s+/g, " ").trim(),
});
