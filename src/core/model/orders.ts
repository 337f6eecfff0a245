/** What several rooms read off saved quotes and logged prints. Records of other devices may lack any of it. */
import type { Currency } from "./money.ts";
import { rounded } from "./numbers.ts";
import { mayBeIssued, type Papers } from "./papers.ts";
import { gramsOf } from "./stock-rules.ts";
import type { PrintLogRecord, QuoteRecord, QuoteStatus, SpoolRecord } from "./workshop-records.ts";

/** At least one. */
export const piecesOf = ({ job }: { readonly job?: { readonly qty?: number } }): number =>
  Math.max(1, Number(job?.qty) || 1);

/** The order in another state, chosen after the last one whatever the clock of this device says. */
export function withStatus(quote: QuoteRecord, status: QuoteStatus, now: number): QuoteRecord {
  const last = Date.parse(quote.statusAt ?? "") || 0;
  return { ...quote, status, statusAt: new Date(Math.max(now, last + 1)).toISOString() };
}

type Priced = Partial<Pick<QuoteRecord, "cost" | "agreed" | "lastPaper">>;

/** What the order costs, in hundredths: every paper, list and card says this. */
export const totalOf = ({ cost, agreed }: Priced): number => agreed?.total ?? (cost?.total || 0);

/** What its last paper has said, which may be another price in orders of earlier versions. */
export const toldTotal = (order: Priced): number => (order.agreed ?? order.lastPaper)?.total ?? totalOf(order);

/** The order at a price on which somebody has agreed. */
export const withTotal = (order: QuoteRecord, total: number, now = Date.now()): QuoteRecord =>
  totalOf(order) === total && toldTotal(order) === total
    ? order
    : { ...order, agreed: { total, at: new Date(now).toISOString() } };

interface Logged {
  readonly prints: readonly PrintLogRecord[];
  readonly spools: readonly SpoolRecord[];
}

/**
 * Filament that the order still has to take, by spool. What its good prints have taken stands in the log, which joins by
 * itself where two devices have logged some; the end of the order takes the rest.
 */
export function filamentLeft(
  order: QuoteRecord,
  { prints, spools }: Logged,
): { spoolId: number | null; grams: number }[] {
  const { id, parts, spool, cost, finished, isTaken = true } = order;
  if (finished && isTaken) return [];
  const left = new Map<number | null, number>();
  const add = (from: number | null, grams: number) => left.set(from, (left.get(from) ?? 0) + grams);
  for (const part of parts ?? []) add(part.spool?.id ?? null, (part.grams || 0) * piecesOf(order));
  if (!parts?.length) add(spool?.id ?? null, cost?.used || 0);
  for (const { quoteId, status, isDeducted, spoolId, pct, ...print } of prints) {
    if (quoteId !== id || status !== "ok" || !isDeducted) continue;
    let grams = print.grams ?? gramsOf(spools.find((each) => each.id === spoolId)?.net || 1000, pct);
    // Another spool may have stood in for the planned one.
    for (const from of [spoolId, ...left.keys()]) {
      const share = Math.min(grams, left.get(from) ?? 0);
      if (share) add(from, -share);
      grams -= share;
    }
  }
  return [...left].map(([spoolId, grams]) => ({ spoolId, grams: rounded(grams, 1) })).filter(({ grams }) => grams > 0);
}

type Deposits = Partial<Pick<QuoteRecord, "status" | "documents">>;

/** What the customer has paid in advance, in hundredths. Only what somebody has said to have come counts. */
export function paidDeposit({ status, documents = [] }: Deposits): number {
  return status === "paid" ? 0 : (documents.findLast(({ paid }) => paid !== undefined)?.paid ?? 0);
}

/** The order's papers since the invoice that stands for the whole of it, and for those before. */
export function standingPapers({ documents = [] }: Deposits) {
  const whole = documents.findLastIndex(({ bills }) => bills === "order");
  return documents.slice(Math.max(0, whole));
}

/** What was paid in advance, without what the order's other invoices have taken off. */
export function leftToTake(order: Deposits, number: string): number {
  const others = standingPapers(order).filter((each) => each.number !== number);
  return others.reduce((left, { taken = 0 }) => Math.max(0, left - taken), paidDeposit(order));
}

/** What credit notes have given back since the last invoice, in hundredths: that one says anew what is due. */
export function creditOf({ documents = [] }: Deposits): number {
  const since = documents.slice(documents.findLastIndex(({ credit, bills }) => credit === 0 && bills !== "part") + 1);
  return since.reduce((sum, { credit = 0 }) => sum + credit, 0);
}

/**
 * The deposit that was asked for last: what had come before it, and in all since then. Without the latter nobody has said
 * anything yet.
 */
export function lastDeposit({ status, documents = [] }: Deposits, papers: Papers) {
  const isSaid = ({ number, deposit, paid }: (typeof documents)[number]) =>
    paid !== undefined || (deposit && mayBeIssued(papers, number));
  const place = documents.findLastIndex(isSaid);
  const { number = "", deposit, paid } = documents[place] ?? {};
  if (!deposit || status === "paid") return undefined;
  return { number, deposit, before: paidDeposit({ documents: documents.slice(0, place) }), paid };
}

/** What somebody has said to have come for this request, in hundredths. */
export function cameFor({ documents = [] }: Deposits, number: string): number {
  const place = documents.findIndex((each) => each.number === number);
  const { paid = 0 } = documents[place] ?? {};
  return Math.max(0, paid - paidDeposit({ documents: documents.slice(0, place) }));
}

/** The requests for which nobody has said yet whether the money came. */
export function openDeposits({ status, documents = [] }: Deposits, papers: Papers) {
  if (status === "paid") return [];
  const since = documents.slice(documents.findLastIndex(({ paid }) => paid !== undefined) + 1);
  return since.flatMap(({ number, deposit }) => (deposit && mayBeIssued(papers, number) ? [{ number, deposit }] : []));
}

/** The order once somebody has said how much has come by now, in all: beside the request, or else the paper that says it. */
export function withPaidDeposit(order: QuoteRecord, paid: number, number: string): QuoteRecord {
  const { documents = [] } = order;
  const known = documents.find((each) => each.number === number);
  // What was said last stands last.
  return { ...order, documents: [...documents.filter((each) => each !== known), { ...known, number, paid }] };
}

/** The currency in which a quote was made; `otherwise` for those that don't say. */
export const currencyOf = ({ currency }: Pick<QuoteRecord, "currency">, otherwise: Currency): Currency =>
  currency === "CZK" || currency === "EUR" ? currency : otherwise;

export function newestFirst<Entry extends { readonly createdAt?: string }>(entries: readonly Entry[]): Entry[] {
  const time = ({ createdAt }: Entry) => String(createdAt ?? "");
  return entries.toSorted((a, b) => Number(time(a) < time(b)) - Number(time(a) > time(b)));
}

/** A print time as people say it: "2 h 24 min". Whatever is printed takes at least a minute. */
export function hoursText(hours: number): string {
  const minutes = Math.max(1, Math.round(hours * 60) || 0);
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`;
}
