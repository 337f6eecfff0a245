/**
 * The heavy part of a sync pass: reading every record, encrypting, comparing. It runs in a worker, so that the page only
 * passes texts on. The three steps are taken in turn; the page decides before each whether the pass may go on.
 */

import { hashRecord } from "../../core/model/record-hash.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { RecordChange, RecordKey, Records } from "../../core/model/shared-records.ts";
import { keepLosingVersions } from "../../core/store/shared-projects.ts";
import { isKnown, readMadeAt, readRecords, writeRecords } from "../../core/store/shared-records.ts";
import { type SettingTexts, settingRecords } from "../../core/store/shared-settings.ts";
import { type KeyMaterial, keyMaterial, recordId } from "../account/key-material.ts";
import { api, OUTDATED_SERVER, refusal, TRANSFER_MS } from "../server-request.ts";
import { type Merge, mergeChanges } from "./merge.ts";
import { decryptRecord, encryptRecord } from "./record-blob.ts";

export interface DeviceState {
  key: string;
  /** The stored merge base, as text. */
  base: string | null;
  settings: SettingTexts;
}

export interface Merged {
  /** How many records of this device the merge changes. */
  changes: number;
  /** Those already written; a record that was edited meanwhile is missing. */
  written: RecordKey[];
  /** Those that only the page can write. */
  settings: RecordChange[];
  conflicts: number;
}

export interface Pushed {
  /** False when another device wrote in between: the pass begins again from the new base. */
  accepted: boolean;
  base: string;
  rev: number;
  sent: number;
}

export interface SyncWork {
  /** Reads this device and asks the server what has changed. Writes nothing. */
  look(device: DeviceState): Promise<void>;
  /** Merges the two and writes this device's share. */
  merge(protectedKeys: readonly RecordKey[]): Promise<Merged>;
  /** Sends the server its share. */
  push(): Promise<Pushed>;
}

/** Stays below what the server accepts in one request; a larger record travels alone. */
const BATCH_BYTES = 4_000_000;

/** How many records are decrypted at the same time. */
const TOGETHER = 32;

export function createSyncWork(batchBytes = BATCH_BYTES): SyncWork {
  let seen: { material: KeyMaterial; base: SyncBase; local: Records; remote: Fetched } | undefined;
  let merge: Merge | undefined;

  return {
    async look({ key, base: baseText, settings }) {
      seen = merge = undefined;
      const material = await keyMaterial(key);
      const local = new Map([...(await readRecords()), ...settingRecords(settings)]);
      const base = parsedBase(baseText, await readMadeAt());
      const remote = await fetchChanges(material, base.rev, new Set([...local.keys(), ...base.hashes.keys()]));
      if (remote.full) {
        for (const known of base.hashes.keys()) if (!remote.changes.has(known)) remote.changes.set(known, undefined);
      }
      // Hashed now, so that the merge takes a moment: it must not fall behind what the page says is being edited.
      for (const record of [...local.values(), ...remote.changes.values()]) hashRecord(record);
      seen = { material, base, local, remote };
    },

    async merge(protectedKeys) {
      const { local, remote, base } = given(seen);
      merge = mergeChanges(local, remote.changes, base.hashes, new Set(protectedKeys));
      const settings = merge.localChanges.filter(({ key }) => key.startsWith("x:"));
      const written = await writeRecords(merge.localChanges, local);
      const changes = merge.localChanges.length;
      if (written.length + settings.length === changes) await keepLosingVersions(merge.losers);
      return { changes, written, settings, conflicts: merge.conflicts };
    },

    async push() {
      const { material, base, remote } = given(seen);
      const { push, resultHashes, held } = given(merge);
      seen = merge = undefined;
      const rev = await pushChanges(material, remote.rev, push, batchBytes);
      const accepted = rev !== null;
      const hashes = accepted ? resultHashes : caughtUp(base, remote, held);
      // From an older revision the server repeats its changes, also those that were held back.
      const sharedRev = held.size ? base.rev : (rev ?? remote.rev);
      return {
        accepted,
        base: baseText({ ...base, rev: sharedRev, hashes }),
        rev: rev ?? remote.rev,
        sent: accepted ? push.length : 0,
      };
    },
  };
}

function given<T>(value: T | undefined): T {
  if (value === undefined) throw new Refusal("Synchronizace nezačala.");
  return value;
}

/** The last state that this device and the server shared. */
interface SyncBase {
  rev: number;
  hashes: ReadonlyMap<RecordKey, string>;
  /** Names the databases of this device. */
  madeAt: number | undefined;
}

