/** What the devices of an account have in common, as one flat set of records. */
import { hashRecord } from "./record-hash.ts";

/** Names a record on every device: "p:" project, "l:" library item, "s:store:" workshop row, "x:" setting. */
export type RecordKey = string;
export type Records = ReadonlyMap<RecordKey, unknown>;

/** Joins the records of a backup with those of this device; damaged ones are undefined, and left out. */
export type RestoreRecords = (records: BackedUp) => Promise<void>;
export type BackedUp = AsyncIterable<readonly [RecordKey, unknown]> | Records;

export interface RecordChange {
  readonly key: RecordKey;
  /** Absent for a deleted record. */
  readonly value?: unknown;
  /** When it was last changed, for a setting: those don't say it themselves. */
  readonly time?: number | undefined;
}

/** As much of a record as a merge needs to know. */
export interface RecordStamp {
  readonly hash: string;
  readonly time: number;
}
export type Stamps = ReadonlyMap<RecordKey, RecordStamp>;

/** What another device's changes were merged with. */
export interface MergeView {
  readonly seen: Stamps;
  /** The projects whose model gives way here without any other device having seen it. */
  readonly unsent: ReadonlySet<RecordKey>;
}

/** Whether a stored record is no longer the one that was merged: then it has to be merged again first. */
export const wasEdited = (key: RecordKey, stored: unknown, merged: MergeView | undefined): boolean =>
  merged !== undefined && hashRecord(stored) !== (merged.seen.get(key)?.hash ?? null);

export const stampOf = (record: unknown): RecordStamp => ({ hash: hashRecord(record) ?? "", time: recordTime(record) });

/** When a record was last changed, in milliseconds since 1970; 0 when it doesn't say. */
export function recordTime(value: unknown): number {
  if (typeof value !== "object" || value === null) return 0;
  const { _mod, updatedAt, savedAt, createdAt } = value as Record<string, unknown>;
  const time = _mod ?? updatedAt ?? savedAt ?? createdAt;
  return typeof time === "number" ? time : Date.parse(String(time)) || 0;
}
