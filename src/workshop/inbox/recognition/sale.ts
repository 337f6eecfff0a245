/** How many pieces a row of an invoice sells, and what they cost, in the currency of the invoice. */
import { roundedAmount, usualCost } from "../../../core/model/money.ts";
import { type PaperCurrency, SIGN, SIGNS } from "./paper-currency.ts";
import { dividedRow, multipliedRow, numberOf, percentagesIn, taxRatesIn, withLostPoints } from "./row-figures.ts";

export interface Sale {
  /** Undefined when the row doesn't say how many. */
  readonly qty: number | undefined;
  /** What all pieces cost; 0 when the row names no amount. */
  readonly sum: number;
  /** The tax stands beside the sum and is in it. */
  readonly hasTax: boolean;
  /** Of tax, in per cent; undefined when the row names none. */
  readonly rate: number | undefined;
  /** Pieces × price is the sum, so all three were read right. */
  readonly isProven: boolean;
  /** The one amount of a row that sells several pieces: it may be the price of one or of all. */
  readonly lone?: number;
  /** Its pieces follow from its amounts only. */
  readonly isGuessed: boolean;
  /** Its figures speak against each other: one was misread, or a cell of the table was torn. No total can heal that. */
  readonly isContradictory: boolean;
  /** Goods that went back: less than nothing was bought. */
  readonly isReturn: boolean;
}

/** How an invoice writes its amounts. */
export interface Notation {
  readonly currency: PaperCurrency;
  /** Always with two decimals: where they are missing, a photo has lost the point. */
  readonly hasCents: boolean;
}

/** In crowns: no spool costs less. */
const CHEAPEST = 40;
/** In either currency: pieces right before a price can pass for its thousands. */
const DEAREST = 100_000;
const VAT = 1.21;
/** What nobody can convert is taken for as good as euros. */
const inCurrency = (crowns: number, { code = "EUR" }: PaperCurrency): number => usualCost(crowns, code);

