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
  /** Which of them could also be the thousands of the next one: only the pieces stand so close before a price. */
  readonly loose: readonly number[];
}

/** All ways to read the blanks between the numbers, those with the fewest numbers first. */
function readings([first, ...others]: readonly NumberToken[]): Reading[] {
  if (!first) return [{ numbers: [], loose: [] }];
  const [next, ...rest] = others;
  const couldJoin = next?.isNext && /^\d{1,3}( \d{3})*$/.test(first.text) && /^\d{3}([.,]\d{1,2})?$/.test(next.text);
  const apart = readings(others).map(({ numbers, loose }) => ({
    numbers: [numberOf(first.text), ...numbers],
    loose: [...(couldJoin ? [0] : []), ...loose.map((index) => index + 1)],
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
    return numbers.slice(i + 1).flatMap((price, j): MultipliedRow[] => {
      const after = numbers.slice(i + j + 2);
      const sum = after.find((value) => price >= cheapest && isNear(value, qty * price));
      if (sum === undefined) return [];
      const withTax = after.find((value) => VAT_RATES.some((rate) => isNear(value, sum * (1 + rate))));
      return [{ qty, paid: withTax ?? sum, hasTax: withTax !== undefined }];
    });
  });
}

/** Sums are rounded, often to whole crowns. */
const isNear = (value: number, wanted: number): boolean => Math.abs(value - wanted) <= Math.min(0.6, wanted / 500);
