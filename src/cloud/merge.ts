/**
 * The merge of one device with the server, record by record against the last state they shared. Of that state only the
 * hashes are kept: enough to tell who changed what.
 */
import { hashRecord } from "./record-hash.ts";

/** Names a synced record on every device: "p:" project, "l:" library item, "s:store:" workshop row, "x:" setting. */
export type RecordKey = string;
export type Records = ReadonlyMap<RecordKey, unknown>;

export interface RecordChange {
  readonly key: RecordKey;
  /** Absent for a deleted record. */
  readonly value?: unknown;
}

export interface Merge {
  /** What both sides hold afterwards, as hashes: the base of the next merge. */
  readonly resultHashes: Map<RecordKey, string>;
  readonly localChanges: RecordChange[];
  readonly push: RecordChange[];
  /** How many records were changed differently on both sides. */
  readonly conflicts: number;
  /** The server's versions that gave way to the local ones. */
  readonly losers: RecordChange[];
}

/**
 * `remote` holds only what changed on the server since the base, deleted records as undefined. Of a protected record the
 * local version stands, whatever the server says.
 */
export function mergeChanges(
  local: Records,
  remote: Records,
  base: ReadonlyMap<RecordKey, string>,
  protectedKeys: ReadonlySet<RecordKey> = new Set(),
): Merge {
  const merge = { resultHashes: new Map(), localChanges: [], push: [], losers: [] } as Omit<Merge, "conflicts">;
  let conflicts = 0;
  for (const key of new Set([...local.keys(), ...remote.keys(), ...base.keys()])) {
    const mine = local.get(key);
    const theirs = remote.get(key);
    const hashes = {
      mine: hashRecord(mine),
      theirs: remote.has(key) ? hashRecord(theirs) : (base.get(key) ?? null),
      base: base.get(key) ?? null,
    };
    const choice = protectedKeys.has(key) ? "mine" : choose(hashes, mine, theirs);
    if (choice === "mine-after-conflict" || choice === "theirs-after-conflict") conflicts++;
    if (choice === "mine-after-conflict" && theirs !== undefined) merge.losers.push({ key, value: theirs });

    const takesMine = choice.startsWith("mine");
    const picked = takesMine ? mine : theirs;
    const hash = takesMine ? hashes.mine : hashes.theirs;
    if (hash !== null) merge.resultHashes.set(key, hash);
    if (hash !== hashes.mine) merge.localChanges.push({ key, value: picked });
    if (hash !== hashes.theirs) merge.push.push({ key, value: picked });
  }
  return { ...merge, conflicts };
}

type Choice = "mine" | "theirs" | "mine-after-conflict" | "theirs-after-conflict";
type Hashes = Record<"mine" | "theirs" | "base", string | null>;

function choose({ mine, theirs, base }: Hashes, myValue: unknown, theirValue: unknown): Choice {
  if (mine === theirs || theirs === base) return "mine";
  if (mine === base) return "theirs";
  // Changed on both sides: an edit wins over a deletion, then the later edit over the earlier one.
  if (myValue === undefined) return "theirs-after-conflict";
  if (theirValue === undefined) return "mine-after-conflict";
  return recordTime(theirValue) > recordTime(myValue) ? "theirs-after-conflict" : "mine-after-conflict";
}

/** When a record was last changed, in milliseconds since 1970; 0 when it doesn't say. */
export function recordTime(value: unknown): number {
  if (typeof value !== "object" || value === null) return 0;
  const { _mod, updatedAt, savedAt, createdAt } = value as Record<string, unknown>;
  const time = _mod ?? updatedAt ?? savedAt ?? createdAt;
  return typeof time === "number" ? time : Date.parse(String(time)) || 0;
}
