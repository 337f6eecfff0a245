/**
 * Records as this device and its account last had them in common, and a few states before that. The sync base names them by
 * their hashes, so that one of another time is never taken for the right one.
 */
import { hashRecord, hashString } from "../model/record-hash.ts";
import type { RecordKey, Records } from "../model/shared-records.ts";
import { abridged } from "../model/three-way-join.ts";
import { withDatabase } from "./local-db.ts";
import { openProjectsDb, type Reading, rangeUnder, type Writing } from "./projects-db.ts";
import { upkeep } from "./upkeep.ts";

export interface AgreedState {
  readonly hash: string;
  /** Abridged; missing once the record was deleted. */
  readonly record?: unknown;
  /** Grows from state to state. */
  readonly at: number;
}

/** The states of one record: by the earlier ones a server is known that was put back to an older time. */
const MOST_STATES = 8;

const placeOf = (key: RecordKey, hash = ""): string[] => ["agreed", key, hash];

let lastAt = 0;

/** So many are written at a time: nobody who saves a project waits for thousands. */
const TOGETHER = 100;

/** Notes what is in common now, deleted records as undefined. A device without room for it goes without. */
export async function keepAgreed(records: Records): Promise<void> {
  const all = [...records];
  if (!all.length) return;
  await withDatabase(openProjectsDb(), async (db) => {
    for (let start = 0; start < all.length; start += TOGETHER) {
      await upkeep(db, async (tx) => {
        for (const [key, record] of all.slice(start, start + TOGETHER)) await noteState(tx, key, record);
      });
    }
  }).catch(() => {});
}

async function noteState(tx: Writing, key: RecordKey, record: unknown): Promise<void> {
  const settings = tx.objectStore("settings");
  const known = (await settings.getAll(rangeUnder("agreed", key))) as AgreedState[];
  const hash = hashRecord(record);
  if (hash === null) {
    for (const { record: _, ...state } of known) await settings.put(state, placeOf(key, state.hash));
    return;
  }
  lastAt = Math.max(lastAt + 1, Date.now());
  await settings.put({ hash, record: abridged(record), at: lastAt } satisfies AgreedState, placeOf(key, hash));
  const others = known.filter((state) => state.hash !== hash).sort((a, b) => b.at - a.at);
  for (const state of others.slice(MOST_STATES - 1)) await settings.delete(placeOf(key, state.hash));
}

/** For what was noted when it was sent, and then didn't reach the server. */
export async function forgetAgreed(states: Iterable<readonly [RecordKey, string | null]>): Promise<void> {
  const places = Array.from(states, ([key, hash]) => placeOf(key, hash ?? ""));
  await withDatabase(openProjectsDb(), (db) =>
    upkeep(db, async (tx) => {
      for (const place of places) await tx.objectStore("settings").delete(place);
    }),
  ).catch(() => {});
}

/** Whether the record with this hash was in common. */
export const isAgreed = async (tx: Reading, key: RecordKey, hash = ""): Promise<boolean> =>
  (await tx.objectStore("settings").getKey(placeOf(key, hash))) !== undefined;

/** The states of these records, the newest first. */
export const findAgreed = (keys: readonly RecordKey[]): Promise<Map<RecordKey, AgreedState[]>> =>
  withDatabase(openProjectsDb(), async (db) => {
    const found = new Map<RecordKey, AgreedState[]>();
    for (const key of keys) {
      const states = (await db.getAll("settings", rangeUnder("agreed", key))) as AgreedState[];
      found.set(
        key,
        states.sort((a, b) => b.at - a.at),
      );
    }
    return found;
  });

/** The hashes of all states, by record. */
export const agreedHashes = (): Promise<Map<RecordKey, Set<string>>> =>
  withDatabase(openProjectsDb(), async (db) => {
    const hashes = new Map<RecordKey, Set<string>>();
    for (const place of await db.getAllKeys("settings", rangeUnder("agreed"))) {
      const [, key = "", hash = ""] = place as string[];
      const known = hashes.get(key);
      if (known) known.add(hash);
      else hashes.set(key, new Set([hash]));
    }
    return hashes;
  });

const NEXT_BASE = "nextSyncBase";

interface NextBase {
  readonly base: string | null;
  /** What the person has yet to be told of the merge that led here. */
  readonly untold: readonly unknown[];
}

/**
 * The page keeps the sync base, and may be closed after other records than the page's own were written. Then the next pass
 * must not begin from the old one, or it would add the same purchase twice.
 */
export async function keepNextBase(kept: string | null, next: NextBase): Promise<void> {
  if (kept === null) return;
  await withDatabase(openProjectsDb(), (db) =>
    upkeep(db, (tx) => tx.objectStore("settings").put({ ...next, after: hashString(kept) }, NEXT_BASE)),
  ).catch(() => {});
}

/** The base that belongs to the records as they are stored, where the page has kept this one. */
export const currentBase = (kept: string | null): Promise<NextBase> =>
  withDatabase(openProjectsDb(), async (db) => {
    const next = (await db.get("settings", NEXT_BASE)) as (NextBase & { after: string }) | undefined;
    return kept !== null && next?.after === hashString(kept) ? next : { base: kept, untold: [] };
  });
