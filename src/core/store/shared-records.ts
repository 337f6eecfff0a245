/**
 * What the devices of an account share of the two databases. Runs in the worker and in the page; the settings that travel
 * along lie elsewhere.
 */
import { hashRecord } from "../model/record-hash.ts";
import type { RecordChange, RecordKey, Records } from "../model/shared-records.ts";
import { withDatabase } from "./local-db.ts";
import { madeAt, openProjectsDb } from "./projects-db.ts";
import { readProjects, writeProjects } from "./shared-projects.ts";
import { SHARED_SETTINGS } from "./shared-settings.ts";
import { readStock, writeStock } from "./shared-stock.ts";
import { STOCK_STORES, type StockStore } from "./workshop-db.ts";

/** Whether a stored record is no longer the one that the change was made for. */
export type WasEdited = (key: RecordKey, stored: unknown) => boolean;

export async function readRecords(): Promise<Map<RecordKey, unknown>> {
  return new Map([...(await readProjects()), ...(await readStock())]);
}

/** Tells from which databases of this device the records come. */
export const readMadeAt = () => withDatabase(openProjectsDb(), madeAt);

/** Newer versions of the app may share more than this one knows. What it cannot store it must not see at all. */
export function isKnown(key: RecordKey): boolean {
  const [kind, name] = key.split(":");
  if (kind === "s") return STOCK_STORES.includes(name as StockStore);
  return kind === "p" || kind === "l" || SHARED_SETTINGS.has(key);
}

/**
 * Writes the changes and returns the keys that were written. With `seen`, a record that is no longer as it was seen is
 * left alone: somebody edited it while the answer of the server was on its way.
 */
export async function writeRecords(changes: readonly RecordChange[], seen?: Records): Promise<RecordKey[]> {
  const wasEdited: WasEdited = (key, stored) => seen !== undefined && hashRecord(stored) !== hashRecord(seen.get(key));
  const projects = changes.filter(({ key }) => key.startsWith("p:") || key.startsWith("l:"));
  const stock = changes.filter(({ key }) => key.startsWith("s:") && isKnown(key));
  return [
    ...(projects.length ? await writeProjects(projects, wasEdited) : []),
    ...(stock.length ? await writeStock(stock, wasEdited) : []),
  ];
}
