/** The account's records on the server: asking for what has changed, and sending changes in batches. */
import { hashRecord } from "../../core/model/record-hash.ts";
import { PROFILE } from "../../core/model/record-joins.ts";
import { Refusal, type RefusalOptions } from "../../core/model/refusal.ts";
import type { RecordChange, RecordKey } from "../../core/model/shared-records.ts";
import { isKnown } from "../../core/store/account-records.ts";
import { type KeyMaterial, recordId } from "../account/key-material.ts";
import { encodeBase64Url } from "../base64url.ts";
import { api, OUTDATED_SERVER, refusal, TRANSFER_MS } from "../server-request.ts";
import { decryptRecord, encryptRecord } from "./record-blob.ts";
import type { SentBatch, SyncBase } from "./sync-base.ts";

/** Stays below what the server accepts in one request; a larger record travels alone. */
export const BATCH_BYTES = 4_000_000;
const BATCH_RECORDS = 10_000;
/** How much of an account is received at once. What a line that breaks has to begin again is no more, nor what lies in memory. */
export const PART_BYTES = 8_000_000;

const STANDS_STILL: RefusalOptions = { reason: "stands-still" };

/** How many records are decrypted at the same time. */
const TOGETHER = 32;

export interface Fetched {
  readonly rev: number;
  /** Given when this is only a part of the account, and the server has yet to be asked for the next one. */
  readonly begun?: number | undefined;
  /** Deleted records are undefined. */
  readonly changes: Map<RecordKey, unknown>;
  /** When settings were changed. */
  readonly times: ReadonlyMap<RecordKey, number>;
  /** Whether the batch that the base remembers has reached the server. */
  readonly hasArrived: boolean;
}

/**
 * What changed on the server since the base, or undefined when the server was restored from a backup that is older than the base.
 * It comes in parts. A new device takes in one at a time. Where a missing record says something, all are gathered first.
 */
export async function fetchChanges(
  material: KeyMaterial,
  base: SyncBase,
  local: Iterable<RecordKey>,
  partBytes: number,
  isRestored = false,
): Promise<Fetched | undefined> {
  const { newest = base.rev, hashes, sent } = base;
  const ask = async (since: number, question = "") =>
    listed(
      await api(`/records?since=${since}&most=${partBytes}${question}`, {
        token: material.token,
        device: material.device,
        timeout: TRANSFER_MS,
      }),
    );
  // An older revision may be known where the newest isn't: then all that is missing would read as deleted.
  if (newest > base.rev && !(await ask(newest))) return undefined;

  const names = new Map<string, RecordKey>();
  const known = new Set([...local, ...hashes.keys()]);
  for (const key of known) names.set(await recordId(material, key), key);
  // Two workshops' prices can be told apart only by the cards of both.
  const isNew = base.begun !== undefined || (base.rev === 0 && !isRestored && !known.has(PROFILE));
  const changes = new Map<RecordKey, unknown>();
  const times = new Map<RecordKey, number>();
  async function take(sealed: readonly (readonly [id: string, blob: string | null])[]) {
    const records = await Promise.all(
      sealed.map(async ([id, blob]): Promise<[RecordKey | undefined, unknown]> => {
        if (blob === null) return [names.get(id), undefined];
        const { k, v, t } = await decryptRecord(material, id, blob);
        names.set(id, k);
        if (t) times.set(k, t);
        return [k, v];
      }),
    );
    for (const [key, value] of records) if (key !== undefined && isKnown(key)) changes.set(key, value);
  }

  let { rev, begun } = base;
  let isFull = false;
  let hasArrived = false;
  do {
    const data = await ask(rev, `${begun ? `&begun=${begun}` : ""}${sent ? `&batch=${sent.id}` : ""}`);
    if (!data) return undefined;
    const entries = Object.entries(data.changes as Record<string, string | null>);
    for (let start = 0; start < entries.length; start += TOGETHER) await take(entries.slice(start, start + TOGETHER));
    rev = Number(data.rev ?? 0);
    isFull ||= data.full === true;
    hasArrived ||= data.arrived === true;
    // Only a part names the newest revision; older servers send everything at once.
    if (data.newest === undefined) begun = undefined;
    else if (!begun || data.full === true) begun = Number(data.newest);
  } while (begun && (!isNew || newest > base.rev || (isFull && hashes.size > 0)));
  // A listing of all that the server has names no deletions.
  if (isFull && !begun) for (const key of hashes.keys()) if (!changes.has(key)) changes.set(key, undefined);
  return { rev, begun, changes, times, hasArrived };
}

