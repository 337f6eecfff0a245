/** What the devices of an account have in common, as one flat set of records. */

/** Names a record on every device: "p:" project, "l:" library item, "s:store:" workshop row, "x:" setting. */
export type RecordKey = string;
export type Records = ReadonlyMap<RecordKey, unknown>;

export interface RecordChange {
  readonly key: RecordKey;
  /** Absent for a deleted record. */
  readonly value?: unknown;
}
