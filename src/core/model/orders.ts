/** What several rooms read off saved quotes and logged prints. Records of other devices may lack any of it. */
import type { Currency } from "./money.ts";
import { rounded } from "./numbers.ts";
import { mayBeIssued, type Papers } from "./papers.ts";
import { gramsOf } from "./stock-rules.ts";
import type { Sides } from "./three-way-join.ts";
import type { PrintLogRecord, QuoteRecord, QuoteStatus, SpoolRecord } from "./workshop-records.ts";

/** At least one. */
export const piecesOf = ({ job }: { readonly job?: { readonly qty?: number } }): number =>
  Math.max(1, Number(job?.qty) || 1);

/** When something was chosen, in view of what was chosen before: later than that, whatever the clock of this device says. */
const timeAfter = (now: number, ...before: readonly (string | undefined)[]): string =>
  new Date(Math.max(now, ...before.map((at) => (Date.parse(at ?? "") || 0) + 1))).toISOString();

/** The order in another state. "Zaplaceno" speaks of the last price. */
export const withStatus = (quote: QuoteRecord, status: QuoteStatus, now: number): QuoteRecord => ({
  ...quote,
  status,
  statusAt: timeAfter(now, quote.statusAt, quote.agreed?.at, quote.lastPaper?.at),
});

/**
 * What an order knows of money: what it costs, and what has come. Whatever a paper, a page or the overview says follows from
 * these two sums.
 */
export type OrderState = {
  readonly [Field in "status" | "statusAt" | "documents" | "cost" | "agreed"]?: QuoteRecord[Field] | undefined;
};

/**
 * What the order costs, in hundredths. Credit notes lower it, but whoever gives back more owes nobody a price; the next invoice
 * for the whole order says it anew.
 */
export const totalOf = (order: OrderState): number =>
  Math.max(0, (order.agreed?.total ?? (order.cost?.total || 0)) - creditOf(order.documents));

/** What has come for it, in all. "Zaplaceno" says that this is what it costs; otherwise only what somebody has said counts. */
export function cameOf(order: OrderState): number {
  const { status, statusAt = "", documents = [], agreed } = order;
  if (status !== "paid") return saidIn(documents);
  // An earlier version left an order paid when its price rose; what had come stands on the invoice.
  const isRaised = agreed && agreed.at > statusAt;
  const noted = isRaised && documents.findLast(({ bills }) => bills === "order")?.taken;
  const total = totalOf(order);
  return noted ? Math.min(noted, total) : total;
}

/** The state that people see: an earlier version left an order "Zaplaceno" when its price rose. */
export const shownStatus = (order: QuoteRecord): QuoteStatus =>
  order.status === "paid" && cameOf(order) < totalOf(order) ? openStatus(order) : order.status;

/** That of an order that was paid before something more was to be paid. */
const openStatus = ({ finished }: QuoteRecord): QuoteStatus => (finished ? "done" : "approved");

const saidIn = (documents: OrderState["documents"] = []): number =>
  documents.findLast(({ paid }) => paid !== undefined)?.paid ?? 0;

const creditOf = (documents: OrderState["documents"]): number =>
  creditNotes(documents).reduce((sum, { credit = 0 }) => sum + credit, 0);

/** Those of which the last invoice for the whole order says nothing yet. */
export const creditNotes = (documents: OrderState["documents"] = []) =>
  documents
    .slice(documents.findLastIndex(({ credit, bills }) => credit === 0 && bills !== "part") + 1)
    .filter(({ credit }) => credit);

/** The order at a price on which somebody has agreed. What has `come` stays, so that a paid order may be open again. */
export function withTotal(order: QuoteRecord, total: number, came = cameOf(order), now = Date.now()): QuoteRecord {
  const agreed = { total: total + creditOf(order.documents), at: timeAfter(now, order.agreed?.at) };
  const priced = { ...order, agreed };
  return order.status === "paid" && came !== total ? withCame(priced, came, "", now) : priced;
}

