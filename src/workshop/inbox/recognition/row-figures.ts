/**
 * Reads the columns of an invoice: pieces, price of one, discount, sum, tax. In "3 399,00 1 197,00" only the multiplication
 * tells whether the first blank parts two numbers or the thousands of one.
 */

export interface MultipliedRow {
  readonly qty: number;
  /** What all pieces cost in the row's last column that follows from them: with tax, when the row has both. */
  readonly paid: number;
  readonly hasTax: boolean;
}

interface NumberToken {
  readonly text: string;
  /** Only a blank stands between it and the one before. */
  readonly isNext: boolean;
}

const NUMBER = /(?<![\p{L}\d_.,])\d+(?:[.,]\d{3})*(?:[.,]\d{1,2})?(?![\p{L}\d_.,]*\d)/gu;
/** Sizes, weights, temperatures, rates, and the numbers of orders and goods. */
const OTHER_NUMBERS = /(?<![\p{L}\d_])\d+(?:[.,]\d+)?\s*(?:(?:mm|kg|g|m|ml|°?c)(?![\p{L}\d_])|%)|\b\d{6,}\b/giu;
/** Of the countries whose shops deliver here, in per cent. */
const TAX_RATES: readonly number[] = [21, 12, 15, 20, 19, 23];
const RATE = /(?<![\d.,])(\d{1,2}(?:[.,]\d{1,2})?)\s*%/g;
const MOST_NUMBERS = 12;
const MOST_PIECES = 200;

export const percentagesIn = (line: string): number[] =>
  [...line.matchAll(RATE)].map(([, rate = ""]) => Number(rate.replace(",", ".")));
export const taxRatesIn = (line: string): number[] => percentagesIn(line).filter((rate) => TAX_RATES.includes(rate));

/** `cheapest`: a whole number below it is no price. */
export function multipliedRow(line: string, cheapest: number): MultipliedRow | undefined {
  const factors = factorsOf(percentagesIn(line));
  const rows = readings(numbersOf(line.replace(OTHER_NUMBERS, " | "))).map((reading) =>
    salesIn(reading, cheapest, factors),
  );
  const isBetter = (row: Solution, best: Solution) =>
    row.explained > best.explained || (row.explained === best.explained && row.paid > best.paid);
  return rows.find(({ length }) => length > 0)?.reduce((best, row) => (isBetter(row, best) ? row : best));
}

/**
 * The same for a row whose pieces can't be seen: photos lose digits that stand alone. The sum holds the price of one so many
 * times.
 */
