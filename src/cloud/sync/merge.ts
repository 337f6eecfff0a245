/**
 * The merge of one device with the server, record by record against the last state they shared. Of that state only the
 * hashes are kept: enough to tell who changed what.
 */
import { hashRecord } from "../../core/model/record-hash.ts";
import {
  type RecordChange,
  type RecordKey,
  type RecordStamp,
  type Records,
  recordTime,
  type Stamps,
} from "../../core/model/shared-records.ts";

export interface Merge {
  /** What this device takes over. */
  readonly localChanges: RecordChange[];
  /** The records of this device that the server lacks; those that are gone here are to be deleted there. */
  readonly push: RecordKey[];
  /** The records that were changed differently on both sides. */
  readonly conflicts: RecordKey[];
  /** The server's versions that gave way to the local ones. */
  readonly losers: RecordChange[];
  /** The local edits that gave way to the server's: no other device has seen them. */
  readonly overruled: ReadonlySet<RecordKey>;
  /** Protected records that the server has another version of. */
  readonly held: ReadonlySet<RecordKey>;
}

/**
 * `remote` holds only what changed on the server since the base, deleted records as undefined. Somebody works on the
 * protected records: neither side of them is touched when the server has another version. A later merge decides.
 */
export function mergeChanges(
  local: Stamps,
  remote: Records,
  base: ReadonlyMap<RecordKey, string>,
  protectedKeys: ReadonlySet<RecordKey> = new Set(),
): Merge {
  const localChanges: RecordChange[] = [];
  const push: RecordKey[] = [];
  const losers: RecordChange[] = [];
  const overruled = new Set<RecordKey>();
  const held = new Set<RecordKey>();
  const conflicts: RecordKey[] = [];

  for (const key of new Set([...local.keys(), ...remote.keys(), ...base.keys()])) {
    const mine = local.get(key);
    const theirs = remote.get(key);
    const myHash = mine?.hash ?? null;
    const baseHash = base.get(key) ?? null;
    const theirHash = remote.has(key) ? hashRecord(theirs) : baseHash;

    const isNewThere = theirHash !== baseHash && theirHash !== myHash;
    if (isNewThere && protectedKeys.has(key)) {
      held.add(key);
      continue;
    }
    const isConflict = isNewThere && myHash !== baseHash;
    const takesMine = isConflict ? winsConflict(mine, theirs) : !isNewThere;
    if (!takesMine) localChanges.push({ key, value: theirs });
    else if (myHash !== theirHash) push.push(key);
    if (!isConflict) continue;
    conflicts.push(key);
    if (!takesMine && mine) overruled.add(key);
    if (takesMine && theirs !== undefined) losers.push({ key, value: theirs });
  }
  return { localChanges, push, conflicts, losers, overruled, held };
}

/** An edit wins over a deletion, and the later edit over the earlier one. */
function winsConflict(mine: RecordStamp | undefined, theirs: unknown): boolean {
  if (!mine) return false;
  return theirs === undefined || mine.time >= recordTime(theirs);
}