/**
 * The order once somebody has said how much has come by now, in all: beside the paper that asked for it or says it, if there is
 * one. Earlier versions read it there, too.
 */
export function withCame(order: QuoteRecord, paid: number, number = "", now = Date.now()): QuoteRecord {
  const { documents = [] } = order;
  const place = documents.findIndex((each) => each.number === number);
  // What has no number isn't an invoice.
  const told = { ...(documents[place] ?? (number ? {} : { taken: 0 })), number, paid };
  // What was said last stands behind all that was said before, and requests that are still open behind it. Without a number it is
  // said of all of them.
  const isLast =
    number !== "" && place > documents.findLastIndex((each) => each.paid !== undefined && each.number !== number);
  const listed = isLast ? documents.with(place, told) : [...documents.filter((_, at) => at !== place), told];
  const said = { ...order, documents: listed };
  return order.status === "paid" ? withStatus(said, openStatus(order), now) : said;
}

/** The order once its own page has gone to the customer as an offer. Without a number it is no invoice to earlier versions. */
export const withOffer = <Order extends Pick<QuoteRecord, "documents">>(order: Order): Order =>
  order.documents?.length ? order : { ...order, documents: [{ number: "", taken: 0 }] };

/**
 * What two devices have made of an order, with the money that has come by what both know: who says "Zaplaceno" may not know
 * that it costs more by now, and who chooses another state, that it is paid.
 */
export function withJoinedMoney(told: QuoteRecord, { common, later, earlier }: Sides<QuoteRecord>): QuoteRecord {
  const joined = withJoinedCredit(told, [later, earlier]);
  const most = Math.max(cameOf(later), cameOf(earlier));
  const came = common ? joinedMoney(joined, { common, later, earlier }) : Math.min(cameOf(joined), most);
  if (came === cameOf(joined)) return joined;
  // Where all of it is known by its papers, each goes on saying what has come for it.
  let sum = 0;
  const documents = joined.documents?.map((each) => {
    sum += Math.max(cameFor(later, each.number), cameFor(earlier, each.number));
    return each.paid === undefined ? each : { ...each, paid: sum };
  });
  return documents && joined.status !== "paid" && sum === came
    ? { ...joined, documents }
    : withCame(joined, came, "", 0);
}

/**
 * Who has written an invoice for the whole order didn't know of a credit note that another device has written meanwhile. One that
 * no side has counted in stays, wherever the joined list has put it.
 */
function withJoinedCredit(joined: QuoteRecord, sides: readonly QuoteRecord[]): QuoteRecord {
  const stands = ({ documents }: OrderState, number: string) =>
    creditNotes(documents).some((each) => each.number === number);
  // Without a connection an invoice may have got the same number.
  const isCounted = (side: OrderState, number: string) =>
    side.documents?.some((each) => each.number === number && each.credit) && !stands(side, number);
  const unheard = sides
    .flatMap(({ documents }) => creditNotes(documents))
    .filter(({ number }, at, all) => all.findIndex((each) => each.number === number) === at)
    .filter(({ number }) => !stands(joined, number) && !sides.some((side) => isCounted(side, number)));
  const others = joined.documents?.filter(({ number }) => !unheard.some((note) => note.number === number)) ?? [];
  return unheard.length ? { ...joined, documents: [...others, ...unheard] } : joined;
}

function joinedMoney({ documents = [] }: QuoteRecord, { common = {}, later, earlier }: Sides<OrderState>): number {
  const [before, one, other] = [cameOf(common), cameOf(later), cameOf(earlier)];
  // Both may have heard that the same money hasn't come after all.
  if (Math.max(one, other) <= before) return Math.min(one, other);
  const all = one + other - before;
  if (one === before || other === before) return all;
  // Both may have heard of the same deposit, and who has heard of all the money counts every deposit in.
  const news = (side: OrderState, number = "") => cameFor(side, number) - cameFor(common, number);
  const twice = documents.map(({ number }) => Math.max(0, Math.min(news(later, number), news(earlier, number))));
  const once = twice.reduce((sum, each) => sum - each, all);
  const isWhole = [later, earlier].some((side) => side.status === "paid" || news(side) > 0);
  return isWhole ? Math.min(once, Math.max(one, other)) : once;
}

