/**
 * The base: what this device and the server had in common last, each record by its hash. It lies beside the rows, because browsers
 * store the settings up to a minute later: from a base older than the rows a join would add the same purchase twice.
 */
import { hashRecord } from "../../core/model/record-hash.ts";
import { isLost, Refusal } from "../../core/model/refusal.ts";
import type { RecordKey, Records, Stamps } from "../../core/model/shared-records.ts";
import { readFields, readSetting, removeSetting } from "../../core/platform/key-value.ts";
import { withDatabase } from "../../core/store/local-db.ts";
import { BOTH, madeAt, openProjectsDb, transact, type Writing } from "../../core/store/projects-db.ts";
import { findRoom, upkeep } from "../../core/store/upkeep.ts";
import type { RecordDispute } from "./both-sides.ts";
import type { Fetched } from "./server-records.ts";

export interface SyncBase {
  /** Whose it is: by that of somebody else all that they lack would read as deleted. */
  readonly account: string;
  /** Names the databases of this device: the empty one that a browser puts in the place of a damaged one would read so, too. */
  readonly madeAt: number | undefined;
  readonly rev: number;
  /** The newest revision of which some hashes are, when `rev` had to stay behind. */
  readonly newest?: number | undefined;
  /** While a new device takes the account over in parts: the revision that the account had at the first of them. */
  readonly begun?: number | undefined;
  readonly hashes: ReadonlyMap<RecordKey, string>;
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

/** From this one everything is merged anew. */
export const emptyBase = ({ account, madeAt }: Pick<SyncBase, "account" | "madeAt">): SyncBase => ({
  account,
  madeAt,
  rev: 0,
  hashes: new Map(),
});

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
  if (!changes.size && rev === base.rev && begun === base.begun) return base;
  const taken = [...changes].filter(([key]) => !left.has(key));
  const hashes = taken.map(([key, value]) => [key, hashRecord(value)] as const);
  const isWhole = taken.length === changes.size;
  return withHashes({ ...reached(base, rev, isWhole), begun: isWhole ? begun : base.begun }, hashes);
}

/** The base at a newer revision. Unless it has all of what lies before, only its hashes go on. */
export const reached = (base: SyncBase, rev: number, isWhole: boolean): SyncBase =>
  isWhole ? { ...base, rev, newest: undefined } : { ...base, newest: rev };

/** `before` is the hash of a record that was yet to be written: as long as it lies there, nothing has given way. */
type Untold = RecordDispute & { readonly before?: string | null };

export interface Kept {
  readonly base: SyncBase;
  /** What the person has yet to be told of the merge that led here. */
  readonly untold?: readonly Untold[] | undefined;
  /** The server's settings that the page has yet to store. Prices in the rows may be in a currency that is among them. */
  readonly settings?: Fetched | undefined;
  /** The server's rows that a merge was about to join with those of this device. */
  readonly theirs?: Records;
  /** What both are once they are stored, joined with this device's own. */
  readonly made?: ReadonlyMap<RecordKey, string | null>;
}

const PLACE = "nextSyncBase";

/** Those that lie there as they are: most passes bring nothing new. */
const known = new WeakSet<SyncBase>();

function refuse(cause: unknown): never {
  // Whoever asked gets the databases back, and it has nothing to do with their room.
  if (isLost(cause)) throw new Error("The browser has taken the database away.", { cause });
  throw new Refusal(
    "Prohlížeč nemá místo na údaje o synchronizaci, změny proto zůstávají jen tady. Uvolni místo v úložišti prohlížeče.",
    { reason: "stands-still", cause },
  );
}

/** For what must not be written unless the base follows: fails without room for it. */
export const findRoomForBase = (): Promise<void> => withDatabase(openProjectsDb(), findRoom).catch(refuse);

/**
 * Notes beside the base what is about to be joined, and what gives way in it. Should the pass end before it keeps its base, the
 * next one would count the same purchase once more, or find both sides alike and have nothing to tell.
 */
export async function announce(
  kept: Kept,
  disputes: readonly RecordDispute[],
  { theirs, made, local }: { theirs: Records; made: Hashes; local: Stamps },
): Promise<void> {
  const coming = disputes.map((dispute) => yetToCome(dispute, local));
  const announced: Kept = {
    ...kept,
    untold: [...(kept.untold ?? []), ...coming],
    theirs: new Map([...(kept.theirs ?? []), ...theirs]),
    made: new Map([...(kept.made ?? []), ...made]),
  };
  known.delete(kept.base);
  await withDatabase(openProjectsDb(), (db) =>
    transact(db, BOTH, "readwrite", (tx) => tx.objectStore("settings").put(announced, PLACE)),
  ).catch(refuse);
}

export const yetToCome = (dispute: RecordDispute, local: Stamps): Untold => ({
  ...dispute,
  before: hashIn(local, dispute),
});

/** What of that has given way. */
export const givenWay = (untold: readonly Untold[], local: Stamps): RecordDispute[] =>
  untold.flatMap(({ before, ...dispute }) => (before === hashIn(local, dispute) ? [] : [dispute]));

const hashIn = (local: Stamps, { key }: RecordDispute): string | null => local.get(key)?.hash ?? null;

/**
 * Keeps the base with the batch that is sent next. Fails without room for it: sent and forgotten, a record would later pass for
 * another device's, and come back after its deletion. `hasRoom` says that it was found a moment ago.
 */
export async function keepBase(
  base: SyncBase,
  { batch, hasRoom, ...unfinished }: { batch?: SentBatch | undefined; hasRoom?: boolean } & Omit<Kept, "base"> = {},
): Promise<void> {
  if (known.has(base) && !batch) return;
  const sent = batch && { id: batch.id, hashes: batch.hashes };
  const kept: Kept = { base: { ...base, sent }, ...unfinished };
  const keep = (tx: Writing) => tx.objectStore("settings").put(kept, PLACE);
  await withDatabase(openProjectsDb(), (db) =>
    hasRoom ? transact(db, BOTH, "readwrite", keep) : upkeep(db, keep),
  ).catch(refuse);
}

export const keptBase = (account: string): Promise<Kept> =>
  withDatabase(openProjectsDb(), async (db) => {
    const kept = (await db.get("settings", PLACE)) as Kept | undefined;
    const now = { account, madeAt: await madeAt(db) };
    if (kept?.base.account !== account || kept.base.madeAt !== now.madeAt) return { base: emptyBase(now) };
    if (!kept.untold && !kept.settings) known.add(kept.base);
    return kept;
  });

/** Earlier versions of the app have it among the settings, and may have been here last. */
export async function adoptBase(account: string): Promise<void> {
  const entry = "trelmo-sync-base";
  if (readSetting(entry) === null) return;
  const { v, rev, hashes, ...stored } = readFields(entry);
  const { base } = await keptBase(account);
  if (v === 2 && stored.madeAt === base.madeAt && Number(rev) > base.rev)
    await keepBase({ ...base, ...stored, rev: Number(rev), hashes: new Map(Object.entries(hashes as object)) });
  removeSetting(entry);
}