const baseText = ({ rev, hashes, madeAt }: SyncBase): string =>
  JSON.stringify({ v: 2, rev, hashes: Object.fromEntries(hashes), madeAt });

/**
 * Anything unreadable is the empty base, from which everything is merged anew. So is the base of another database: the
 * empty one that a browser puts in the place of a damaged one must not read as if everything had been deleted here.
 */
function parsedBase(text: string | null, madeAt: number | undefined): SyncBase {
  try {
    const base = JSON.parse(text ?? "");
    if (base.v === 2 && base.madeAt === madeAt) {
      return { rev: base.rev, hashes: new Map(Object.entries(base.hashes)), madeAt };
    }
  } catch {
    // As below.
  }
  return { rev: 0, hashes: new Map(), madeAt };
}

/** The base after a refused push: what this device has received, but none of what it wanted to send. */
function caughtUp(base: SyncBase, remote: Fetched, held: ReadonlySet<RecordKey>): ReadonlyMap<RecordKey, string> {
  const hashes = new Map(base.hashes);
  for (const [key, value] of remote.changes) {
    if (held.has(key)) continue;
    const hash = hashRecord(value);
    if (hash === null) hashes.delete(key);
    else hashes.set(key, hash);
  }
  return hashes;
}

interface Fetched {
  rev: number;
  /** Deleted records are undefined. */
  changes: Map<RecordKey, unknown>;
  /** Whether the server listed all it has, not only what changed. */
  full: boolean;
}

async function fetchChanges(material: KeyMaterial, since: number, known: ReadonlySet<RecordKey>): Promise<Fetched> {
  const answer = await api(`/records?since=${since}`, { token: material.token, timeout: TRANSFER_MS });
  const { status, data } = answer;
  if (status === 401) {
    throw new Refusal("Synchronizační klíč na serveru neexistuje. Zkontroluj ho, nebo propoj zařízení znovu.");
  }
  if (status === 404) throw new Refusal(OUTDATED_SERVER);
  if (status !== 200 || typeof data.changes !== "object" || !data.changes) {
    throw refusal(answer, `Server vrátil chybu ${status}.`);
  }

  const names = new Map<string, RecordKey>();
  for (const key of known) names.set(await recordId(material, key), key);
  const changes = new Map<RecordKey, unknown>();
  const entries = Object.entries(data.changes as Record<string, string | null>);
  for (let start = 0; start < entries.length; start += TOGETHER) {
    const records = await Promise.all(
      entries.slice(start, start + TOGETHER).map(async ([id, blob]): Promise<[RecordKey | undefined, unknown]> => {
        if (blob === null) return [names.get(id), undefined];
        const { k, v } = await decryptRecord(material, id, blob);
        return [k, v];
      }),
    );
    for (const [key, value] of records) if (key !== undefined && isKnown(key)) changes.set(key, value);
  }
  return { rev: Number(data.rev ?? 0), changes, full: data.full === true };
}

/** The server's new revision, or null when another device wrote since `baseRev`. Accepted batches stay accepted. */
async function pushChanges(
  material: KeyMaterial,
  baseRev: number,
  changes: readonly RecordChange[],
  batchBytes: number,
): Promise<number | null> {
  let rev = baseRev;
  let batch = emptyBatch();

  async function send(): Promise<boolean> {
    const { put, del } = batch;
    batch = emptyBatch();
    if (!del.length && !Object.keys(put).length) return true;
    const json = { baseRev: rev, put, del };
    const answer = await api("/records", { method: "POST", token: material.token, json, timeout: TRANSFER_MS });
    const { status, data } = answer;
    if (status === 409) return false;
    if (status === 404) throw new Refusal(OUTDATED_SERVER);
    if (status === 413) throw refusal(answer, "Data jsou na synchronizaci příliš velká.");
    if (status !== 200) throw refusal(answer, `Odeslání selhalo (HTTP ${status}).`);
    rev = Number(data.rev);
    return true;
  }

  for (const { key, value } of changes) {
    const id = await recordId(material, key);
    if (value === undefined) {
      batch.del.push(id);
      continue;
    }
    const blob = await encryptRecord(material, id, key, value);
    if (batch.size && batch.size + blob.length > batchBytes && !(await send())) return null;
    batch.put[id] = blob;
    batch.size += blob.length;
  }
  return (await send()) ? rev : null;
}

const emptyBatch = () => ({ put: {} as Record<string, string>, del: [] as string[], size: 0 });
