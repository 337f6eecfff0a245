/** What a document comes to. Every amount is rounded as it stands on the paper, so that the lines there add up. */
import { type Currency, cents, currency, roundedAmount } from "../../../core/model/money.ts";
import type { Payment } from "../../../core/model/payment-string.ts";
import { within } from "../../pricing.ts";
import type { StudioDocument } from "./studio-document.ts";

export type StudioTotals = ReturnType<typeof computeDocTotals>;

/** The percentages are those that were used. */
export function computeDocTotals(document: StudioDocument) {
  const subtotal = (document.items ?? []).reduce(
    (total, { qty, unitPrice }) => total + roundedAmount(notNegative(qty) * notNegative(unitPrice)),
    0,
  );
  const discountPct = within(document.discountPct, 0, 100);
  const discountAmt = roundedAmount((subtotal * discountPct) / 100);
  const afterDiscount = subtotal - discountAmt;
  const vatRate = within(document.vatRate, 0, 50);
  const vatAmt = roundedAmount((afterDiscount * vatRate) / 100);
  const grandTotal = afterDiscount + vatAmt;
  const depositPct = within(Number(document.depositPct) || 50, 1, 100);
  /** What is to be paid now: only a deposit request asks for a part. */
  const depositAmt = document.templateId === "deposit" ? roundedAmount((grandTotal * depositPct) / 100) : grandTotal;
  return {
    subtotal,
    discountPct,
    discountAmt,
    afterDiscount,
    vatRate,
    vatAmt,
    grandTotal,
    depositPct,
    depositAmt,
  };
}

export const notNegative = (value: unknown): number => within(value, 0, Number.MAX_VALUE);

/** What a bank's app is asked to pay: the same amount that stands on the paper. */
export const paymentOf = (document: StudioDocument, currencyCode: Currency): Payment => ({
  iban: document.iban,
  amount: roundedAmount(computeDocTotals(document).depositAmt),
  currency: currencyCode,
  vs: document.vs,
  message: `${document.docNumber} ${document.subject}`.replace(/\s+/g, " ").trim(),
});

export const formatMoney = (amount: number, code: Currency): string => currency(cents(amount), code);