interface Logged {
  readonly prints: readonly PrintLogRecord[];
  readonly spools: readonly SpoolRecord[];
}

interface FilamentRest {
  readonly spoolId: number | null;
  readonly grams: number;
  /** All is printed, as it seems: so much the estimate was off by. */
  readonly isSlack?: boolean;
}

/**
 * Filament that the order still has to take, by spool. What its good prints have taken stands in the log, which joins by
 * itself where two devices have logged some; the end of the order takes the rest.
 */
export function filamentLeft(order: QuoteRecord, logged: Logged): FilamentRest[] {
  const rests = filamentRests(order, logged);
  const missing = rests.filter(({ isSlack }) => !isSlack);
  return missing.length ? missing : rests;
}

/** Beside what is missing: so much that a small part may not be printed yet. */
export function filamentInDoubt(order: QuoteRecord, logged: Logged): FilamentRest[] {
  const rests = filamentRests(order, logged);
  const lightest = (id: number | null) =>
    Math.min(...(order.parts ?? []).filter(({ spool }) => (spool?.id ?? null) === id).map((part) => part.grams || 0));
  return rests.every(({ isSlack }) => isSlack)
    ? []
    : rests.filter(({ spoolId, grams, isSlack }) => isSlack && grams >= lightest(spoolId) / 2);
}

function filamentRests(order: QuoteRecord, { prints, spools }: Logged): FilamentRest[] {
  const { id, parts, spool, cost, finished, isTaken = true } = order;
  if (finished && isTaken) return [];
  const left = new Map<number | null, number>();
  const add = (from: number | null, grams: number) => left.set(from, (left.get(from) ?? 0) + grams);
  for (const part of parts ?? []) add(part.spool?.id ?? null, (part.grams || 0) * piecesOf(order));
  if (!parts?.length) add(spool?.id ?? null, cost?.used || 0);
  const planned = new Map(left);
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
  return [...left]
    .map(([spoolId, grams]) => ({ spoolId, grams: rounded(grams, 1) }))
    .filter(({ grams }) => grams > 0)
    .map((rest) => {
      const isMissing = rest.grams >= leastMissing(planned.get(rest.spoolId) ?? 0, piecesOf(order));
      return isMissing ? rest : { ...rest, isSlack: true };
    });
}

/**
 * Prints may take up to a quarter less than estimated. Where almost a whole piece is left, it isn't printed yet, unless it is one
 * of so many that it weighs less than estimates are off by.
 */
const leastMissing = (planned: number, pieces: number): number => planned * Math.min(1 / 4, 0.9 / Math.min(pieces, 10));

/** What has come, without what the order's other invoices have taken off. */
export function leftToTake(order: OrderState, number: string): number {
  const others = (order.documents ?? []).filter((each) => each.number !== number);
  return others.reduce((left, { taken = 0 }) => Math.max(0, left - taken), cameOf(order));
}

/** What somebody has said to have come for this request, in hundredths. */
export function cameFor({ documents = [] }: OrderState, number: string): number {
  const place = documents.findIndex((each) => each.number === number);
  const { paid = 0 } = documents[place] ?? {};
  return Math.max(0, paid - saidIn(documents.slice(0, place)));
}

/** The requests for which nobody has said yet whether the money came. */
export function openDeposits(order: OrderState, papers: Papers) {
  const { status, documents = [] } = order;
  const last = documents.findLastIndex(({ paid }) => paid !== undefined);
  // An earlier version noted that all of it had come before the requests that were answered by that.
  const isWhole = documents[last]?.number === "" && cameOf(order) >= totalOf(order);
  if (status === "paid" || isWhole) return [];
  const since = documents.slice(last + 1);
  return since.flatMap(({ number, deposit }) => (deposit && mayBeIssued(papers, number) ? [{ number, deposit }] : []));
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
