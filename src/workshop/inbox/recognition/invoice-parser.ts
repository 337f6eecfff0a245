/** Finds the spools in the text of an invoice or of an order. */
import { PLA } from "../../../core/model/materials.ts";
import { type Currency, roundedAmount, usualCost } from "../../../core/model/money.ts";
import { spoolLabel } from "../../../core/model/stock-rules.ts";
import type { SpoolFinish } from "../../../core/model/workshop-records.ts";
import { type SpoolEntry, USUAL_PRICE } from "../../spools/new-spool.ts";
import {
  detectBrand,
  detectColor,
  detectFinish,
  detectMaterial,
  detectWeight,
  hasWeight,
  usualTemp,
} from "./filament-terms.ts";
import { couldBeSpool } from "./goods.ts";
import { isCreditNote, isTotalLine, linesOf, marksIn, writesCents } from "./invoice-lines.ts";
import { type PrintedAmount, settlement } from "./invoice-total.ts";
import { converted, currenciesIn, PAPER_CURRENCIES, type PaperCurrency, withoutOthers } from "./paper-currency.ts";
import { mayNamePieces, taxRatesIn } from "./row-figures.ts";
import { isReturnLine, type Notation, printedAmounts, type Sale, setSize } from "./sale.ts";
import { soldRows } from "./sold-rows.ts";
import { hasUsualPrice } from "./usual-price.ts";

/** One kind of filament that was bought. */
export interface InvoiceItem extends Omit<SpoolEntry, "quality" | "pct"> {
  readonly finish: SpoolFinish;
  /** Nothing on the invoice confirms its pieces and its price. */
  readonly isDoubtful?: boolean;
}

export interface Invoice {
  readonly items: readonly InvoiceItem[];
  /** Its number and its dates, which the next one over the same goods doesn't have. */
  readonly marks?: string;
  /** What was read doesn't come to the invoice's total. */
  readonly difference?: { readonly sum: number; readonly total: number; readonly currency: Currency };
  /** What its amounts were read in; undefined when it has none. */
  readonly paidIn?: PaperCurrency & { readonly isSure: boolean };
  /** What weighs as much as a spool, but may be something else. */
  readonly leftOut: readonly string[];
  /** Spools that went back to the shop. */
  readonly returned: readonly string[];
}

/** Prices are given in the workshop's currency. */
export const readInvoice = (text: string, currency: Currency = "CZK"): Invoice => ({
  ...readGoods(linesOf(text), currency),
  // Lines with its number or its date may look like the number of some goods, which the goods' lines leave out.
  marks: marksIn(text),
});

function readGoods(lines: readonly string[], currency: Currency): Invoice {
  const usual = PAPER_CURRENCIES[currency];
  const named = currenciesIn(lines, (line) => hasWeight(line) || detectMaterial(line, "") !== "", usual);
  const [first = usual, ...others] = named.length ? named : [usual, ...Object.values(PAPER_CURRENCIES)];
  const invoice = invoiceIn(lines, { ...first, isSure: named.length > 0 }, currency);
  // Where several currencies are possible, the usual price of filament tells which one it was, but doesn't prove it.
  const isLikely = ({ items, paidIn }: Invoice) => paidIn && items.every((item) => hasUsualPrice(item, currency));
  if (isLikely(invoice)) return invoice;
  const known = others.filter(({ code }) => code);
  return known.map((paper) => invoiceIn(lines, { ...paper, isSure: false }, currency)).find(isLikely) ?? invoice;
}

function invoiceIn(text: readonly string[], paidIn: NonNullable<Invoice["paidIn"]>, currency: Currency): Invoice {
  const lines = text.map((line) => withoutOthers(line, paidIn));
  const notation = { currency: paidIn, hasCents: writesCents(lines.join("\n")) };
  const rows = soldRows(lines, notation);
  const returned = rows.filter(({ isSpool, sale }) => isSpool && sale.isReturn).map((row) => row.text);
  const spools = rows.filter(({ isSpool, sale }) => isSpool && !sale.isReturn);
  if (lines.slice(0, rows[0]?.line).some(isCreditNote)) {
    return { items: [], leftOut: [], returned: [...returned, ...spools.map((row) => row.text)] };
  }

  const rates = [...new Set(lines.flatMap(taxRatesIn))];
  const priced = rows.filter(({ sale }) => sale.sum > 0);
  const { paid, sum, total, isSettled } = settlement(
    priced,
    amountsOn(lines, notation).filter(({ line }) => !spools.some((row) => line >= row.line && line < row.end)),
    rates,
    COINS[paidIn.code ?? "EUR"],
  );
  const namesPieces = rows.some(({ sale }) => sale.qty !== undefined);
  const isCertain = (row: string, { qty, isProven, hasTax, lone, isGuessed, isContradictory }: Sale) => {
    if (isContradictory || (qty === undefined && (namesPieces || mayNamePieces(row)))) return false;
    if (isSettled) return true;
    return total === undefined ? !isGuessed && lone === undefined : isProven && (hasTax || !rates.length);
  };
  const isPriceKnown = paidIn.isSure && paidIn.code !== undefined;
  const items = spools.map(({ text: row, sale }) => {
    const set = setSize(row, sale.qty);
    const qty = (sale.qty ?? 1) * (set ?? 1);
    const price = converted(paid(sale) / qty, paidIn, currency) || usualCost(USUAL_PRICE, currency);
    const spool = spoolIn(row, { qty, price });
    const isRead = isPriceKnown && sale.sum > 0 && set !== undefined && isCertain(row, sale);
    // A total that only repeats the price proves nothing.
    const isConfirmed = sale.isProven || (isSettled && priced.length > 1);
    return isRead && hasUsualPrice(spool, currency, isConfirmed) ? spool : { ...spool, isDoubtful: true };
  });
  const isShort = items.length > 0 && total !== undefined && !isSettled;
  return {
    items,
    ...(priced.length > 0 && { paidIn }),
    ...(isShort && paidIn.code && { difference: { sum: roundedAmount(sum), total, currency: paidIn.code } }),
    leftOut: priced.map((row) => row.text).filter(couldBeSpool),
    returned,
  };
}

/** Totals are rounded to what can be paid in cash. */
const COINS = { CZK: 1, EUR: 0.05 };

const amountsOn = (lines: readonly string[], notation: Notation): PrintedAmount[] =>
  lines.flatMap((text, line) => {
    const isTotal = isTotalLine(text);
    const isReturn = isReturnLine(text);
    return printedAmounts(text, notation, isTotal).map((amount) => ({ amount, line, isTotal, isReturn }));
  });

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
