/** The workshop's settings that devices and windows share. Every change by hand goes through here. */
import type { RecordKey } from "../model/shared-records.ts";
import { readStored, writeSetting } from "../platform/key-value.ts";
import { raise } from "../platform/page-events.ts";
import { withOtherWindow } from "./other-window.ts";
import { SHARED_SETTINGS, settingWritten } from "./shared-settings.ts";

/** What the device refused to keep: it lasts as long as the page. */
const unkept = new Map<RecordKey, unknown>();

const entryOf = (key: RecordKey) => SHARED_SETTINGS.get(key) ?? key;

/** Undefined when there is none, or one that cannot be read. */
export function loadWorkshopSetting(key: RecordKey): unknown {
  if (unkept.has(key)) return unkept.get(key);
  return readStored(entryOf(key));
}

/**
 * Stores what was made of a setting since it was `shown`; what another window has stored meanwhile stays. False when the
 * device refuses to keep it; it is in force all the same.
 */
export function saveWorkshopSetting(key: RecordKey, edited: unknown, shown = loadWorkshopSetting(key)): boolean {
  const stored = loadWorkshopSetting(key);
  const value = stored === undefined ? edited : withOtherWindow(key, { edited, shown, stored });
  const isKept = writeSetting(entryOf(key), JSON.stringify(value));
  if (isKept) unkept.delete(key);
  else unkept.set(key, value);
  settingWritten(key, Date.now());
  raise("trelmo-local-change", { keys: [key] });
  return isKept;
}
