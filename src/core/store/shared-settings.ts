/** The few settings that travel with the account. They lie in the page's key-value store, which a worker cannot read. */

import { PAPERS } from "../model/papers.ts";
import {
  CUSTOMERS,
  DOCUMENT_NUMBERS,
  EXTRAS,
  joinByKind,
  PROFILE,
  QUOTE_DESIGN,
  type SettingKey,
} from "../model/record-joins.ts";
import { Refusal } from "../model/refusal.ts";
import type { RecordChange, RecordKey } from "../model/shared-records.ts";
import { readFields, readSetting, removeSetting, writeSetting } from "../platform/key-value.ts";
import { copySettings } from "./settings-copy.ts";

/** The entry with the workshop's card. */
export const PROFILE_ENTRY = "trelmo-print-profile";
/** The highest numbers of documents that the account's devices have given out. */
export const DOCUMENT_NUMBERS_ENTRY = "trelmo-document-numbers";
/** Which documents have them. */
export const PAPERS_ENTRY = "trelmo-papers";

/** The drafts of documents, which stay on their device. */
export const STUDIO_ENTRY = "trelmo-quote-studio-v1";

/** Record key → entry of the key-value store. */
export const SHARED_SETTINGS: ReadonlyMap<RecordKey, string> = new Map(
  Object.entries({
    [PROFILE]: PROFILE_ENTRY,
    [QUOTE_DESIGN]: "trelmo-quote-design",
    [DOCUMENT_NUMBERS]: DOCUMENT_NUMBERS_ENTRY,
    [PAPERS]: PAPERS_ENTRY,
    [EXTRAS]: "trelmo-extras",
    [CUSTOMERS]: "trelmo-customers",
  } satisfies Record<SettingKey, string>),
);

/** The entries as stored, by record key; null for a missing one. */
export type SettingTexts = ReadonlyMap<RecordKey, string | null>;

export const readSettingTexts = (): SettingTexts =>
  new Map(Array.from(SHARED_SETTINGS, ([key, entry]) => [key, readSetting(entry)]));

/** The settings as records. An entry that is not JSON is none. */
export function settingRecords(texts: SettingTexts): [RecordKey, unknown][] {
  return [...texts].flatMap(([key, text]): [RecordKey, unknown][] => {
    try {
      return text ? [[key, JSON.parse(text)]] : [];
    } catch {
      return [];
    }
  });
}

/** One of them as it is stored. */
export const readSettingRecord = (key: RecordKey): unknown =>
  settingRecords(new Map([[key, readSetting(SHARED_SETTINGS.get(key) ?? key)]]))[0]?.[1];

/** When each setting was last changed, on this device or another one; settings don't say it themselves. */
export type SettingTimes = Readonly<Record<RecordKey, number>>;

const TIMES_ENTRY = "trelmo-setting-times";

export const readSettingTimes = () => readFields(TIMES_ENTRY) as SettingTimes;

/** To be called once a setting was written. */
export function settingWritten(key: RecordKey, time: number): void {
  writeSetting(TIMES_ENTRY, JSON.stringify({ ...readSettingTimes(), [key]: time }));
  void copySettings([...SHARED_SETTINGS.values(), TIMES_ENTRY]);
}

/**
 * Stores the changed settings and returns the keys written: none when one of them is no longer as it was `seen`. The others would
 * be merged a second time with it.
 */
export function writeSettingRecords(changes: readonly RecordChange[], seen?: SettingTexts): RecordKey[] {
  const isEdited = ({ key }: RecordChange) => readSetting(SHARED_SETTINGS.get(key) ?? key) !== seen?.get(key);
  if (seen && changes.some(isEdited)) return [];
  const written: RecordKey[] = [];
  for (const { key, value, time = Date.now() } of changes) {
    const entry = SHARED_SETTINGS.get(key);
    if (!entry) continue;
    if (value === undefined) removeSetting(entry);
    else store(entry, JSON.stringify(withGiven(key, value)));
    settingWritten(key, time);
    written.push(key);
  }
  return written;
}

/** Numbers that were given out stay so, also when an older state comes back from a backup. */
function withGiven(key: RecordKey, value: unknown): unknown {
  if (key !== DOCUMENT_NUMBERS && key !== PAPERS) return value;
  return joinByKind(key, { common: undefined, later: value, earlier: readSettingRecord(key) }).value;
}

/** A setting that is lost here would look like an edit of this device, and undo the other one's everywhere. */
function store(entry: string, text: string): void {
  writeSetting(entry, text);
  if (readSetting(entry) !== text)
    throw new Refusal("Prohlížeč nedovolil uložit nastavení z druhého zařízení. Uvolni místo.");
}
