/** How many spools a line of an invoice sells, and what one of them costs in crowns. */
import { roundedAmount } from "../../../core/model/money.ts";

const CROWNS_PER_EURO = 25;
const VAT = 1.21;

/** Each looks at the first number of its kind; one that makes no sense gives way to the next. */
const QUANTITIES = [
  /(?:^|[\s(|])(\d{1,3})(?:[.,]0{1,2})?\s*(?:ks\b|pcs\b|pc\.|bal\b|c[ií]v(?:k\w*|ek)\b|rolls?\b|spools?\b)/i,
  /(?:^|\s)(\d{1,2})\s*[x×](?=\s|$)/i,
  /(?:^|\s)[x×]\s*(\d{1,2})\b/i,
];

export function detectQty(line: string): number {
  const numbers = QUANTITIES.map((term) => Number(term.exec(line)?.[1]));
  return numbers.find((number) => number >= 1 && number <= 200) ?? 1;
}

/** An amount begins where a number begins: "449,50 899,00 Kč" holds no 50 899. */
const START = "(?<!\\d[.,]?)";
const DECIMALS = "(?:[.,]\\d{1,2})?";
const CROWNS = new RegExp(`${START}((?:\\d{1,3}(?:[\\s.]\\d{3}){1,2}|\\d{2,6})${DECIMALS})\\s*(?:kč|kc|czk|,-)`, "gi");
const EURO_AMOUNT = `${START}((?:\\d{1,3}(?:\\.\\d{3}){1,2}|\\d{1,4})${DECIMALS})`;
const BEFORE_EURO = new RegExp(`${EURO_AMOUNT}\\s*(?:€|eur\\b)`, "gi");
/** A rate of tax may follow the sign, too. */
const AFTER_EURO = new RegExp(`(?:€|eur)\\s*${EURO_AMOUNT}(?![\\d.,]*\\s*%)`, "gi");
/** In the columns of a table amounts have no sign, but two decimals. */
const IN_COLUMNS = /(?<!\S)((?:\d{1,3}(?:[\s.]\d{3}){1,2}|\d{3,5})[.,]\d{2})(?!\S)/g;
/** Numbers that are no amounts: sizes, weights, rates, pieces, and the numbers of orders and goods. */
const MEASURES = /(?<!\w)\d+(?:[.,]\d+)?\s*(?:(?:mm|kg|g|ks|pcs)\b|%)|\b\d{6,}\b/gi;

const RATE = /\b(\d{1,2}(?:\.\d+)?)\s*%/g;

/** The price of one spool in crowns; 0 when the line names none. */
export function detectPrice(line: string, qty: number): number {
  const rates = [...line.matchAll(RATE)].map(([, rate]) => Number(rate));
  const crowns = amounts(line, CROWNS).filter((value) => value >= 50 && value < 100_000);
  if (crowns.length) return pickUnitPrice(crowns, qty, rates);
  const euros = [...amounts(line, BEFORE_EURO), ...amounts(line, AFTER_EURO)]
    .map((value) => value * CROWNS_PER_EURO)
    .filter((value) => value >= 80 && value < 100_000);
  if (euros.length) return pickUnitPrice(euros, qty, rates);
  const plain = amounts(line.replace(MEASURES, " "), IN_COLUMNS).filter((value) => value >= 100 && value < 50_000);
  return plain.length ? pickUnitPrice(plain, qty, rates) : 0;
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
