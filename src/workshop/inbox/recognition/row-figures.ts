/**
 * Reads the columns of an invoice: pieces, price of one, discount, sum, tax. In "3 399,00 1 197,00" only the multiplication
 * tells whether the first blank parts two numbers or the thousands of one.
 */

import { SIGN } from "./paper-currency.ts";

export interface MultipliedRow {
  readonly qty: number;
  /** What all pieces cost in the row's last column that follows from them: with tax, when the row has both. */
  readonly paid: number;
  readonly hasTax: boolean;
}

export interface DividedRow extends MultipliedRow {
  /** An amount before these has no part in it. */
  readonly isPartial: boolean;
}

interface NumberToken {
  readonly text: string;
  /** Only a blank stands between it and the one before. */
  readonly isNext: boolean;
  /** A minus stands before it. */
  readonly isOff: boolean;
}

/** Not a part of the number of goods, such as "G02-1.75-1000". */
const NUMBER = /(?<![\p{L}\d_.,]|[\p{L}\d]-)\d+(?:[.,]\d{3})*(?:[.,]\d{1,2})?(?![\p{L}\d_.,]*\d)/gu;
/** Sizes, weights, temperatures, rates, and the numbers of orders and goods. */
const OTHER_NUMBERS = /(?<![\p{L}\d_])\d+(?:[.,]\d+)?\s*(?:(?:mm|kg|g|m|ml|°?c)(?![\p{L}\d_])|%)|\b\d{6,}\b/giu;
/** Of the countries whose shops deliver here, in per cent. */
const TAX_RATES: readonly number[] = [21, 12, 15, 20, 19, 23];
const RATE = /(?<![\d.,])(\d{1,2}(?:[.,]\d{1,2})?)\s*%/g;
const MOST_NUMBERS = 12;
const MOST_PIECES = 200;
const MOST_RATES = 4;
const MOST_READINGS = 40;

export const percentagesIn = (line: string): number[] =>
  [...line.matchAll(RATE)].slice(0, MOST_RATES).map(([, rate = ""]) => Number(rate.replace(",", ".")));
export const taxRatesIn = (line: string): number[] => percentagesIn(line).filter((rate) => TAX_RATES.includes(rate));

/** `cheapest`: a whole number below it is no price. `written`: the pieces, when the line names them. */
export function multipliedRow(line: string, cheapest: number, written?: number): MultipliedRow | undefined {
  const factors = factorsOf(percentagesIn(line));
  const rows = readings(numbersOf(line.replace(OTHER_NUMBERS, " | "))).flatMap((reading) =>
    salesIn(reading, cheapest, factors),
  );
  // The way to read the row that leaves the least to wonder at.
  const worth = ({ qty, oddity }: Solution) => Number(qty === written) * MOST_NUMBERS - oddity;
  return rows.toSorted((a, b) => worth(b) - worth(a) || b.paid - a.paid)[0];
}

/**
 * The same for a row whose pieces can't be seen: photos lose digits that stand alone. The sum holds the price of one so many
 * times.
 */
export function dividedRow(line: string, cheapest: number): DividedRow | undefined {
  const factors = factorsOf(percentagesIn(line));
  const [figures = []] = readings(numbersOf(line.replace(OTHER_NUMBERS, " | ")));
  const amounts = figures.filter(({ value, hasCents }) => hasCents && value >= cheapest).map(({ value }) => value);
  for (const [i, price] of amounts.entries()) {
    const sums = amounts.slice(i + 1);
    for (const { by, hasTax } of factors) {
      for (const sum of sums) {
        const qty = Math.round(sum / (price * by));
        if (qty < 1 || qty > MOST_PIECES || Math.abs(sum - qty * price * by) > 0.01 + qty * 0.005) continue;
        const taxed = hasTax ? undefined : withTax(sum, sums);
        return { qty, paid: taxed?.total ?? sum, hasTax: hasTax || taxed !== undefined, isPartial: i > 0 };
      }
    }
  }
  return undefined;
}

/** Photos lose the points of amounts: "41240 824,80". */
export const withLostPoints = (line: string): string =>
  line.replace(/(?<![\p{L}\d_.,])(\d{1,4})(\d{2})(?![\p{L}\d_.,])(?!\s*(?:mm|kg|g|ks|%))/gu, "$1,$2");

interface Factor {
  readonly by: number;
  readonly hasTax: boolean;
}

/** What a discount and the tax that stand in a row can make of pieces × price. */
function factorsOf(percentages: readonly number[]): Factor[] {
  const discounts = [1, ...percentages.map((percent) => 1 - percent / 100)];
  const taxes = percentages.filter((percent) => TAX_RATES.includes(percent)).map((percent) => 1 + percent / 100);
  return [
    ...discounts.map((by) => ({ by, hasTax: false })),
    ...taxes.flatMap((tax) => discounts.map((by) => ({ by: by * tax, hasTax: true }))),
  ];
}

/** "4. PLA 1 kg" is the fourth row. */
const POSITION = /^\d{1,3}\.(?=\s)/;
const MINUS = new RegExp(`(?:^|\\s)[-−–](?:${SIGN})?$`, "u");

function numbersOf(line: string): NumberToken[] {
  const row = line.replace(POSITION, "");
  let end = 0;
  return [...row.matchAll(NUMBER)].slice(-MOST_NUMBERS).map((match) => {
    const between = row.slice(end, match.index);
    end = match.index + match[0].length;
    return { text: match[0], isNext: /^\s$/.test(between), isOff: MINUS.test(between) };
  });
}

