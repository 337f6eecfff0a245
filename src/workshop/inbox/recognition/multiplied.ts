/**
 * Reads the columns of an invoice: pieces, price of one, sum. In "3 399,00 1 197,00" only the multiplication tells whether the
 * first blank parts two numbers or the thousands of one.
 */

interface MultipliedRow {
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

const NUMBER = /(?<![\w.,])\d+(?:[.,]\d{3})*(?:[.,]\d{1,2})?(?![\w.,]*\d)/g;
/** Sizes, weights, temperatures, rates, and the numbers of orders and goods. */
const OTHER_NUMBERS = /(?<!\w)\d+(?:[.,]\d+)?\s*(?:(?:mm|kg|g|m|°?c)\b|%)|\b\d{6,}\b/gi;
const VAT_RATES = [0.21, 0.12, 0.15, 0.2, 0.19, 0.23];
const MOST_NUMBERS = 12;

export function multipliedRow(line: string, cheapest: number): MultipliedRow | undefined {
  const rows = readings(numbersOf(line.replace(OTHER_NUMBERS, " | "))).map((reading) => salesIn(reading, cheapest));
  return rows.find(({ length }) => length > 0)?.reduce((best, row) => (row.paid > best.paid ? row : best));
}

function numbersOf(line: string): NumberToken[] {
  let end = 0;
  return [...line.matchAll(NUMBER)].slice(0, MOST_NUMBERS).map((match) => {
    const isNext = /^\s$/.test(line.slice(end, match.index));
    end = match.index + match[0].length;
    return { text: match[0], isNext };
  });
}

interface Reading {
  readonly numbers: readonly number[];
  /**
   * Which of them could also be the thousands of the next one: besides a rate of tax only the pieces stand so close before a
   * price.
   */
  readonly loose: readonly number[];
}

/** All ways to read the blanks between the numbers, those with the fewest numbers first. */
function readings([first, ...others]: readonly NumberToken[]): Reading[] {
  if (!first) return [{ numbers: [], loose: [] }];
  const [next, ...rest] = others;
  const couldJoin = next?.isNext && /^\d{1,3}( \d{3})*$/.test(first.text) && /^\d{3}([.,]\d{1,2})?$/.test(next.text);
  const apart = readings(others).map(({ numbers, loose }) => ({
    numbers: [numberOf(first.text), ...numbers],
    loose: [
      ...(couldJoin && !VAT_RATES.includes(Number(first.text) / 100) ? [0] : []),
      ...loose.map((index) => index + 1),
    ],
  }));
  if (!couldJoin) return apart;
  const joined = readings([{ text: `${first.text} ${next.text}`, isNext: first.isNext }, ...rest]);
  return [...joined, ...apart].sort((a, b) => a.numbers.length - b.numbers.length);
}

/** Whatever stands before three digits groups them; before one or two it is the decimal point. */
const numberOf = (text: string): number => Number(text.replace(/[\s.,](?=\d{3})/g, "").replace(",", "."));

function salesIn({ numbers, loose }: Reading, cheapest: number): MultipliedRow[] {
  return numbers.flatMap((qty, i) => {
    if (!Number.isInteger(qty) || qty < 1 || qty > 200 || loose.some((index) => index !== i)) return [];
    const after = numbers.slice(i + 1);
    // The price of one stands behind the pieces, or right before them.
    const prices = after.map((price, j) => ({ price, sums: after.slice(j + 1) }));
    if (i > 0) prices.push({ price: numbers[i - 1] ?? 0, sums: after });
    return prices.flatMap(({ price, sums }): MultipliedRow[] => {
      const sum = sums.find((value) => price >= cheapest && isNear(value, qty * price));
      if (sum === undefined) return [];
      const paid = withTax(sum, sums);
      return [{ qty, paid: paid ?? sum, hasTax: paid !== undefined }];
    });
  });
}

/** The row's sum with its tax, when that or the tax itself stands in the row. */
function withTax(sum: number, others: readonly number[]): number | undefined {
  const total = others.find((value) => VAT_RATES.some((rate) => isNear(value, sum * (1 + rate))));
  if (total !== undefined) return total;
  const tax = others.find((value) => VAT_RATES.some((rate) => value !== rate * 100 && isNear(value, sum * rate)));
  return tax && sum + tax;
}

/** Sums are rounded, often to whole crowns. */
const isNear = (value: number, wanted: number): boolean => Math.abs(value - wanted) <= Math.min(0.6, wanted / 500);
