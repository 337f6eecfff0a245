/** How many spools a line of an invoice sells, and what one of them costs in crowns. */
import { CROWNS_PER_EURO, roundedAmount } from "../../../core/model/money.ts";
import { multipliedRow } from "./multiplied.ts";

/** No spool costs less, in crowns. */
const CHEAPEST = 40;
const TAX_RATES = new Set([21, 12, 15, 20, 19, 23]);
const EURO = /€|\beur\b/i;
const CROWN = /kč|\bkc\b|czk/i;
const VAT = 1.21;

/** Each looks at the first number of its kind; one that makes no sense gives way to the next. */
const QUANTITIES = [
  /(?:množství|mnozstvi|počet(?: kusů| ks)?|pocet(?: kusu| ks)?|qty|quantity)\s*:\s*(\d{1,3})(?:[.,]0{1,3})?(?![\d.,])/i,
  /(?:^|[\s(|])(\d{1,3})(?:[.,]0{1,3})?\s*(?:ks\b|pcs\b|pc\.|bal\b|c[ií]v(?:k\w*|ek)\b|rolls?\b|spools?\b)/i,
  /(?:^|\s)(\d{1,2})\s*[x×](?=\s|$)/i,
  /(?:^|\s)[x×]\s*(\d{1,2})\b/i,
];

/** The pieces that a line names, and where it does. */
function writtenQty(line: string): { readonly qty: number; readonly text: string } | undefined {
  for (const term of QUANTITIES) {
    const [text = "", number] = term.exec(line) ?? [];
    const qty = Number(number);
    if (qty >= 1 && qty <= 200) return { qty, text };
  }
  return undefined;
}

export interface Sale {
  /** Undefined when the line doesn't say how many. */
  readonly qty: number | undefined;
  /** Of one spool in crowns; 0 when the line names none. */
  readonly price: number;
  /** Its amounts don't fit together: a cell of the table may have been torn. */
  readonly isDoubtful: boolean;
}

/** `addTax`: the amounts of this invoice are without the tax that stands beside them. */
export function saleIn(line: string, addTax = false): Sale {
  const [, rate] = /\b(\d{1,2})\s*%/.exec(line) ?? [];
  const tax = addTax && TAX_RATES.has(Number(rate)) ? 1 + Number(rate) / 100 : 1;
  const isEuro = EURO.test(line) && !CROWN.test(line);
  const row = multipliedRow(line, isEuro ? CHEAPEST / CROWNS_PER_EURO : CHEAPEST);
  if (row) {
    const paid = row.hasTax ? row.paid : row.paid * tax;
    const price = roundedAmount((paid * (isEuro ? CROWNS_PER_EURO : 1)) / row.qty);
    return { qty: row.qty, price, isDoubtful: false };
  }
  const written = writtenQty(line);
  const qty = written?.qty;
  // The pieces are no thousands of the price behind them.
  const others = written ? line.replace(written.text, " | ") : line;
  const each = EACH.exec(others)?.[0];
  const { price, isDoubtful } = pricesIn(each ?? others, each ? 1 : (qty ?? 1));
  return { qty, price: roundedAmount(price * tax), isDoubtful };
}

/** An amount begins where a number begins: "449,50 899,00 Kč" holds no 50 899. */
const START = "(?<!\\d[.,]?)";
const DECIMALS = "(?:[.,]\\d{1,2})?";
const CROWNS = new RegExp(`${START}((?:\\d{1,3}(?:[\\s.]\\d{3}){1,2}|\\d{2,6})${DECIMALS})\\s*(?:kč|kc|czk|,-)`, "gi");
const AMOUNT_WITH_SIGN = `${START}(?:\\d{1,3}(?:[\\s.]\\d{3}){1,2}|\\d{1,6})${DECIMALS}\\s*(?:kč|kc|czk|,-|€|eur)`;
const EURO_AMOUNT = `${START}((?:\\d{1,3}(?:\\.\\d{3}){1,2}|\\d{1,4})${DECIMALS})`;
const BEFORE_EURO = new RegExp(`${EURO_AMOUNT}\\s*(?:€|eur\\b)`, "gi");
/** A rate of tax may follow the sign, too. */
const AFTER_EURO = new RegExp(`(?:€|eur)\\s*${EURO_AMOUNT}(?![\\d.,]*\\s*%)`, "gi");
/** "à 399 Kč" and "399 Kč/ks" are the price of one; photos lose the accent behind the pieces. */
const EACH = new RegExp(
  `(?<=(?:^|\\s)(?:à|á|@|po|\\|\\s+a|(?:cena za kus|cena/ks|jednotková cena|unit price)\\s*:?)\\s*)${AMOUNT_WITH_SIGN}|${AMOUNT_WITH_SIGN}(?=\\s*/\\s*(?:ks|pcs))`,
  "i",
);
/** In the columns of a table amounts have no sign, but two decimals. */
const IN_COLUMNS = /(?<!\S)((?:\d{1,3}(?:[\s.]\d{3}){1,2}|\d{3,5})[.,]\d{2})(?!\S)/g;
/** Numbers that are no amounts: sizes, weights, rates, pieces, and the numbers of orders and goods. */
const MEASURES = /(?<!\w)\d+(?:[.,]\d+)?\s*(?:(?:mm|kg|g|ks|pcs)\b|%)|\b\d{6,}\b/gi;

const RATE = /\b(\d{1,2}(?:\.\d+)?)\s*%/g;

/** The price of one spool in crowns; 0 when the line names none. */
function pricesIn(line: string, qty: number): { price: number; isDoubtful: boolean } {
  const rates = [...line.matchAll(RATE)].map(([, rate]) => Number(rate));
  const chosen = (values: readonly number[]) => ({
    price: values.length ? pickUnitPrice(values, qty, rates) : 0,
    isDoubtful: values.length > 1 && !areRelated(values, qty, rates),
  });
  const crowns = amounts(line, CROWNS).filter((value) => value >= 50 && value < 100_000);
  if (crowns.length) return chosen(crowns);
  const euros = [...amounts(line, BEFORE_EURO), ...amounts(line, AFTER_EURO)]
    .map((value) => value * CROWNS_PER_EURO)
    .filter((value) => value >= 80 && value < 100_000);
  if (euros.length) return chosen(euros);
  const plain = amounts(line.replace(MEASURES, " "), IN_COLUMNS).filter((value) => value >= 100 && value < 50_000);
  return chosen(plain);
}

/** Net price, tax and the two together, or the price of one and what pieces, tax and discount make of it. */
function areRelated(values: readonly number[], qty: number, rates: readonly number[]): boolean {
  const factors = [1, VAT, ...rates.flatMap((rate) => [1 + rate / 100, 1 - rate / 100])];
  return values.some((value, i) => {
    const others = values.filter((_, j) => j !== i);
    const isSum = others.some((first, j) => others.slice(j + 1).some((second) => isNear(value, first + second, 1)));
    return isSum || others.some((other) => factors.some((factor) => isNear(value, qty * other * factor, 1)));
  });
}

const amounts = (line: string, term: RegExp): number[] => [...line.matchAll(term)].map(([, text = ""]) => amount(text));

/** Whatever stands before three digits groups them; before one or two it is the decimal point. */
const amount = (text: string): number => Number(text.replace(/[\s.](?=\d{3})/g, "").replace(",", "."));

/**
 * Of the amounts in a line, which may be prices of one spool and of all, with and without tax or discount: what is paid for
 * one. `rates` are the percentages in the line, tax and discount alike.
 */
function pickUnitPrice(values: readonly number[], qty: number, rates: readonly number[]): number {
  const [first = 0] = values;
  const last = values.at(-1) ?? 0;
  const share = roundedAmount(last / qty);
  if (values.length > 1) {
    const listed = first * qty;
    if (isNear(last, listed * VAT, Math.max(3, listed * 0.03))) return share;
    const discounted = rates.map((rate) => listed * (1 - rate / 100));
    if (discounted.some((paid) => isNear(last, paid, 1) || isNear(last, paid * VAT, 1))) return share;
    const single = values.find((value) => values.some((sum) => isNear(sum, value * qty, Math.max(2, value * 0.03))));
    if (qty > 1 && single) return roundedAmount(single);
    if (qty > 1 && share >= 100) return share;
    if (Math.min(...values) >= 100) return roundedAmount(first);
  }
  return qty > 1 && share >= 120 ? share : roundedAmount(last);
}

const isNear = (value: number, wanted: number, tolerance: number): boolean => Math.abs(value - wanted) <= tolerance;