/** Each looks at the first number of its kind; one that makes no sense gives way to the next. */
const QUANTITIES = [
  /(?:množství|mnozstvi|počet(?: kusů| ks)?|pocet(?: kusu| ks)?|qty|quantity|menge|množstvo)(?:\s*:)?\s*(\d{1,3})(?:[.,]0{1,3})?(?![\d.,])/i,
  /(?:^|[\s(|])(\d{1,3})(?:[.,]0{1,3})?\s*(?:ks\b|pc\.|bal\b|c[ií]v(?:k\w*|ek)\b|rolls?\b|spools?\b)/i,
  /(?:^|\s)(\d{1,2})\s*[x×](?=\s|$)/i,
  /(?:^|\s)[x×]\s*(\d{1,2})(?=\s|$)/i,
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

const PIECES_BACK = /(?:^|\s)[-−–]\d{1,3}(?:[.,]0{1,3})?\s*ks(?!\p{L})/iu;
/** The last amount of a line is its sum; one before it may be a discount. */
const SUM_BACK = new RegExp(
  `(?:^|\\s)[-−–](?:${SIGN})?(?:\\d{1,3}(?:[\\s.]\\d{3})+|\\d+)(?:[.,]\\d\\d(?!\\d|\\s*%)|\\s*${SIGN})(?:\\D|\\d+\\s*%)*$`,
  "u",
);
/** Less than nothing: goods that went back, or a discount. */
export const isReturnLine = (line: string): boolean => PIECES_BACK.test(line) || SUM_BACK.test(line);

export function saleIn(line: string, { currency, hasCents }: Notation): Sale {
  const isReturn = isReturnLine(line);
  const rate = taxRatesIn(line).at(-1);
  const cheapest = inCurrency(CHEAPEST, currency);
  const pointed = hasCents ? withLostPoints(line) : line;
  const written = writtenQty(line);
  const row = multipliedRow(pointed, cheapest, written?.qty) ?? multipliedRow(line, cheapest, written?.qty);
  const divided = row ? undefined : dividedRow(pointed, cheapest);
  const found = row ?? divided;
  if (found) {
    const { qty, paid, hasTax } = found;
    const isGuessed = divided !== undefined;
    const isContradictory = isGuessed && (divided.isPartial || speaksAgainst(qty, line));
    return { qty, sum: paid, hasTax, rate, isProven: !isGuessed, isGuessed, isContradictory, isReturn };
  }
  const qty = written?.qty;
  const repaired = hasCents ? line.replace(BLURRED, withLostPoints) : line;
  const figures = amountsIn(repaired, currency).length ? repaired : line;
  // The pieces are no thousands of the price behind them.
  const others = written ? figures.replace(written.text, " | ") : figures;
  const each = (MULTIPLIED.exec(figures) ?? EACH.exec(others))?.[0];
  const amounts = amountsIn(each ?? others, currency);
  const rates = percentagesIn(others);
  const isLone = !each && amounts.length === 1 && (qty ?? 1) > 1;
  const isContradictory = amounts.length > 1 && !areRelated(amounts, qty ?? 1, rates);
  const price = each ? (amounts[0] ?? 0) : priceOfOne(amounts, qty ?? 1, rates, inCurrency(1, currency));
  const [only = 0] = amounts;
  const sum = isLone && price < only ? only : price * (qty ?? 1);
  const sale = { qty, sum, hasTax: false, rate, isProven: false, isGuessed: false, isContradictory, isReturn };
  return isLone ? { ...sale, lone: only } : sale;
}

const ANY_PIECES = /(?<![\d.,])(\d{1,3})(?:[.,]0{1,3})?\s*ks(?![\p{L}\d])/giu;

/** "10 ks 42,00 4 200,00" are no hundred pieces. */
function speaksAgainst(qty: number, line: string): boolean {
  const written = [...line.matchAll(ANY_PIECES)].map(([, pieces]) => Number(pieces));
  return written.length > 0 && !written.includes(qty);
}

/** An amount without its point. */
const BLURRED = new RegExp(`(?<![\\d.,])\\d{3,6}(?=\\s*${SIGN})`, "gu");

/** An amount begins where a number begins: "449,50 899,00 Kč" holds no 50 899. */
const AMOUNT = "(?<!\\d[.,]?)((?:\\d{1,3}(?:[\\s.,]\\d{3}){1,2}|\\d{1,6})(?:[.,]\\d{1,2})?)";
/** Some signs stand on either side. */
const ON_EITHER_SIDE = /[€$£]|CHF/;
const BESIDE_SIGN = new Map(
  SIGNS.map((sign) => {
    const written = sign.replace("$", "\\$");
    const behind = ON_EITHER_SIDE.test(sign) ? [new RegExp(`${written}\\s*${AMOUNT}`, "g")] : [];
    return [sign, [new RegExp(`${AMOUNT}\\s*${written}`, "g"), ...behind]];
  }),
);
const besideSign = ({ sign }: PaperCurrency): readonly RegExp[] => BESIDE_SIGN.get(sign) ?? [];

/** "à 399 Kč" and "399 Kč/ks" are the price of one; photos lose the accent behind the pieces. */
const SIGNED = `${AMOUNT}\\s*${SIGN}`;
const EACH = new RegExp(
  `(?<=(?:^|\\s)(?:à|á|@|po|\\|\\s+a|(?:cena za kus|cena/ks|jednotková cena|unit price)\\s*:?)\\s*)${SIGNED}|${SIGNED}(?=\\s*/\\s*(?:ks|pcs|stk|szt))`,
  "iu",
);
/** So are "399 Kč × 2" and "2 × 399 Kč". */
const MULTIPLIED = new RegExp(`${SIGNED}(?=\\s?[x×]\\s?\\d)|(?<=\\d\\s?[x×]\\s?)${SIGNED}`, "iu");
/** In the columns of a table amounts have no sign, but two decimals. */
const IN_COLUMNS = /(?<!\S)((?:\d{1,3}(?:[\s.,]\d{3}){1,2}|\d{1,5})[.,]\d{2})(?!\S)/g;
/** Numbers that are no amounts: sizes, weights, rates, pieces, and the numbers of orders and goods. */
const MEASURES = /(?<!\w)\d+(?:[.,]\d+)?\s*(?:(?:mm|kg|g|ks)(?![\p{L}\d])|%)|\b\d{6,}\b/giu;

function amountsIn(line: string, currency: PaperCurrency): number[] {
  const figures = line.replace(MEASURES, " ");
  const found = (term: RegExp) => [...figures.matchAll(term)].map(([, amount = ""]) => numberOf(amount));
  const isPrice = (value: number) => value >= inCurrency(CHEAPEST, currency) && value < DEAREST;
  const signed = besideSign(currency).flatMap(found).filter(isPrice);
  return signed.length ? signed : found(IN_COLUMNS).filter(isPrice);
}

/** Net price, tax and the two together, or the price of one and what pieces, tax and discount make of it. */
function areRelated(values: readonly number[], qty: number, rates: readonly number[]): boolean {
  const factors = [1, VAT, ...rates.flatMap((rate) => [1 + rate / 100, 1 - rate / 100])];
  return values.some((value, i) => {
    const others = values.filter((_, j) => j !== i);
    // The price without its discount, on each piece or on all.
    const isDiscounted = others.some((one, j) =>
      others.some((all, k) => k !== j && [one, one * qty].some((part) => isNear(value * qty, part + all, 1))),
    );
    const isTaxed = others.some((other) => factors.some((by) => by !== 1 && isNear(value, other * by, 1)));
    const isNetAndTax = others.some((net, j) => others.slice(j + 1).some((tax) => isNear(value, net + tax, 1)));
    return (
      isDiscounted ||
      isNetAndTax ||
      isTaxed ||
      others.some((other) => factors.some((by) => isNear(value, qty * other * by, 1)))
    );
  });
}

/**
 * Of the amounts in a line, which may be prices of one spool and of all, with and without tax or discount: what is paid for
 * one. `rates` are the percentages in the line, tax and discount alike.
 */
function priceOfOne(values: readonly number[], qty: number, rates: readonly number[], crown: number): number {
  const [first = 0] = values;
  const last = values.at(-1) ?? 0;
  const share = roundedAmount(last / qty);
  if (values.length > 1) {
    const listed = first * qty;
    if (isNear(last, listed * VAT, Math.max(3 * crown, listed * 0.03))) return share;
    const discounted = rates.map((rate) => listed * (1 - rate / 100));
    if (discounted.some((paid) => isNear(last, paid, crown) || isNear(last, paid * VAT, crown))) return share;
    const near = (value: number) => Math.max(2 * crown, value * 0.03);
    const single = values.find((value) => values.some((sum) => isNear(sum, value * qty, near(value))));
    if (qty > 1 && single) return roundedAmount(single);
    if (qty > 1 && share >= 100 * crown) return share;
    if (Math.min(...values) >= 100 * crown) return roundedAmount(first);
  }
  return qty > 1 && share >= 120 * crown ? share : roundedAmount(last);
}

const isNear = (value: number, wanted: number, tolerance: number): boolean => Math.abs(value - wanted) <= tolerance;

/** An amount without decimals, as totals are often written below rows that have them. */
const WHOLE = new RegExp(`(?<![\\d.,]\\s?)\\d{1,3}(?:[\\s.]\\d{3})+(?=\\s*${SIGN})`, "gu");

/** All amounts that stand in a line, also small ones. Elsewhere than in a total a bare number may be that of the invoice. */
export function printedAmounts(line: string, { currency, hasCents }: Notation, isTotal: boolean): number[] {
  const whole = hasCents ? (line.match(WHOLE) ?? []) : [];
  const rest = hasCents ? line.replace(WHOLE, " ") : line;
  const others = hasCents ? (isTotal ? withLostPoints(rest) : rest.replace(BLURRED, withLostPoints)) : rest;
  const terms = [IN_COLUMNS, ...besideSign(currency)];
  const found = terms.flatMap((term) => [...others.replace(MEASURES, " ").matchAll(term)]);
  return [...whole, ...found.map(([, amount = ""]) => amount)].map(numberOf);
}

const SET = /(?<![\p{L}\d])(?:sad[ay]|set|multipack|\w*pack|bal[ií][kč]ek|bundle|súprava|komplet)(?![\p{L}\d])/iu;
const TIMES = /(?<![\p{L}\d.,])(\d{1,2})\s*[x×](?!\s*\d+(?:[.,]\d+)?\s*mm)/giu;
/** "4 Rollen × 1 kg" and "1 kg × 4". */
const TIMES_WEIGHT =
  /(?<![\p{L}\d.,])(\d{1,2})\s*(?:\p{L}+\s*)?[x×*]\s*\d+(?:[.,]\d+)?\s*k?g(?![\p{L}\d])|\d\s?k?g\s*[x×*]\s*(\d{1,2})(?![\d.,])/giu;
const PIECES = /(?<![\p{L}\d.,])(\d{1,2})\s*(?:ks|barev|colou?rs|farben)(?![\p{L}\d])/giu;

/** How many spools one piece of these goods has; undefined for a set that doesn't say. `qty`: the pieces that were bought. */
export function setSize(row: string, qty: number | undefined): number | undefined {
  const isSet = SET.test(row);
  const counts = [TIMES_WEIGHT, TIMES, ...(isSet ? [PIECES] : [])]
    .flatMap((term) => [...row.matchAll(term)])
    .map(([, count, behind]) => Number(count ?? behind));
  return counts.find((count) => count > 1 && count !== qty) ?? (isSet && !(qty && qty > 1) ? undefined : 1);
}
