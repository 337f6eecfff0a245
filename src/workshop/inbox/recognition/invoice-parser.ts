/** Finds the spools in the text of an invoice or of an order. */
import { PLA } from "../../../core/model/materials.ts";
import { type Currency, roundedAmount, usualCost } from "../../../core/model/money.ts";
import { spoolLabel } from "../../../core/model/stock-rules.ts";
import type { SpoolFinish } from "../../../core/model/workshop-records.ts";
import { USUAL_PRICE } from "../../spools/new-spool.ts";
import { detectBrand, detectColor, detectFinish, detectMaterial, detectWeight, usualTemp } from "./filament-terms.ts";
import { couldBeSpool } from "./goods.ts";
import { currencyIn, isCreditNote, isInOtherCurrency, isTotalLine, linesOf, writesCents } from "./invoice-lines.ts";
import { type PrintedAmount, settlement } from "./invoice-total.ts";
import { taxRatesIn } from "./row-figures.ts";
import { isReturnLine, type Notation, printedAmounts, type Sale, setSize } from "./sale.ts";
import { soldRows } from "./sold-rows.ts";

/** One kind of filament that was bought. */
export interface InvoiceItem {
  readonly label: string;
  readonly material: string;
  readonly brand: string;
  readonly color: string;
  readonly hex: string;
  readonly finish: SpoolFinish;
  /** Grams on one spool. */
  readonly net: number;
  /** Spools. */
  readonly qty: number;
  /** Of one spool, as it was paid. */
  readonly price: number;
  readonly printTemp: string;
  /** Nothing on the invoice confirms its pieces and its price. */
  readonly isDoubtful?: boolean;
}

export interface Invoice {
  readonly items: readonly InvoiceItem[];
  /** What was read doesn't come to the invoice's total. */
  readonly difference?: { readonly sum: number; readonly total: number; readonly currency: Currency };
  /** Goods that weigh as much as a spool, and whose material nobody knows. */
  readonly unknown: readonly string[];
}

export const parseInvoiceText = (text: string, currency?: Currency): readonly InvoiceItem[] =>
  readInvoice(text, currency).items;

/** Prices are given in the workshop's currency. */
export function readInvoice(text: string, currency: Currency = "CZK"): Invoice {
  const lines = linesOf(text);
  const paidIn = currencyIn(lines.join("\n"), currency);
  const notation = { currency: paidIn, hasCents: writesCents(lines.join("\n")) };
  const rows = soldRows(lines, notation);
  const spools = rows.filter(({ isSpool, sale }) => isSpool && !sale.isReturn);
  if (lines.slice(0, rows[0]?.line).some(isCreditNote)) return { items: [], unknown: [] };

  const rates = [...new Set(lines.flatMap(taxRatesIn))];
  const priced = rows.filter(({ sale }) => sale.sum > 0);
  const { paid, sum, total, isSettled } = settlement(
    priced,
    amountsOn(lines, notation).filter(({ line }) => !spools.some((row) => line >= row.line && line < row.end)),
    rates,
    COINS[paidIn],
  );
  const namesPieces = rows.some(({ sale }) => sale.qty !== undefined);
  const isForeign = isInOtherCurrency(lines.join("\n"));
  const isCertain = ({ qty, isProven, hasTax, isLone, isGuessed, isContradictory }: Sale) => {
    if (isForeign || isContradictory || (qty === undefined && namesPieces)) return false;
    if (isSettled) return true;
    return total === undefined ? !isGuessed && !isLone : isProven && (hasTax || !rates.length);
  };
  const items = spools.map(({ text: row, sale }) => {
    const set = setSize(row, sale.qty);
    const qty = (sale.qty ?? 1) * (set ?? 1);
    const price = converted(roundedAmount(paid(sale) / qty), paidIn, currency) || usualCost(USUAL_PRICE, currency);
    const isDoubtful = sale.sum === 0 || set === undefined || !isCertain(sale);
    return { ...spoolIn(row, { qty, price }), ...(isDoubtful && { isDoubtful }) };
  });
  const isShort = items.length > 0 && total !== undefined && !isSettled;
  return {
    items,
    ...(isShort && { difference: { sum: roundedAmount(sum), total, currency: paidIn } }),
    unknown: priced.map((row) => row.text).filter(couldBeSpool),
  };
}

/** Totals are rounded to what can be paid in cash. */
const COINS = { CZK: 1, EUR: 0.05 };

const amountsOn = (lines: readonly string[], notation: Notation): PrintedAmount[] =>
  lines.flatMap((line, i) =>
    printedAmounts(line, notation).map((amount) => ({
      amount,
      line: i,
      isTotal: isTotalLine(line),
      isReturn: isReturnLine(line),
    })),
  );

const converted = (amount: number, from: Currency, to: Currency): number =>
  roundedAmount(from === to ? amount : from === "EUR" ? amount / usualCost(1, "EUR") : usualCost(amount, "EUR"));

/** The spool that a line describes; what it doesn't say is as usual. */
export function spoolIn(line: string, known: Pick<InvoiceItem, "price"> & Partial<InvoiceItem>): InvoiceItem {
  const brand = detectBrand(line);
  const material = detectMaterial(line, brand) || PLA.label;
  const { color, hex } = detectColor(line);
  return {
    label: spoolLabel({ material, color, brand }),
    material,
    brand,
    color,
    hex,
    finish: detectFinish(line),
    net: detectWeight(line),
    qty: 1,
    printTemp: usualTemp(material),
    ...known,
  };
}
