/**
 * Two devices have changed the same record of the workshop without knowing of each other. The later edit stands, but filament
 * that is printed is gone, a spool that was bought is there, an order that is finished stays so, and a number that was given out is taken.
 */
import { isRecord } from "./checks.ts";
import { highestNumbers, soundCounters } from "./document-number.ts";
import type { RecordKey } from "./shared-records.ts";
import { withoutPieces, withUse } from "./stock-rules.ts";
import { missedUses } from "./use-log.ts";
import type { ExtraItem, QuoteRecord, SpoolRecord } from "./workshop-records.ts";
import { storableRow } from "./workshop-rows.ts";

export const DOCUMENT_NUMBERS = "x:documentNumbers";
export const EXTRAS = "x:extras";
export const CUSTOMERS = "x:customers";

/** The later record with what only the other one knows; undefined when nothing is missing. */
export function withOtherDevice(key: RecordKey, later: unknown, earlier: unknown): object | undefined {
  if (key.startsWith("s:quotes:")) {
    const [quote, other] = [storableRow("quotes", later), storableRow("quotes", earlier)];
    return quote && other && joinedQuote(quote, other);
  }
  if (key === DOCUMENT_NUMBERS) {
    const [numbers, others] = [soundCounters(later), soundCounters(earlier)];
    const highest = highestNumbers(numbers, others);
    return highest === numbers ? undefined : highest;
  }
  if (key === EXTRAS) return joinedExtras(listed(later, isExtra), listed(earlier, isExtra));
  if (key === CUSTOMERS) return joinedList(listed(later, isNamed), listed(earlier, isNamed), ({ name }) => name);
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
  const missed = missedUses(spool, other);
  return missed.length ? missed.reduce(withUse, spool) : undefined;
}

function joinedExtras(items: readonly ExtraItem[], others: readonly ExtraItem[]): readonly ExtraItem[] | undefined {
  const counted = items.map((item) => {
    const other = others.find(({ id }) => id === item.id);
    const missed = other ? missedUses(item, other) : [];
    return missed.reduce((left, { by, at, count }) => withoutPieces(left, by, at, count), item);
  });
  const isCounted = counted.some((item, index) => item !== items[index]);
  return joinedList(counted, others, ({ id }) => id) ?? (isCounted ? counted : undefined);
}

/** The list with the other one's further entries at its end. */
function joinedList<Entry>(list: readonly Entry[], others: readonly Entry[], keyOf: (entry: Entry) => string) {
  const known = new Set(list.map(keyOf));
  const more = others.filter((entry) => !known.has(keyOf(entry)));
  return more.length ? [...list, ...more] : undefined;
}

const listed = <Entry>(value: unknown, isEntry: (entry: unknown) => entry is Entry): readonly Entry[] =>
  Array.isArray(value) ? value.filter(isEntry) : [];

const isNamed = (entry: unknown): entry is { readonly name: string } =>
  isRecord(entry) && typeof entry.name === "string";
const isExtra = (entry: unknown): entry is ExtraItem =>
  isNamed(entry) && "id" in entry && typeof entry.id === "string" && "stock" in entry;
