import { notesOf } from "../model/merge-texts.ts";
import { joinByKind, namedRecord, PROFILE } from "../model/record-joins.ts";
import type { RecordKey } from "../model/shared-records.ts";
import { raise } from "../platform/page-events.ts";
import { readSettingRecord } from "./shared-settings.ts";

interface Edit<Value> {
  readonly edited: Value;
  /** The record as the person saw it. */
  readonly shown: unknown;
  readonly stored: unknown;
}

/** What somebody has made of a record since it was shown, with what another window or device has stored meanwhile. */
export function withOtherWindow<Value>(key: RecordKey, { edited, shown, stored }: Edit<Value>): Value {
  const { value, disputes } = joinByKind(key, { common: shown, later: edited, earlier: stored });
  if (disputes.length) {
    raise("zelvorn:merge-notes", notesOf(namedRecord(key, value, readSettingRecord(PROFILE)), disputes));
  }
  return value as Value;
}
