import { expect, test } from "vitest";
import { currency } from "../../../core/model/money.ts";
import { buildDefaultDoc } from "./default-documents.ts";
import type { StudioDocument } from "./studio-document.ts";
import { computeDocTotals, paymentOf } from "./totals.ts";

const line = (qty: number, unitPrice: number) => ({ name: "Díl", qty, unit: "ks", unitPrice });
const invoice = (changed: Partial<StudioDocument>) => ({ ...buildDefaultDoc("invoice"), ...changed });
const money = (hundredths: number) => currency(hundredths, "CZK").replace(/\s/g, " ");

// Worked out by hand: discount, base of the tax, tax, total.
test.each([
  [{ items: [line(1, 100)], discountPct: 10, vatRate: 21 }, "10,00 Kč", "90,00 Kč", "18,90 Kč", "108,90 Kč"],
  // 3 × 33.33 = 99.99; 21 % of it is 20.9979.
  [{ items: [line(3, 33.33)], vatRate: 21 }, "0,00 Kč", "99,99 Kč", "21,00 Kč", "120,99 Kč"],
  // 12 % of 1234.50 is 148.14.
  [{ items: [line(2, 500), line(1, 234.5)], vatRate: 12 }, "0,00 Kč", "1 234,50 Kč", "148,14 Kč", "1 382,64 Kč"],
  // 5 % of 10.30 is 0.515; 21 % of the 9.78 that is left is 2.0538.
  [{ items: [line(1, 10.3)], discountPct: 5, vatRate: 21 }, "0,52 Kč", "9,78 Kč", "2,05 Kč", "11,83 Kč"],
  // A price below zero takes something off.
  [{ items: [line(1, 496), line(1, -248), line(1, Number.NaN)] }, "0,00 Kč", "248,00 Kč", "0,00 Kč", "248,00 Kč"],
  // What makes no sense counts as the nearest value that does.
  [{ items: [line(1, 100)], discountPct: -5 }, "0,00 Kč", "100,00 Kč", "0,00 Kč", "100,00 Kč"],
  [{ items: [line(1, 100)], vatRate: 60 }, "0,00 Kč", "100,00 Kč", "50,00 Kč", "150,00 Kč"],
  [{ items: [line(1, 100)], discountPct: 120, vatRate: 21 }, "100,00 Kč", "0,00 Kč", "0,00 Kč", "0,00 Kč"],
])("%j", (changed, discount, base, tax, total) => {
  const { discountAmt, afterDiscount, vatAmt, grandTotal } = computeDocTotals(invoice(changed));
  expect([discountAmt, afterDiscount, vatAmt, grandTotal].map(money)).toEqual([discount, base, tax, total]);
});

test.each([
  [30, 32.67],
  [0, 54.45],
  [150, 108.9],
])("a deposit of %i % of 108.90 asks for %f", (depositPct, amount) => {
  const priced = { items: [line(1, 90)], vatRate: 21, depositPct };
  expect(paymentOf({ ...buildDefaultDoc("deposit"), ...priced }, "CZK").amount).toBe(amount);
  expect(paymentOf(invoice(priced), "CZK").amount).toBe(108.9);
});

test("the bank is asked for what stands on the paper, also where binary fractions fall short of a half", () => {
  const document = invoice({ items: [line(1, 8.575)] });
  expect(money(computeDocTotals(document).grandTotal)).toBe("8,58 Kč");
  expect(paymentOf(document, "CZK").amount).toBe(8.58);
});
