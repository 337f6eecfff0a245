import { isRecord } from "../model/checks.ts";
import type { RecordKey } from "../model/shared-records.ts";
import { loadWorkshopSetting } from "./workshop-settings.ts";

/** A list of named entries from the workshop's settings; what is damaged or has no name is left out. */
export function readNamedList<Entry extends { readonly name: string }>(key: RecordKey): Entry[] {
  const stored = loadWorkshopSetting(key);
  return Array.isArray(stored) ? stored.filter((entry) => isRecord(entry) && entry.name) : [];
}

export const isNamed =
  (name: string) =>
  (entry: { readonly name: string }): boolean =>
    entry.name.toLowerCase() === name.toLowerCase();
