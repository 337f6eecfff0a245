/** What an order takes from the stock, and what one real print tells of the printer. */
import { rounded } from "../core/model/numbers.ts";
import type { QuoteSpool } from "../core/model/workshop-records.ts";
import { type ExtraToPrice, numberWithin, type PartToPrice } from "./pricing.ts";

/** Sums of decimals carry a noise that must not become a whole piece or gram. */
const withoutNoise = (value: number) => rounded(value, 6);
const roundedUp = (value: number) => Math.ceil(withoutNoise(value));

type SpoolUser = Pick<PartToPrice, "grams" | "spool">;

/** The spools that hold less than the job needs, in whole grams. Those of the lines are for one piece. */
export function stockShortages(lines: readonly SpoolUser[], qty = 1) {
  return [...gramsBySpool(lines)].flatMap(([spoolId, { spool, grams }]) => {
    const need = withoutNoise(grams * qty);
    if (numberWithin(spool.left, 0, 10_000_000) >= need) return [];
    return [{ spoolId, label: spool.label ?? "", need: roundedUp(need), left: Math.floor(numberWithin(spool.left)) }];
  });
}

function gramsBySpool(parts: readonly SpoolUser[]) {
  const used = new Map<number, { spool: QuoteSpool; grams: number }>();
  for (const { spool, grams } of parts) {
    if (!spool || spool.id === null) continue;
    used.set(spool.id, { spool, grams: (used.get(spool.id)?.grams ?? 0) + numberWithin(grams) });
  }
  return used;
}

/** The bought pieces to take off their stock; half a piece is a whole one. */
export function extraDeductions(
  extras: readonly Pick<ExtraToPrice, "perPiece" | "stockId">[] = [],
  qty = 1,
): { stockId: string; count: number }[] {
  const counts = new Map<string, number>();
  for (const { stockId, perPiece } of extras) {
    if (!stockId) continue;
    const count = roundedUp(numberWithin(perPiece, 0, 10_000, 1) * Math.max(1, qty));
    counts.set(stockId, (counts.get(stockId) ?? 0) + count);
  }
  return [...counts].map(([stockId, count]) => ({ stockId, count }));
}

/** Less says nothing about the printer. */
const SHORTEST_PRINT = 0.01;

/** The printer's time factor after one more print: most of the way to what that print took. The estimate is without a factor. */
export function calibratedFactor(factor: unknown, estimatedHours: number, actualHours: number): number {
  const old = numberWithin(factor, 0.3, 3, 1);
  if (!(estimatedHours > SHORTEST_PRINT && actualHours > SHORTEST_PRINT)) return old;
  return rounded(0.4 * old + 0.6 * numberWithin(actualHours / estimatedHours, 0.3, 3), 2);
}
