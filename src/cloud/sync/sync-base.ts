/** The base: what this device and the server had in common last, each record by its hash, and how it lasts between two passes. */
import { hashRecord } from "../../core/model/record-hash.ts";
import type { RecordKey, Records } from "../../core/model/shared-records.ts";
import { withDatabase } from "../../core/store/local-db.ts";
import { openProjectsDb } from "../../core/store/projects-db.ts";
import { upkeep } from "../../core/store/upkeep.ts";
import type { RecordDispute } from "./both-sides.ts";
import type { Fetched } from "./server-records.ts";

export interface SyncBase {
  /** Grows with every one that is stored. Those of earlier versions of the app have none. */
  readonly at?: number | undefined;
  readonly rev: number;
  /** The newest revision of which some hashes are, when `rev` had to stay behind. */
  readonly newest?: number | undefined;
  /** While a new device takes the account over in parts: the revision that the account had at the first of them. */
  readonly begun?: number | undefined;
  readonly hashes: ReadonlyMap<RecordKey, string>;
  /** Names the databases of this device. */
  readonly madeAt: number | undefined;
  /** What was on its way to the server when this was written: without an answer only the server knows whether it arrived. */
  readonly sent?: SentBatch | undefined;
}

export interface SentBatch {
  /** By which the server is asked. */
  readonly id: string;
  readonly hashes: Hashes;
}

/** Deleted records have none. */
type Hashes = readonly (readonly [RecordKey, string | null])[];

export const emptyBase = (madeAt: number | undefined): SyncBase => ({ rev: 0, hashes: new Map(), madeAt });

/** The base as it is stored, with the batch that is sent next. */
export const baseText = ({ at = 0, rev, newest, begun, hashes, madeAt }: SyncBase, sent?: SentBatch): string =>
  JSON.stringify({
    at: Math.max(at + 1, Date.now()),
    v: 2,
    rev,
    newest,
    begun,
    hashes: Object.fromEntries(hashes),
    madeAt,
    sent: sent && { id: sent.id, hashes: sent.hashes },
  });

/**
 * Anything unreadable is the empty base, from which everything is merged anew. So is the base of another database: the
 * empty one that a browser puts in the place of a damaged one must not read as if everything had been deleted here.
 */
export function parsedBase(text: string | null, madeAt: number | undefined): SyncBase {
  try {
    const { v, at, rev, newest, begun, hashes, sent, ...base } = JSON.parse(text ?? "");
    if (v === 2 && base.madeAt === madeAt) {
      return { at, rev, newest, begun, hashes: new Map(Object.entries(hashes)), madeAt, sent };
    }
    return { ...emptyBase(madeAt), at };
  } catch {
    // As below.
  }
  return emptyBase(madeAt);
}

export function withHashes(base: SyncBase, changes: Hashes): SyncBase {
  const hashes = new Map(base.hashes);
  for (const [key, hash] of changes) {
    if (hash === null) hashes.delete(key);
    else hashes.set(key, hash);
  }
  return { ...base, hashes };
}

/**
 * The base once this device has what the server had at `rev`, but for the records that it `left`: from the older revision
 * the server tells of them again.
 */
export function caughtUp(
  base: SyncBase,
  { rev, begun, changes }: { rev: number; begun?: number | undefined; changes: Records },
  left: ReadonlySet<RecordKey>,
): SyncBase {
  const taken = [...changes].filter(([key]) => !left.has(key));
  const hashes = taken.map(([key, value]) => [key, hashRecord(value)] as const);
  const isWhole = taken.length === changes.size;
  return withHashes({ ...reached(base, rev, isWhole), begun: isWhole ? begun : base.begun }, hashes);
}

/** The base at a newer revision. Unless it has all of what lies before, only its hashes go on. */
export const reached = (base: SyncBase, rev: number, isWhole: boolean): SyncBase =>
  isWhole ? { ...base, rev, newest: undefined } : { ...base, newest: rev };

/** As the worker keeps it beside the rows. */
interface KeptBase {
  readonly base: string;
  /** What the person has yet to be told of the merge that led here. */
  readonly untold: readonly RecordDispute[];
  /** The server's settings that the page has yet to store. Prices in the rows may be in a currency that is among them. */
  readonly settings?: Fetched | undefined;
}

const PLACE = "nextSyncBase";

/**
 * Kept as soon as the rows are written, and before anything is sent: the page may be closed before it has stored its base, or
 * may have to begin again, and browsers lose what it has stored in the last minute. From an older base than the rows a join
 * would add the same purchase twice.
 */
export const keepBase = (kept: KeptBase): Promise<unknown> =>
  withDatabase(openProjectsDb(), (db) => upkeep(db, (tx) => tx.objectStore("settings").put(kept, PLACE))).catch(
    () => {},
  );

/** The newer one of the base that the page has stored and the one beside the rows. */
export const currentBase = (
  stored: string | null,
  madeAt: number | undefined,
): Promise<Omit<KeptBase, "base"> & { base: SyncBase }> =>
  withDatabase(openProjectsDb(), async (db) => {
    const kept = (await db.get("settings", PLACE)) as KeptBase | undefined;
    const [base, beside] = [stored, kept?.base ?? null].map((text) => parsedBase(text, madeAt)) as [SyncBase, SyncBase];
    // An earlier version of the app has stored one without a time, and has been here last.
    const isOlder = (base.at ?? Number.POSITIVE_INFINITY) < (beside.at ?? 0);
    return kept && isOlder ? { ...kept, base: beside } : { base, untold: [] };
  });
