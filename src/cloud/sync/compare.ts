/** Who has changed which record since the base, by the hashes alone. Only what both have changed has to be looked at. */
import { hashRecord } from "../../core/model/record-hash.ts";
import type { RecordChange, RecordKey, Records, Stamps } from "../../core/model/shared-records.ts";

export interface Compared {
  /** What this device takes from the server as it is. */
  readonly take: RecordChange[];
  /** What the server gets as it is here; what is gone here is to be deleted there. */
  readonly send: RecordKey[];
  /** What is there on both sides, and was changed differently. */
  readonly join: RecordKey[];
  /** Those that one side has deleted and the other edited: the edit stands. */
  readonly revived: RecordKey[];
  /** Protected records that the server has another version of. */
  readonly held: ReadonlySet<RecordKey>;
}

/**
 * `remote` holds only what changed on the server since the base, deleted records as undefined. Somebody works on the
 * protected records: neither side of them is touched when the server has another version. A later pass decides.
 */
export function compare(
  local: Stamps,
  remote: Records,
  baseHashes: ReadonlyMap<RecordKey, string>,
  protectedKeys: ReadonlySet<RecordKey> = new Set(),
): Compared {
  const take: RecordChange[] = [];
  const send: RecordKey[] = [];
  const join: RecordKey[] = [];
  const revived: RecordKey[] = [];
  const held = new Set<RecordKey>();

  for (const key of new Set([...local.keys(), ...remote.keys(), ...baseHashes.keys()])) {
    const theirs = remote.get(key);
    const myHash = local.get(key)?.hash ?? null;
    const baseHash = baseHashes.get(key) ?? null;
    const theirHash = remote.has(key) ? hashRecord(theirs) : baseHash;
    if (myHash === theirHash) continue;

    const isNewHere = myHash !== baseHash;
    const isNewThere = theirHash !== baseHash;
    if (isNewThere && protectedKeys.has(key)) held.add(key);
    else if (isNewHere && isNewThere && myHash !== null && theirHash !== null) join.push(key);
    else {
      if (isNewHere && isNewThere) revived.push(key);
      const takesTheirs = isNewThere && (theirHash !== null || !isNewHere);
      if (takesTheirs) take.push({ key, value: theirs });
      else send.push(key);
    }
  }
  return { take, send, join, revived, held };
}