/** What the server has answered; undefined when it was restored. */
function listed(answer: Awaited<ReturnType<typeof api>>) {
  const { status, data } = answer;
  if (status === 401 && data.restored === true) return undefined;
  if (status === 401) {
    throw new Refusal("Synchronizační klíč na serveru neexistuje. Zkontroluj ho, nebo propoj zařízení znovu.", {
      reason: "unknown-account",
    });
  }
  if (status === 404) throw new Refusal(OUTDATED_SERVER, STANDS_STILL);
  if (status !== 200 || typeof data.changes !== "object" || !data.changes) {
    throw refusal(answer, `Server vrátil chybu ${status}.`);
  }
  return data;
}

export interface Batch extends SentBatch {
  readonly put: Record<string, string>;
  readonly del: string[];
  readonly hashes: [RecordKey, string | null][];
  readonly records: Map<RecordKey, unknown>;
}

/** Returns a function that packs the next records into a batch, until there are none left. */
export function packer(material: KeyMaterial, records: AsyncGenerator<RecordChange, void>, batchBytes: number) {
  /** Did not fit into the batch before. */
  let waiting: { id: string; blob: string; change: RecordChange } | undefined;

  async function next(): Promise<typeof waiting> {
    const { value: change, done } = await records.next();
    if (done) return undefined;
    const { key, value, time } = change;
    const id = await recordId(material, key);
    return { id, blob: value === undefined ? "" : await encryptRecord(material, id, key, value, time), change };
  }

  return async (): Promise<Batch | undefined> => {
    const id = encodeBase64Url(crypto.getRandomValues(new Uint8Array(16)));
    const batch: Batch = { id, put: {}, del: [], hashes: [], records: new Map() };
    let size = 0;
    for (let packed = waiting ?? (await next()); packed; packed = await next()) {
      const isFull = size > 0 && size + packed.blob.length > batchBytes;
      // A full account refuses all that comes with a new record, and must still learn what was deleted.
      const isOther = packed.blob ? batch.del.length > 0 : size > 0;
      waiting = isFull || isOther || batch.hashes.length === BATCH_RECORDS ? packed : undefined;
      if (waiting) break;
      if (packed.blob) batch.put[packed.id] = packed.blob;
      else batch.del.push(packed.id);
      const { key, value } = packed.change;
      batch.hashes.push([key, hashRecord(value)]);
      batch.records.set(key, value);
      size += packed.blob.length;
    }
    return batch.hashes.length ? batch : undefined;
  };
}

/** The server's new revision, or undefined when another device wrote since `baseRev`. */
export async function sendBatch(
  { token, device }: KeyMaterial,
  baseRev: number,
  { id, put, del }: Batch,
): Promise<number | undefined> {
  const json = { baseRev, put, del, batch: id };
  const answer = await api("/records", { method: "POST", token, device, json, timeout: TRANSFER_MS });
  const { status, data } = answer;
  if (status === 409) return undefined;
  if (status === 404) throw new Refusal(OUTDATED_SERVER, STANDS_STILL);
  if (status === 413) throw refusal(answer, "Data jsou na synchronizaci příliš velká.", STANDS_STILL);
  if (status !== 200) throw refusal(answer, `Odeslání selhalo (HTTP ${status}).`);
  return Number(data.rev);
}
