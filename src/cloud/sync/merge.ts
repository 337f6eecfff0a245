/**
 * The merge of one device with the server, record by record against the last state they shared. By its hashes it is known
 * who has changed what; only what both have changed has to be looked at.
 */
import { hashRecord } from "../../core/model/record-hash.ts";
import type { RecordChange, RecordKey, Records, Stamps } from "../../core/model/shared-records.ts";

export interface Merge {
  /** What this device takes over. */
  readonly localChanges: RecordChange[];
  /** The records of this device that the server lacks; those that are gone here are to be deleted there. */
  readonly push: RecordKey[];
  /** The records that are there on both sides and were changed differently. */
  readonly both: RecordKey[];
  /** Those that one side has deleted and the other edited: the edit stands. */
  readonly revived: RecordKey[];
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
  const both: RecordKey[] = [];
  const revived: RecordKey[] = [];
  const held = new Set<RecordKey>();

  for (const key of new Set([...local.keys(), ...remote.keys(), ...base.keys()])) {
    const theirs = remote.get(key);
    const myHash = local.get(key)?.hash ?? null;
    const baseHash = base.get(key) ?? null;
    const theirHash = remote.has(key) ? hashRecord(theirs) : baseHash;
    if (myHash === theirHash) continue;

    const isNewHere = myHash !== baseHash;
    const isNewThere = theirHash !== baseHash;
    if (isNewThere && protectedKeys.has(key)) held.add(key);
    else if (isNewHere && isNewThere && myHash !== null && theirHash !== null) both.push(key);
    else {
      if (isNewHere && isNewThere) revived.push(key);
      const takesTheirs = isNewThere && (theirHash !== null || !isNewHere);
      if (takesTheirs) localChanges.push({ key, value: theirs });
      else push.push(key);
    }
  }
  return { localChanges, push, both, revived, held };
}
