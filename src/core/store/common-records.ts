/**
 * Common records: what stands behind the hashes of the sync base, and a few states before that. Against them a join sees what
 * each side has changed. They go by key and hash, so that one of another time is never taken for the right one.
 */
import { isRecord } from "../model/checks.ts";
import { hashRecord } from "../model/record-hash.ts";
import type { RecordKey, Records } from "../model/shared-records.ts";
import { abridged } from "../model/three-way-join.ts";
import { readCard } from "./cards.ts";
import { withDatabase } from "./local-db.ts";
import {
  BOTH,
  openProjectsDb,
  type ProjectsDb,
  type Reading,
  rangeUnder,
  transact,
  type Writing,
} from "./projects-db.ts";
import { upkeep } from "./upkeep.ts";

export interface CommonState {
  readonly hash: string;
  /** Abridged; missing once the record was deleted. */
  readonly record?: unknown;
  /** Grows from state to state. */
  readonly at: number;
}

/** The states of one record: by the earlier ones a server is known that was put back to an older time. */
const MOST_STATES = 8;

/** Earlier versions of the app look for them here. */
const KIND = "agreed";
const placeOf = (key: RecordKey, hash = ""): string[] => [KIND, key, hash];
/** The models of projects that were edited while they came to be in common: the saved versions may lack them. */
const MODEL = "agreedModel";

let lastAt = 0;

/** So many are written at a time: nobody who saves a project waits for thousands. */
const TOGETHER = 100;

/**
 * Notes what is in common now, deleted records as undefined. A device without room for it goes without. `hasRoom` says that it
 * was found a moment ago: the base must not know a record by its hash alone, or a purchase counts twice.
 */
export async function keepCommon(records: Records, hasRoom = false): Promise<void> {
  const all = [...records];
  if (!all.length) return;
  await withDatabase(openProjectsDb(), async (db) => {
    for (let start = 0; start < all.length; start += TOGETHER) {
      const note = async (tx: Writing) => {
        for (const [key, record] of all.slice(start, start + TOGETHER)) await noteState(tx, key, record);
      };
      await (hasRoom ? transact(db, BOTH, "readwrite", note) : upkeep(db, note));
    }
    await keepModels(db, all);
  }).catch(() => {});
}

/** Not with the rest, which must be noted even if a model is too large for the disk. */
async function keepModels(db: ProjectsDb, records: readonly (readonly [RecordKey, unknown])[]): Promise<void> {
  const edited = await transact(db, BOTH, "readonly", async (tx) => {
    const found: [place: string[], model: unknown][] = [];
    for (const [key, record] of records) {
      if (!key.startsWith("p:") || !isRecord(record)) continue;
      const card = await readCard(tx, "projects", key.slice(2));
      const hash = hashRecord(record) ?? "";
      if (card && card.hash !== hash) found.push([[MODEL, key, hash], record.document]);
    }
    return found;
  });
  for (const [place, model] of edited) await upkeep(db, (tx) => tx.objectStore("settings").put(model, place));
}

export const findModel = (key: RecordKey, hash = ""): Promise<unknown> =>
  withDatabase(openProjectsDb(), (db) => db.get("settings", [MODEL, key, hash]));

/** Leaves those that the base names: no merge begins from another one, and they may be large. */
export const forgetModels = (hashes: ReadonlyMap<RecordKey, string>): Promise<void> =>
  withDatabase(openProjectsDb(), async (db) => {
    const places = (await db.getAllKeys("settings", rangeUnder(MODEL))) as string[][];
    const old = places.filter(([, key = "", hash]) => hashes.get(key) !== hash);
    if (!old.length) return;
    await upkeep(db, async (tx) => {
      for (const place of old) await tx.objectStore("settings").delete(place);
    });
  }).catch(() => {});

async function noteState(tx: Writing, key: RecordKey, record: unknown): Promise<void> {
  const settings = tx.objectStore("settings");
  const known = (await settings.getAll(rangeUnder(KIND, key))) as CommonState[];
  const hash = hashRecord(record);
  if (hash === null) {
    for (const { record: _, ...state } of known) await settings.put(state, placeOf(key, state.hash));
    return;
  }
  lastAt = Math.max(lastAt + 1, Date.now(), ...known.map(({ at }) => at + 1));
  await settings.put({ hash, record: abridged(record), at: lastAt } satisfies CommonState, placeOf(key, hash));
  const others = known.filter((state) => state.hash !== hash).sort((a, b) => b.at - a.at);
  for (const state of others.slice(MOST_STATES - 1)) await settings.delete(placeOf(key, state.hash));
}

/** For what was noted when it was sent, and then didn't reach the server. */
export async function forgetCommon(states: Iterable<readonly [RecordKey, string | null]>): Promise<void> {
  const places = Array.from(states, ([key, hash]) => placeOf(key, hash ?? ""));
  await withDatabase(openProjectsDb(), (db) =>
    upkeep(db, async (tx) => {
      for (const place of places) await tx.objectStore("settings").delete(place);
    }),
  ).catch(() => {});
}

/** Whether the record with this hash was in common. */
export const isCommon = async (tx: Reading, key: RecordKey, hash = ""): Promise<boolean> =>
  (await tx.objectStore("settings").getKey(placeOf(key, hash))) !== undefined;

/** The states of these records, the newest first. */
export const findCommon = (keys: readonly RecordKey[]): Promise<Map<RecordKey, CommonState[]>> =>
  withDatabase(openProjectsDb(), async (db) => {
    const found = new Map<RecordKey, CommonState[]>();
    for (const key of keys) {
      const states = (await db.getAll("settings", rangeUnder(KIND, key))) as CommonState[];
      found.set(
        key,
        states.sort((a, b) => b.at - a.at),
      );
    }
    return found;
  });

/** The hashes of all states, by record. */
export const commonHashes = (): Promise<Map<RecordKey, Set<string>>> =>
  withDatabase(openProjectsDb(), async (db) => {
    const hashes = new Map<RecordKey, Set<string>>();
    for (const place of await db.getAllKeys("settings", rangeUnder(KIND))) {
      const [, key = "", hash = ""] = place as string[];
      const known = hashes.get(key);
      if (known) known.add(hash);
      else hashes.set(key, new Set([hash]));
    }
    return hashes;
  });
