/** What several rooms read off saved quotes and logged prints. Records of other devices may lack any of it. */
import type { Currency } from "./money.ts";
import type { QuoteRecord, QuoteStatus } from "./workshop-records.ts";

/** At least one. */
export const piecesOf = ({ job }: { readonly job?: { readonly qty?: number } }): number =>
  Math.max(1, Number(job?.qty) || 1);

/** The order in another state, chosen after the last one whatever the clock of this device says. */
export function withStatus(quote: QuoteRecord, status: QuoteStatus, now: number): QuoteRecord {
  const last = Date.parse(quote.statusAt ?? "") || 0;
  return { ...quote, status, statusAt: new Date(Math.max(now, last + 1)).toISOString() };
}

/**
 * What the customer has paid in advance, in hundredths: what somebody has noted on an invoice, or else what was asked for. A
 * deposit request says that printing starts once it is paid, and a later one takes the place of an earlier one.
 */
export function paidDeposit({ status, documents = [] }: Partial<Pick<QuoteRecord, "status" | "documents">>): number {
  if (status === "paid") return 0;
  const { deposit = 0, paid } = documents.findLast((each) => each.deposit || each.paid !== undefined) ?? {};
  return paid ?? (status === "printing" || status === "done" ? deposit : 0);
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
