/**
 * What the devices of an account share of the two databases. Runs in the worker and in the page; the settings that travel
 * along lie elsewhere, and only the page reaches them.
 */
import {
  type MergeView,
  type RecordChange,
  type RecordKey,
  type RecordStamp,
  stampOf,
} from "../model/shared-records.ts";
import { findProjects, readProjectStamps, writeProjects } from "./shared-projects.ts";
import { SHARED_SETTINGS, writeSettingRecords } from "./shared-settings.ts";
import { findStock, readStock, writeStock } from "./shared-stock.ts";
import { STOCK_STORES, type StockStore } from "./workshop-db.ts";

export const readStamps = async (): Promise<Map<RecordKey, RecordStamp>> =>
  new Map([...(await readProjectStamps()), ...(await readStock(stampOf))]);

/** The named records; those that are gone are missing. */
export async function findRecords(keys: readonly RecordKey[]): Promise<Map<RecordKey, unknown>> {
  const [projects, stock] = divided(keys, (key) => key);
  return new Map([
    ...(projects.length ? await findProjects(projects) : []),
    ...(stock.length ? await findStock(stock) : []),
  ]);
}

/** Newer versions of the app may share more than this one knows. What it cannot store it must not see at all. */
export function isKnown(key: RecordKey): boolean {
  const [kind, name] = key.split(":");
  if (kind === "s") return STOCK_STORES.includes(name as StockStore);
  return kind === "p" || kind === "l" || SHARED_SETTINGS.has(key);
}

/** Writes the changes and returns the keys that were written. */
export async function writeRecords(changes: readonly RecordChange[], merged?: MergeView): Promise<RecordKey[]> {
  const [projects, stock] = divided(changes, ({ key }) => key);
  return [
    ...(projects.length ? await writeProjects(projects, merged) : []),
    ...(stock.length ? await writeStock(stock, merged) : []),
  ];
}

/** The same with the settings. */
export async function applyLocal(changes: readonly RecordChange[]): Promise<void> {
  await writeRecords(changes);
  writeSettingRecords(changes);
}

/** What belongs into the database of the projects, and what into that of the workshop. */
function divided<Item>(items: readonly Item[], keyOf: (item: Item) => RecordKey): [Item[], Item[]] {
  const isIn = (...kinds: string[]) => items.filter((item) => kinds.includes(keyOf(item).slice(0, 2)));
  return [isIn("p:", "l:"), isIn("s:").filter((item) => isKnown(keyOf(item)))];
}
