/** What is special about the records that devices and windows share, when two of them have changed the same one. */
import { type Fields, isRecord } from "./checks.ts";
import { joinModels } from "./document-join.ts";
import { highestNumbers, soundCounters } from "./document-number.ts";
import type { Currency } from "./money.ts";
import { withJoinedMoney } from "./orders.ts";
import { allPapers, latestPapers, PAPERS, soundPapers } from "./papers.ts";
import { hashRecord } from "./record-hash.ts";
import type { RecordKey } from "./shared-records.ts";
import { withoutPieces, withUse } from "./stock-rules.ts";
import {
  amount,
  chosenAt,
  currency,
  type Dispute,
  entries,
  isSame,
  type Join,
  type Joining,
  large,
  lasting,
  members,
  newest,
  price,
  type Sides,
  single,
} from "./three-way-join.ts";
import type { ProjectDocument } from "./types.ts";
import { missedUses, type Use, type UseLog } from "./use-log.ts";
import { PRICES_ON_CARD } from "./workshop-profile.ts";
import type {
  ExtraItem,
  ExtraUse,
  PrinterRecord,
  QuoteRecord,
  SpoolRecord,
  WorkshopRecords,
} from "./workshop-records.ts";
import { pricesIn, storableRow } from "./workshop-rows.ts";

export const PROFILE = "x:profile";
export const QUOTE_DESIGN = "x:quoteDesign";
export const DOCUMENT_NUMBERS = "x:documentNumbers";
export const EXTRAS = "x:extras";
export const CUSTOMERS = "x:customers";

/** The settings that travel with the account. The compiler names what a new one needs, but for its place in the workshop's backup. */
export type SettingKey =
  typeof PROFILE | typeof QUOTE_DESIGN | typeof DOCUMENT_NUMBERS | typeof PAPERS | typeof EXTRAS | typeof CUSTOMERS;

/** Projects, the parts library, the workshop's rows by their store, and each setting. */
export type RecordKind = "p" | "l" | `s:${keyof WorkshopRecords}` | SettingKey;

export const kindOf = (key: RecordKey): RecordKind => /^(?:[pl]|\w+:\w+)/.exec(key)?.[0] as RecordKind;

export interface JoinedRecord {
  readonly value: unknown;
  readonly disputes: readonly Dispute[];
}

export function joinByKind(
  key: RecordKey,
  sides: Sides,
  known: Pick<Joining, "prices" | "keepsAll"> = {},
): JoinedRecord {
  const disputes: Dispute[] = [];
  const value = joinOf(key)(sides, { ...known, dispute: (found) => disputes.push(found) });
  return { value, disputes };
}

/** What the app notes for itself: nobody has written it, or would miss it. */
export type Bookkeeping = typeof DOCUMENT_NUMBERS | typeof PAPERS;
export const isBookkeeping = (key: RecordKey): key is Bookkeeping => key === DOCUMENT_NUMBERS || key === PAPERS;

/** Whether a record of this kind has prices in the workshop's currency; orders have a currency of their own. */
export const isPriced = (key: RecordKey): boolean =>
  key === PROFILE || key === EXTRAS || /^s:(spools|printers):/.test(key);

/** The currency that a workshop's card names; without a card it is crowns. */
export const currencyOn = (profile: unknown): Currency =>
  isRecord(profile) && profile.currency === "EUR" ? "EUR" : "CZK";

function joinOf(key: RecordKey): Join {
  const [kind = "", name = ""] = key.split(":");
  if (kind === "x") return SETTINGS[key as SettingKey];
  if (kind !== "s") return MODEL;
  const join = ROWS[name as keyof WorkshopRecords] ?? members();
  const sound = (row: unknown) => storableRow(name as keyof WorkshopRecords, row);
  return ({ common, later, earlier }, joining) =>
    join({ common: sound(common), later: sound(later), earlier: sound(earlier) }, joining);
}

/** Part by part where the model that both have begun from is at hand. Otherwise it is one value. */
const model: Join = (sides, joining) => {
  const { common, later, earlier } = sides as Sides<ProjectDocument>;
  const hashes = new Set([common, later, earlier].map((side) => (isRecord(side) ? hashRecord(side) : undefined)));
  if (hashes.size < 3 || hashes.has(undefined)) return large(sides, joining);
  const { document, disputes } = joinModels({ common, later, earlier });
  for (const dispute of disputes) joining.dispute(dispute);
  return document;
};

/** Projects and the parts library. A model of which something gives way becomes a saved version. */
const MODEL = members({
  document: model,
  updatedAt: newest,
  savedAt: newest,
  tags: entries((tag) => (typeof tag === "string" ? tag : undefined)),
});

const named =
  (field: string) =>
  (entry: unknown): string | undefined => {
    const name = isRecord(entry) ? entry[field] : undefined;
    return typeof name === "string" ? name.toLowerCase() : undefined;
  };

/**
 * Two devices that finish the same order take its filament off once: a use is an event, not a difference. With all uses known
 * to both, what still differs was typed.
 */
const counted =
  <Taken extends Use, Item extends UseLog<Taken>>(take: (item: Item, use: Taken) => Item, join: Join): Join =>
  (sides, joining) => {
    const { common, later, earlier } = sides as Sides<Item>;
    if (![later, earlier].every((side) => isRecord(side) && "id" in side)) return join(sides, joining);
    const isSure = common !== undefined && !joining.keepsAll;
    const after = (item: Item, log: UseLog<Taken>) => missedUses(item, log, common, isSure).reduce(take, item);
    const known = {
      common: common && after(after(common, later), earlier),
      later: after(later, earlier),
      earlier: after(earlier, later),
    };
    return join(known, joining);
  };

