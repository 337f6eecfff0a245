/**
 * Browsers write their key-value store late: what was stored in the last seconds is lost with a page that is killed. A copy of
 * the workshop's settings in the database outlives it.
 */
import { isRecord } from "../model/checks.ts";
import { readSetting, removeSetting, writeSetting } from "../platform/key-value.ts";
import { keepWork, keptWork } from "./unfinished-work.ts";

interface Copy {
  readonly changes: number;
  readonly texts: ReadonlyMap<string, string | null>;
}

const PLACE = ["workshop", "settings"] as const;

/** Grows with every change: it tells which of the two copies is the newer one. */
const CHANGES_ENTRY = "trelmo-setting-changes";
const changes = () => Number(readSetting(CHANGES_ENTRY));

let copying: Promise<void> | undefined;

/** To be called with all shared entries once any of them was written; what is changed in one go is copied in one. */
export function copySettings(entries: readonly string[]): Promise<void> {
  writeSetting(CHANGES_ENTRY, String(changes() + 1));
  copying ??= Promise.resolve().then(async () => {
    copying = undefined;
    const texts = new Map(entries.map((entry) => [entry, readSetting(entry)]));
    // Without room for it the settings are as safe as the browser keeps them.
    await keepWork(PLACE, { changes: changes(), texts } satisfies Copy).catch(() => {});
  });
  return copying;
}

/** Brings back what the last page had written and the key-value store has lost. */
export async function recoverSettings(): Promise<void> {
  const copy = await keptWork(PLACE).catch(() => undefined);
  if (!isCopy(copy) || copy.changes <= changes()) return;
  for (const [entry, text] of copy.texts) {
    if (text === null) removeSetting(entry);
    else writeSetting(entry, text);
  }
  writeSetting(CHANGES_ENTRY, String(copy.changes));
}

const isCopy = (stored: unknown): stored is Copy => isRecord(stored) && stored.texts instanceof Map;