export function dividedRow(line: string, cheapest: number): MultipliedRow | undefined {
  const factors = factorsOf(percentagesIn(line));
  const [figures = []] = readings(numbersOf(line.replace(OTHER_NUMBERS, " | ")));
  const amounts = figures.filter(({ value, hasCents }) => hasCents && value >= cheapest).map(({ value }) => value);
  for (const [i, price] of amounts.entries()) {
    const sums = amounts.slice(i + 1);
    for (const { by, hasTax } of factors) {
      for (const sum of sums) {
        const qty = Math.round(sum / (price * by));
        if (qty < 1 || qty > MOST_PIECES || Math.abs(sum - qty * price * by) > 0.01 + qty * 0.005) continue;
        const paid = hasTax ? sum : withTax(sum, sums);
        return { qty, paid: paid ?? sum, hasTax: paid !== undefined };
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

function numbersOf(line: string): NumberToken[] {
  let end = 0;
  return [...line.matchAll(NUMBER)].slice(-MOST_NUMBERS).map((match) => {
    const isNext = /^\s$/.test(line.slice(end, match.index));
    end = match.index + match[0].length;
    return { text: match[0], isNext };
  });
}

interface Figure {
  readonly value: number;
  readonly hasCents: boolean;
  /**
   * It could also be the thousands of the next one: besides a rate of tax only the pieces stand so close before a price.
   */
  readonly isLoose: boolean;
}

/** All ways to read the blanks between the numbers, those with the fewest numbers first. */
function readings([first, ...others]: readonly NumberToken[]): Figure[][] {
  if (!first) return [[]];
  const [next, ...rest] = others;
  const couldJoin = next?.isNext && /^\d{1,3}( \d{3})*$/.test(first.text) && /^\d{3}([.,]\d{1,2})?$/.test(next.text);
  const isLoose = Boolean(couldJoin) && !TAX_RATES.includes(Number(first.text));
  const apart = readings(others).map((figures) => [figureOf(first.text, isLoose), ...figures]);
  if (!couldJoin) return apart;
  const joined = readings([{ text: `${first.text} ${next.text}`, isNext: first.isNext }, ...rest]);
  return [...joined, ...apart].sort((a, b) => a.length - b.length);
}

const figureOf = (text: string, isLoose: boolean): Figure => ({
  value: numberOf(text),
  hasCents: /[.,]\d{1,2}$/.test(text),
  isLoose,
});

/** Whatever stands before three digits groups them; before one or two it is the decimal point. */
export const numberOf = (text: string): number => Number(text.replace(/[\s.,](?=\d{3})/g, "").replace(",", "."));

interface Solution extends MultipliedRow {
  /** Figures of the row that follow from the others. */
  readonly explained: number;
}

function salesIn(figures: readonly Figure[], cheapest: number, factors: readonly Factor[]): Solution[] {
  const isPrice = ({ value, hasCents }: Figure) => value >= cheapest || (hasCents && value >= 1);
  return figures.flatMap(({ value: qty, hasCents }, i) => {
    if (hasCents && qty % 1 !== 0) return [];
    if (!Number.isInteger(qty) || qty < 1 || qty > MOST_PIECES) return [];
    const others = figures.filter(({ isLoose }, index) => isLoose && index !== i);
    const after = figures.slice(i + 1);
    // The price of one stands behind the pieces, or right before them.
    const prices = after.map((price, j) => ({ price, sums: after.slice(j + 1) }));
    const before = figures[i - 1];
    if (before) prices.push({ price: before, sums: after });
    return prices
      .filter(({ price }) => isPrice(price) && others.every((figure) => figure === price))
      .flatMap(({ price, sums }): Solution[] => {
        const values = sums.map(({ value }) => value);
        for (const { by, hasTax } of factors) {
          const sum = values.find((value) => isNear(value, qty * price.value * by));
          if (sum === undefined) continue;
          const paid = hasTax ? sum : withTax(sum, values);
          const explained = Number(hasTax || by === 1) + Number(!hasTax && paid !== undefined);
          return [{ qty, paid: paid ?? sum, hasTax: paid !== undefined, explained }];
        }
        return [];
      });
  });
}

/** The row's sum with its tax, when that or the tax itself stands in the row. */
function withTax(sum: number, others: readonly number[]): number | undefined {
  const total = others.find((value) => TAX_RATES.some((rate) => isNear(value, sum * (1 + rate / 100))));
  if (total !== undefined) return total;
  const tax = others.find((value) => TAX_RATES.some((rate) => value !== rate && isNear(value, (sum * rate) / 100)));
  return tax && sum + tax;
}

/** Sums are rounded, often to whole crowns. */
const isNear = (value: number, wanted: number): boolean => Math.abs(value - wanted) <= Math.min(0.6, wanted / 500);

/** A whole number right before the one amount of a row. */
const BEFORE_AMOUNT = /(?<=\s)\d{1,3}(?=\s+(?:€\s*)?\d[\d\s.,]*(?:€|eur|kč|czk)?$)/i;
const COULD_BE_THOUSANDS = /\s\d{1,3}\s+\d{3}(?:[.,]\d{2})?\s*\D*$/;

/** The pieces of an invoice are a column that says nothing but numbers. `rows`: those with an amount. */
export const hasPieceColumn = (rows: readonly string[]): boolean =>
  rows.length > 1 && rows.every((row) => BEFORE_AMOUNT.test(row)) && !rows.every((row) => COULD_BE_THOUSANDS.test(row));

export const withPieces = (row: string): string => row.replace(BEFORE_AMOUNT, "$& ks");
