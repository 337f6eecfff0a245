import { isRecord } from "../model/checks.ts";
import { readSetting } from "../platform/key-value.ts";

/** A list of named entries from the small settings; what is damaged or has no name is left out. */
export function readNamedList<Entry extends { readonly name: string }>(key: string): Entry[] {
  try {
    const stored: unknown = JSON.parse(readSetting(key) ?? "[]");
    return Array.isArray(stored) ? stored.filter((entry) => isRecord(entry) && entry.name) : [];
  } catch {
    return [];
  }
}

export const isNamed =
  (name: string) =>
  (entry: { readonly name: string }): boolean =>
    entry.name.toLowerCase() === name.toLowerCase();