interface Figure {
  readonly value: number;
  readonly hasCents: boolean;
  readonly isOff: boolean;
}

/** All ways to read the blanks between the numbers, those with the fewest numbers first. */
function readings([first, ...others]: readonly NumberToken[]): Figure[][] {
  if (!first) return [[]];
  const [next, ...rest] = others;
  const couldJoin = next?.isNext && /^\d{1,3}( \d{3})*$/.test(first.text) && /^\d{3}([.,]\d{1,2})?$/.test(next.text);
  const apart = readings(others).map((figures) => [figureOf(first), ...figures]);
  if (!couldJoin) return apart;
  const joined = readings([{ ...first, text: `${first.text} ${next.text}` }, ...rest]);
  return [...joined, ...apart].sort((a, b) => a.length - b.length).slice(0, MOST_READINGS);
}

const figureOf = ({ text, isOff }: NumberToken): Figure => ({
  value: numberOf(text),
  hasCents: /[.,]\d{1,2}$/.test(text),
  isOff,
});

/** Whatever stands before three digits groups them; before one or two it is the decimal point. */
export const numberOf = (text: string): number => Number(text.replace(/[\s.,](?=\d{3})/g, "").replace(",", "."));

interface Solution extends MultipliedRow {
  /** The figures of the row that don't follow from the others, and a little more where the three stand in an unusual way. */
  readonly oddity: number;
}

function salesIn(figures: readonly Figure[], cheapest: number, factors: readonly Factor[]): Solution[] {
  const isPrice = ({ value, hasCents }: Figure) => value >= cheapest || (hasCents && value >= 1);
  return figures.flatMap(({ value: qty, hasCents }, i) => {
    if (hasCents && qty % 1 !== 0) return [];
    if (!Number.isInteger(qty) || qty < 1 || qty > MOST_PIECES) return [];
    const after = figures.slice(i + 1);
    // The price of one stands behind the pieces, or right before them.
    const prices = after.map((price, between) => ({ price, between, sums: after.slice(between + 1) }));
    const before = figures[i - 1];
    if (before) prices.push({ price: before, between: 0, sums: after });
    return prices.flatMap(({ price, between, sums }): Solution[] => {
      const row = isPrice(price) ? paidFor(qty, price.value, sums, factors) : undefined;
      if (!row) return [];
      // "17,00 4 68,00" are four pieces.
      const unusual = (between + Number(hasCents && !price.hasCents)) / MOST_NUMBERS;
      return [{ qty, ...row, oddity: figures.length - row.explained + unusual }];
    });
  });
}

function paidFor(qty: number, price: number, sums: readonly Figure[], factors: readonly Factor[]) {
  const values = sums.filter(({ isOff }) => !isOff).map(({ value }) => value);
  // "4 €19.99 -€24.00 €55.96": what has a minus is taken off, from all pieces or from each.
  const discounts = sums.filter(({ isOff }) => isOff).flatMap(({ value }) => [value, value * qty]);
  for (const { by, hasTax } of factors) {
    const wanted = [0, ...discounts].map((discount) => (qty * price - discount) * by);
    const sum = values.find((value) => wanted.some((one) => isNear(value, one)));
    if (sum === undefined) continue;
    const taxed = hasTax ? undefined : withTax(sum, values);
    const again = values.filter((value) => value === sum).length - 1;
    const explained = 3 + again + (taxed?.figures ?? 0);
    return { paid: taxed?.total ?? sum, hasTax: hasTax || taxed !== undefined, explained };
  }
  return undefined;
}

/** The row's sum with its tax, when that or the tax itself stands in the row, and how many figures say so. */
function withTax(sum: number, others: readonly number[]): { total: number; figures: number } | undefined {
  for (const rate of TAX_RATES) {
    const total = others.find((value) => isNear(value, sum * (1 + rate / 100)));
    const tax = others.find((value) => value !== rate && isNear(value, (sum * rate) / 100));
    if (total !== undefined) return { total, figures: tax === undefined ? 1 : 2 };
    if (tax !== undefined) return { total: sum + tax, figures: 1 };
  }
  return undefined;
}

/** Sums are rounded, often to whole crowns. */
const isNear = (value: number, wanted: number): boolean => Math.abs(value - wanted) <= Math.min(0.6, wanted / 500);

/** A whole number right before the one amount of a row. */
const BEFORE_AMOUNT = new RegExp(`(?<=^|\\s)\\d{1,3}(?=\\s+(?:·\\s)?(?:${SIGN}\\s*)?\\d[\\d\\s.,]*(?:${SIGN})?$)`, "u");
const COULD_BE_THOUSANDS = /(?<!\d\s*)\d{1,3}\s+\d{3}(?:[.,]\d{2})?\s*\D*$/;

/** The pieces of an invoice are a column that says nothing but numbers. `rows`: those with an amount. */
export const hasPieceColumn = (rows: readonly string[]): boolean =>
  rows.every((row) => BEFORE_AMOUNT.test(row)) && !rows.every((row) => COULD_BE_THOUSANDS.test(row));

/** "PLA Blau 3 64,41": in one row alone the number may belong to the name. */
export const mayNamePieces = (row: string): boolean => BEFORE_AMOUNT.test(row) && !COULD_BE_THOUSANDS.test(row);

export const withPieces = (row: string): string => row.replace(BEFORE_AMOUNT, "$& ks");