/** Both sides have the same ones now, unless only one has the item, or one has taken them back. */
const uses: Join = ({ common, later, earlier }) => (isSame(later, common) ? earlier : later);

const EXTRA = counted(
  (item: ExtraItem, { by, at, count }: ExtraUse) => withoutPieces(item, by, at, count),
  members({ uses, stock: amount, priceCents: price }),
);

/** What tells which estimates a factor corrects comes from the side whose factor stands. */
const timeFactor: Join = (sides, joining) => {
  const { common, later, earlier } = sides as Sides<Partial<PrinterRecord> | undefined>;
  const [before, here, there] = [common, later, earlier].map((side) => side?.timeFactor);
  const stands = single({ common: before, later: here, earlier: there }, joining);
  const isTimedByNozzle = [later, earlier].some((side) => side?.isTimedByNozzle && side.timeFactor === stands);
  return { timeFactor: stands, ...(isTimedByNozzle && { isTimedByNozzle }) };
};

const priced = (fields: readonly string[]) => Object.fromEntries(fields.map((field) => [field, price]));

/** A backup says how the order was, and what is in common may be a guess: from that nobody can tell which money is new. */
const withMoney =
  (join: Join): Join =>
  (sides, joining) => {
    const joined = join(sides, joining);
    const { later, earlier } = sides as Sides<QuoteRecord | undefined>;
    const common = joining.keepsAll ? undefined : (sides.common as QuoteRecord | undefined);
    return joined && later && earlier ? withJoinedMoney(joined as QuoteRecord, { common, later, earlier }) : joined;
  };

const ROWS: { readonly [Name in keyof WorkshopRecords]: Join } = {
  spools: counted<NonNullable<SpoolRecord["uses"]>[number], SpoolRecord>(
    withUse,
    members({
      ...priced(pricesIn("spools")),
      ...{ _mod: newest, uses, qty: amount, driedAt: newest, dryLog: entries(named("at")) },
    }),
  ),
  printers: members(
    { ...priced(pricesIn("printers")), _mod: newest, timeFactor, lastServiceAt: chosenAt("lastServiceAt") },
    [
      ["lastServiceAt", "lastServiceHours"],
      ["timeFactor", "isTimedByNozzle"],
    ],
  ),
  // Two devices that finish the same order log one print, a moment apart.
  prints: members({ _mod: newest, createdAt: newest }, [
    ["spoolId", "spoolLabel"],
    ["printerId", "printerName"],
  ]),
  quotes: withMoney(
    members(
      {
        _mod: newest,
        statusAt: chosenAt("statusAt", "status"),
        finished: lasting(single),
        isTaken: lasting(newest),
        actualHours: lasting(single),
        // Whoever has got a paper knows its number.
        documents: lasting(entries(named("number"))),
        agreed: lasting(chosenAt("at", "total")),
        lastPaper: newest,
      },
      [
        ["statusAt", "status"],
        // The sum of an order, and what it was reckoned from.
        ["cost", "job", "currency", "spool", "parts", "extras", "settings"],
      ],
    ),
  ),
};

const CARD = members({ ...priced(PRICES_ON_CARD), currency }, [["currency", "firstCurrency"]]);

const LISTS = { [EXTRAS]: entries(named("id"), EXTRA), [CUSTOMERS]: entries(named("name")) };

/** Whether a setting is a list of entries and no record. */
export const isList = (key: RecordKey): boolean => Object.hasOwn(LISTS, key);

const SETTINGS: Readonly<Record<SettingKey, Join>> = {
  ...LISTS,
  [PROFILE]: (sides, joining) => CARD(sides, { ...joining, prices: joining.prices ?? standingPrices(sides) }),
  [QUOTE_DESIGN]: members(),
  [DOCUMENT_NUMBERS]: ({ later, earlier }) => highestNumbers(soundCounters(later), soundCounters(earlier)),
  [PAPERS]: ({ common, later, earlier }) =>
    latestPapers(allPapers(soundPapers(later), soundPapers(earlier), soundPapers(common))),
};

/** The side of two workshop cards whose currency stands: the one that has changed it. Undefined when they reckon alike. */
export function standingPrices({ common, later, earlier }: Sides): Joining["prices"] {
  const [before, here, there] = [common, later, earlier].map(currencyOn);
  if (here === there) return undefined;
  return here === before ? "earlier" : "later";
}

/** A record as a note speaks of it. */
export interface NamedRecord {
  readonly key: RecordKey;
  /** What people call it; empty for settings. */
  readonly title: string;
  /** That of its amounts. */
  readonly currency: Currency;
}

/** `card` is the workshop's: its currency is that of all records that name none. */
export function namedRecord(key: RecordKey, record: unknown, card?: unknown): NamedRecord {
  const fields = isRecord(record) ? (record as Fields) : {};
  const { label, name, job, currency } = fields;
  if (!key.startsWith("s:quotes:")) return { key, title: textOf(label ?? name ?? job), currency: currencyOn(card) };
  // Orders of older versions are in the currency that the workshop had first.
  const first = isRecord(card) && card.firstCurrency;
  return {
    key,
    title: textOf(isRecord(job) && job.job),
    currency: currencyOn({ currency: currency ?? (first || currencyOn(card)) }),
  };
}
const textOf = (value: unknown) => (typeof value === "string" ? value : "");
