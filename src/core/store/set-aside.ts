/** What one person has on this device, out of the way while the device belongs to somebody else's account. */
import type { DBSchema, IDBPDatabase } from "idb";
import type { RecordKey } from "../model/shared-records.ts";
import { readSetting, removeSetting, writeSetting } from "../platform/key-value.ts";
import { ON_DISK, openLocalDb, withDatabase } from "./local-db.ts";
import { BOTH, openProjectsDb } from "./projects-db.ts";
import { SHARED_SETTINGS, STUDIO_ENTRY } from "./shared-settings.ts";
import { openStock, STOCK_STORES } from "./workshop-db.ts";

interface Part {
  open(): Promise<unknown>;
  readonly stores: readonly string[];
}

const PARTS: readonly Part[] = [
  { open: openProjectsDb, stores: BOTH },
  { open: openStock, stores: STOCK_STORES },
];

/** All keys but the plain names in `settings`, under which lie the settings of the device. */
const keysIn = (store: string) => IDBKeyRange.lowerBound(store === "settings" ? [] : Number.NEGATIVE_INFINITY);

/** With the drafts of documents, which hold customers, the prints that wait to be logged, and what was said about records. */
const SETTINGS = [
  ...SHARED_SETTINGS.values(),
  STUDIO_ENTRY,
  "trelmo-captured-local-v1",
  "trelmo-setting-times",
  "trelmo-merge-notes",
];

interface AsideSchema extends DBSchema {
  rows: { key: IDBValidKey[]; value: unknown };
}

const openAside = () =>
  openLocalDb<AsideSchema>("zelvorn-set-aside", 1, {
    upgrade: (db) => void db.createObjectStore("rows"),
    blocked: "Zavři ostatní okna Zelvornu.",
  });

/** In the place of a part's index. */
const SETTING = "setting";

/** All keys that begin with these parts: a list sorts after everything else. */
const rangeUnder = (...parts: readonly IDBValidKey[]) => IDBKeyRange.bound(parts, [...parts, []]);

const openPart = ({ open }: Part) => open() as Promise<IDBPDatabase>;

/** Whether anybody has something on this device. */
export async function isInUse(): Promise<boolean> {
  if (SETTINGS.some((entry) => readSetting(entry) !== null)) return true;
  for (const part of PARTS) {
    const counts = await withDatabase(openPart(part), (db) =>
      Promise.all(part.stores.map((store) => db.count(store, keysIn(store)))),
    );
    if (counts.some(Boolean)) return true;
  }
  return false;
}

/**
 * Puts everything away under the name of its owner, and names the records that are gone now. Copied first and removed
 * afterwards: if it breaks off, nothing is lost, and it can be done again.
 */
export async function setAside(owner: string): Promise<RecordKey[]> {
  const gone: RecordKey[] = [...SHARED_SETTINGS.keys()];
  await withDatabase(openAside(), async (aside) => {
    for (const [index, part] of PARTS.entries())
      await withDatabase(openPart(part), async (db) => {
        for (const store of part.stores)
          for (const key of await db.getAllKeys(store, keysIn(store))) {
            await aside.put("rows", await db.get(store, key), [owner, index, store, key]);
            gone.push(...recordKey(store, key));
          }
      });
    for (const entry of SETTINGS) await aside.put("rows", readSetting(entry), [owner, SETTING, entry]);
  });
  for (const part of PARTS)
    await withDatabase(openPart(part), async (db) => {
      const tx = db.transaction([...part.stores], "readwrite", ON_DISK);
      for (const store of part.stores) void tx.objectStore(store).delete(keysIn(store));
      await tx.done;
    });
  for (const entry of SETTINGS) removeSetting(entry);
  return gone;
}

/** Brings back what was put away for this owner, and names the records that are there again. */
export const takeBack = (owner: string): Promise<RecordKey[]> =>
  withDatabase(openAside(), async (aside) => {
    const found: RecordKey[] = [];
    for (const [index, part] of PARTS.entries())
      await withDatabase(openPart(part), async (db) => {
        for (const name of await aside.getAllKeys("rows", rangeUnder(owner, index))) {
          const [, , store, key] = name as [string, number, string, IDBValidKey];
          await db.put(store, await aside.get("rows", name), store === "settings" ? key : undefined);
          found.push(...recordKey(store, key));
        }
      });
    for (const entry of SETTINGS) {
      const text = await aside.get("rows", [owner, SETTING, entry]);
      if (typeof text === "string" && writeSetting(entry, text)) found.push(...sharedKey(entry));
    }
    await aside.delete("rows", rangeUnder(owner));
    return found;
  });

const sharedKey = (entry: string): RecordKey[] =>
  [...SHARED_SETTINGS].flatMap(([key, name]) => (name === entry ? [key] : []));

/** None for what isn't shared, such as saved versions. */
function recordKey(store: string, key: IDBValidKey): RecordKey[] {
  if (store === "projects") return [`p:${key}`];
  if (store !== "settings") return [`s:${store}:${key}`];
  const [kind, id] = key as string[];
  return kind === "library" ? [`l:${id}`] : [];
}
