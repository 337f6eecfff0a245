/**
 * Holds what was read of an invoice against its total. The total decides what no row can tell: whether the tax comes on top,
 * and whether the one amount beside several pieces is the price of one or of all.
 */
import type { Sale } from "./sale.ts";
import type { SoldRow } from "./sold-rows.ts";

/** An amount somewhere on the invoice. */
export interface PrintedAmount {
  readonly amount: number;
  readonly line: number;
  /** The words beside it say so. */
  readonly isTotal: boolean;
  /** It is taken off. */
  readonly isReturn: boolean;
}

type Row = Omit<SoldRow, "text">;

export interface Settlement {
  /** What was paid for all pieces of a row, with tax. */
  readonly paid: (sale: Sale) => number;
  /** What the rows come to. */
  readonly sum: number;
  /** What they should come to; undefined when the text names no total. */
  readonly total: number | undefined;
  readonly isSettled: boolean;
}

type Reading = (sale: Sale) => number;

const asPrinted: Reading = ({ sum, isReturn }) => (isReturn ? -sum : sum);
const loneIsAll: Reading = (sale) => asPrinted({ ...sale, sum: sale.lone ?? sale.sum });
const loneIsEach: Reading = (sale) => loneIsAll(sale) * (sale.lone ? (sale.qty ?? 1) : 1);

/** `usual` is the rate of rows that name none. */
const taxOf =
  (reading: Reading, usual: number): Reading =>
  (sale) =>
    sale.hasTax ? 0 : (reading(sale) * (sale.rate ?? usual)) / 100;

/** `rates`: of tax, in per cent, as they stand on the invoice. `coin`: what a total may be rounded to. */
export function settlement(
  rows: readonly Row[],
  printed: readonly PrintedAmount[],
  rates: readonly number[],
  coin: number,
): Settlement {
  const totals = totalsAmong(rows, printed);
  const total = totals.length ? Math.max(...totals.map(({ amount }) => amount)) : undefined;
  const best =
    bestMet([...rangesOf(rows), ...rangesOf(withoutSubtotals(rows))], totals, printed, rates, coin) ??
    bestMet(rangesOf(withSmallAmounts(rows, printed)), totals, printed, rates, coin);
  if (best) return { ...best, total, isSettled: true };
  const sum = sumOf(rows, asPrinted);
  // Some row is missing or was misread. What the rows come close to still tells whether the tax is in them.
  const isNet = (rate: number) =>
    totals.some(({ amount }) => isMet(total ?? 0, amount * (1 + rate / 100), 1, coin) && isNearer(sum, amount, total));
  const rate = rates.find(isNet) ?? 0;
  const tax = taxOf(asPrinted, rate);
  const paid: Reading = (sale) => Math.abs(asPrinted(sale) + (rate ? tax(sale) : 0));
  return { paid, sum: rate ? sum + sumOf(rows, tax) : sum, total, isSettled: false };
}

/** The largest sum of rows that stands on the invoice. */
function bestMet(
  ranges: readonly Row[][],
  totals: readonly PrintedAmount[],
  printed: readonly PrintedAmount[],
  rates: readonly number[],
  coin: number,
): { sum: number; paid: Reading } | undefined {
  let best: { sum: number; paid: Reading } | undefined;
  for (const price of [loneIsAll, loneIsEach]) {
    for (const tax of [...rates.map((rate) => taxOf(price, rate)), () => 0]) {
      for (const range of ranges) {
        const net = sumOf(range, price);
        const added = sumOf(range, tax);
        const sum = net + added;
        // A part of the rows may come to one of the lesser totals by chance.
        if (best && sum <= best.sum + coin) continue;
        const others = totals.filter(({ line }) => line < (range[0]?.line ?? 0) || line > (range.at(-1)?.line ?? 0));
        const has = (wanted: number) => others.some(({ amount }) => isMet(amount, wanted, range.length, coin));
        const isTaxed = added > 0 && has(net) && printed.some(({ amount }) => isMet(amount, added, range.length, 0));
        if (has(sum) || isTaxed) best = { sum, paid: (sale) => Math.abs(price(sale) + tax(sale)) };
      }
    }
  }
  return best;
}

const sumOf = (rows: readonly Row[], value: Reading): number =>
  rows.reduce((total, { sale }) => total + value(sale), 0);

/** Rows before the first spool, or behind the last one. */
const MOST_BESIDE = 12;

/** What could be the goods: all spools, and what stands before and behind them. The longest come first. */
function rangesOf(rows: readonly Row[]): Row[][] {
  const first = rows.findIndex(({ isSpool }) => isSpool);
  const last = rows.findLastIndex(({ isSpool }) => isSpool);
  const ranges: Row[][] = [];
  for (let start = Math.max(0, first - MOST_BESIDE); start <= first; start++) {
    for (let end = Math.min(rows.length, last + 1 + MOST_BESIDE); end > last; end--)
      ranges.push(rows.slice(start, end));
  }
  return ranges.sort((a, b) => b.length - a.length);
}

/** What a page brings forward to the next one is counted already. */
function withoutSubtotals(rows: readonly Row[]): Row[] {
  let sum = 0;
  return rows.filter(({ sale, isSpool }) => {
    if (!isSpool && sale.qty === undefined && isMet(sale.sum, sum, 0, 0)) return false;
    sum += asPrinted(sale);
    return true;
  });
}

/** A bag for five crowns costs too little to pass for a row of its own, but it is in the total. */
function withSmallAmounts(rows: readonly Row[], printed: readonly PrintedAmount[]): Row[] {
  const isFree = ({ line, isTotal }: PrintedAmount) =>
    !isTotal && !rows.some((row) => line >= row.line && line < row.end);
  const small = new Map(printed.filter(isFree).map((amount) => [amount.line, amount]));
  const others = [...small.values()].map(({ line, amount, isReturn }) => {
    return { line, end: line + 1, isSpool: false, sale: { ...NOTHING, sum: amount, isReturn } };
  });
  return [...rows, ...others].sort((a, b) => a.line - b.line);
}

const NOTHING: Sale = {
  qty: undefined,
  sum: 0,
  hasTax: false,
  rate: undefined,
  isProven: false,
  isGuessed: false,
  isContradictory: false,
  isReturn: false,
};

/** The largest amount of an invoice is its total, whatever it is called. */
function totalsAmong(rows: readonly Row[], printed: readonly PrintedAmount[]): PrintedAmount[] {
  const dearest = Math.max(...rows.map(({ sale }) => sale.sum));
  const largest = Math.max(...printed.map(({ amount }) => amount));
  return printed.filter(({ amount, isTotal }) => isTotal || (amount === largest && amount > dearest));
}

/** Each row is rounded, and the total once more. */
const isMet = (amount: number, wanted: number, rows: number, coin: number): boolean =>
  Math.abs(amount - wanted) <= 0.015 * (rows + 1) + (Number.isInteger(amount) ? coin / 2 : 0);

const isNearer = (value: number, one: number, other = 0): boolean => Math.abs(value - one) < Math.abs(value - other);
