/**
 * The merge of one device with the server, record by record against the last state they shared. Of that state only the
 * hashes are kept: enough to tell who changed what.
 */
import { hashRecord } from "../../core/model/record-hash.ts";
import type { RecordChange, RecordKey, Records } from "../../core/model/shared-records.ts";

export interface Merge {
  /** What both sides hold afterwards, as hashes: the base of the next merge. */
  readonly resultHashes: Map<RecordKey, string>;
  readonly localChanges: RecordChange[];
  readonly push: RecordChange[];
  /** How many records were changed differently on both sides. */
  readonly conflicts: number;
  /** The server's versions that gave way to the local ones. */
  readonly losers: RecordChange[];
  /** Protected records that the server has another version of. */
  readonly held: ReadonlySet<RecordKey>;
}

/**
 * `remote` holds only what changed on the server since the base, deleted records as undefined. Somebody works on the
 * protected records: neither side of them is touched when the server has another version. A later merge decides.
 */
export function mergeChanges(
  local: Records,
  remote: Records,
  base: ReadonlyMap<RecordKey, string>,
  protectedKeys: ReadonlySet<RecordKey> = new Set(),
): Merge {
  const resultHashes = new Map<RecordKey, string>();
  const localChanges: RecordChange[] = [];
  const push: RecordChange[] = [];
  const losers: RecordChange[] = [];
  const held = new Set<RecordKey>();
  let conflicts = 0;

  for (const key of new Set([...local.keys(), ...remote.keys(), ...base.keys()])) {
    const mine = local.get(key);
    const theirs = remote.get(key);
    const myHash = hashRecord(mine);
    const baseHash = base.get(key) ?? null;
    const theirHash = remote.has(key) ? hashRecord(theirs) : baseHash;

    const isNewThere = theirHash !== baseHash && theirHash !== myHash;
    const isHeld = isNewThere && protectedKeys.has(key);
    const isConflict = isNewThere && !isHeld && myHash !== baseHash;
    const takesMine = isConflict ? winsConflict(mine, theirs) : !isNewThere;
    const hash = isHeld ? baseHash : takesMine ? myHash : theirHash;
    if (hash !== null) resultHashes.set(key, hash);
    if (isHeld) {
      held.add(key);
      continue;
    }
    if (isConflict) conflicts++;
    if (isConflict && takesMine && theirs !== undefined) losers.push({ key, value: theirs });
    if (hash !== myHash) localChanges.push({ key, value: theirs });
    if (hash !== theirHash) push.push({ key, value: mine });
  }
  return { resultHashes, localChanges, push, conflicts, losers, held };
}

/** An edit wins over a deletion, and the later edit over the earlier one. */
function winsConflict(mine: unknown, theirs: unknown): boolean {
  if (mine === undefined) return false;
  return theirs === undefined || recordTime(mine) >= recordTime(theirs);
}

/** When a record was last changed, in milliseconds since 1970; 0 when it doesn't say. */
export function recordTime(value: unknown): number {
  if (typeof value !== "object" || value === null) return 0;
  const { _mod, updatedAt, savedAt, createdAt } = value as Record<string, unknown>;
  const time = _mod ?? updatedAt ?? savedAt ?? createdAt;
  return typeof time === "number" ? time : Date.parse(String(time)) || 0;
}
