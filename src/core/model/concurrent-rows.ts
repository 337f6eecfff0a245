/**
 * Two devices have changed the same record of the workshop without knowing of each other. The later edit stands, but filament
 * that is printed is gone, a spool that was bought is there, an order that is finished stays so, and a number that was given out is taken.
 */
import { type DocumentCounters, highestNumbers, soundCounters } from "./document-number.ts";
import type { RecordKey } from "./shared-records.ts";
import { withUse } from "./stock-rules.ts";
import type { QuoteRecord, SpoolRecord } from "./workshop-records.ts";
import { storableRow } from "./workshop-rows.ts";

export const DOCUMENT_NUMBERS = "x:documentNumbers";

/** The later record with what only the other one knows; undefined when nothing is missing. */
export function withOtherDevice(
  key: RecordKey,
  later: unknown,
  earlier: unknown,
): QuoteRecord | SpoolRecord | DocumentCounters | undefined {
  if (key.startsWith("s:quotes:")) {
    const [quote, other] = [storableRow("quotes", later), storableRow("quotes", earlier)];
    return quote && other && joinedQuote(quote, other);
  }
  if (key === DOCUMENT_NUMBERS) {
    const [numbers, others] = [soundCounters(later), soundCounters(earlier)];
    const highest = highestNumbers(numbers, others);
    return highest === numbers ? undefined : highest;
  }
  if (!key.startsWith("s:spools:")) return undefined;
  const [spool, other] = [storableRow("spools", later), storableRow("spools", earlier)];
  return spool && other && joinedSpool(spool, other);
}

function joinedQuote(quote: QuoteRecord, other: QuoteRecord): QuoteRecord | undefined {
  const { documents = [], statusAt = "" } = quote;
  const made = (other.documents ?? []).filter(({ number }) => !documents.some((each) => each.number === number));
  // Whoever only made an invoice there has not said that the order is unpaid.
  const hasNewerStatus = (other.statusAt ?? "") > statusAt;
  const isFinishedThere = Boolean(other.finished && !quote.finished);
  if (!made.length && !hasNewerStatus && !isFinishedThere) return undefined;
  return {
    ...quote,
    ...(made.length && { documents: [...documents, ...made] }),
    ...(hasNewerStatus && { status: other.status, statusAt: other.statusAt }),
    ...(isFinishedThere && { finished: true, actualHours: other.actualHours }),
  };
}

function joinedSpool(spool: SpoolRecord, other: SpoolRecord): SpoolRecord | undefined {
  const { uses = [] } = spool;
  const isKnown = (by: number) => uses.some((use) => use.by === by);
  const missed = (other.uses ?? []).filter(({ by, at }) => !isKnown(by) && at > (spool.usesSince ?? ""));
  return missed.length ? missed.reduce(withUse, spool) : undefined;
}
