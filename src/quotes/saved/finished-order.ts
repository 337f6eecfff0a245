/** What changes when an order is done: the stock, the printer's time factor, the print log and the quote. */
import { nozzleScale, timeFactorOf } from "../../core/model/nozzle.ts";
import { rounded } from "../../core/model/numbers.ts";
import { filamentInDoubt, filamentLeft, piecesOf, withStatus } from "../../core/model/orders.ts";
import { withoutPieces, withUse } from "../../core/model/stock-rules.ts";
import type {
  ExtraItem,
  NewRecord,
  PrinterRecord,
  PrintLogRecord,
  QuoteRecord,
  SpoolRecord,
} from "../../core/model/workshop-records.ts";
import { calibratedFactor, extraDeductions } from "../order-stock.ts";

interface FilamentCut {
  readonly spool: SpoolRecord;
  readonly grams: number;
}

interface ExtraCut {
  readonly item: ExtraItem;
  readonly count: number;
}

/** What the person says about the finished print. */
export interface OrderEnd {
  /** Of one piece; 0 when nobody looked. */
  readonly actualHours: number;
  readonly takesFilament: boolean;
  /** Also what may only be the estimate's error. */
  readonly takesDoubtful?: boolean;
  readonly isLogged: boolean;
  /** The printer in use, for quotes that name none. */
  readonly printerId: number | undefined;
  readonly createdAt: string;
}

type Stock = Parameters<typeof filamentLeft>[1];

/** What the end of the order takes, from spools that are still in the stock. */
export const filamentCuts = (quote: QuoteRecord, stock: Stock, rests = filamentLeft(quote, stock)): FilamentCut[] =>
  rests.flatMap(({ spoolId, grams }) => {
    const spool = stock.spools.find(({ id }) => id === spoolId);
    return spool ? [{ spool, grams }] : [];
  });

/** The share of the order that its end adds to the log: all of it, or what no print in there has taken yet. */
export function shareToLog(quote: QuoteRecord, stock: Stock): number {
  const left = (prints: Stock["prints"]) =>
    filamentLeft(quote, { ...stock, prints }).reduce((sum, { grams }) => sum + grams, 0);
  const planned = left([]);
  const share = planned > 0 ? left(stock.prints) / planned : 1;
  const logged = stock.prints.filter(({ quoteId, status }) => quoteId === quote.id && status === "ok");
  // Where a print took no filament off the stock, what is left there doesn't tell what is left to print.
  const isUntold = share === 1 || logged.some(({ isDeducted }) => !isDeducted);
  return logged.length && isUntold ? 0 : share;
}

/** The bought pieces that the order has used, as far as somebody counts them. */
export const extraCuts = (quote: QuoteRecord, items: readonly ExtraItem[]): ExtraCut[] =>
  extraDeductions(quote.extras, piecesOf(quote)).flatMap(({ stockId, count }) => {
    const item = items.find(({ id }) => id === stockId);
    return item && item.stock !== null ? [{ item, count }] : [];
  });

export const withoutExtras = (
  items: readonly ExtraItem[],
  cuts: readonly ExtraCut[],
  quoteId: number,
  at: string,
): ExtraItem[] =>
  items.map((item) => {
    const cut = cuts.find(({ item: { id } }) => id === item.id);
    return cut ? withoutPieces(item, quoteId, at, cut.count) : item;
  });

export function finishedOrder(
  quote: QuoteRecord,
  stock: Stock & { readonly printers: readonly PrinterRecord[] },
  end: OrderEnd,
) {
  const { actualHours, createdAt } = end;
  const cuts = filamentCuts(quote, stock);
  const doubtful = end.takesDoubtful ? filamentCuts(quote, stock, filamentInDoubt(quote, stock)) : [];
  const printer =
    stock.printers.find(({ id }) => id === quote.meta?.printerId) ??
    stock.printers.find(({ id }) => id === end.printerId);
  // What was reckoned for another nozzle tells nothing of this one.
  const isComparable = nozzleScale(quote.settings?.nozzle) === nozzleScale(printer?.nozzle);
  const estimate = isComparable ? (quote.job?.hoursRaw ?? 0) : 0;
  return {
    quote: {
      // Whoever has paid in advance is not asked again.
      ...(quote.status === "paid" ? quote : withStatus(quote, "done", Date.parse(createdAt))),
      finished: true,
      // What the estimate was off by is left for no print that comes later.
      isTaken: end.takesFilament || doubtful.length > 0 || filamentLeft(quote, stock).every(({ isSlack }) => isSlack),
      actualHours: actualHours > 0 ? actualHours : null,
    },
    spools: [...(end.takesFilament ? cuts : []), ...doubtful].map(({ spool, grams }) =>
      withUse(spool, { by: quote.id, at: createdAt, grams }),
    ),
    printer:
      printer && estimate > 0 && actualHours > 0
        ? {
            ...printer,
            timeFactor: calibratedFactor(timeFactorOf(printer), estimate, actualHours),
            isTimedByNozzle: true,
          }
        : undefined,
    print: end.isLogged
      ? loggedOrder(quote, cuts[0], printer, { ...end, share: shareToLog(quote, stock) || 1 })
      : undefined,
  };
}

function loggedOrder(
  quote: QuoteRecord,
  cut: FilamentCut | undefined,
  printer: PrinterRecord | undefined,
  { actualHours, createdAt, takesFilament, share }: OrderEnd & { readonly share: number },
): NewRecord<PrintLogRecord> {
  const qty = piecesOf(quote);
  return {
    createdAt,
    job: quote.job?.job || "Zakázka",
    spoolId: cut?.spool.id ?? null,
    spoolLabel: cut?.spool.label ?? quote.spool?.label ?? "",
    printerId: printer?.id ?? null,
    printerName: printer?.name ?? "",
    pct: cut && cut.spool.net > 0 ? Math.round((cut.grams / cut.spool.net) * 100) : 0,
    hours: rounded((actualHours || quote.job?.hours || 0) * qty * share, 2),
    status: "ok",
    reason: "",
    note: `Zakázka ${qty} ks`,
    quoteId: quote.id,
    isDeducted: takesFilament,
  };
}
