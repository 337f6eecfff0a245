/**
 * What one person has on this device, out of the way while the device belongs to somebody else's account: every row of every
 * database and every setting, but for what `kept-by-device.ts` lists.
 */
import type { DBSchema, IDBPDatabase } from "idb";
import { Refusal } from "../model/refusal.ts";
import type { RecordKey } from "../model/shared-records.ts";
import { DEVICE_SETTINGS, isOfDevice } from "../platform/kept-by-device.ts";
import { readSetting, removeSetting, settingNames, writeSetting } from "../platform/key-value.ts";
import { ON_DISK, openLocalDb, withDatabase } from "./local-db.ts";
import { openDatabase } from "./lost-databases.ts";
import { openProjectsDb, rangeUnder } from "./projects-db.ts";
import { portable } from "./shared-projects.ts";
import { SHARED_SETTINGS, settingRecords } from "./shared-settings.ts";
import { findRoom } from "./upkeep.ts";
import { openStock } from "./workshop-db.ts";

interface AsideSchema extends DBSchema {
  /** By owner, database, store and key; settings by owner, `SETTING` and name. */
  rows: { key: IDBValidKey[]; value: unknown };
}
type AsideDb = IDBPDatabase<AsideSchema>;

/** A row where people have it, and its place once it is put away. */
type Row = readonly [store: string, key: IDBValidKey];
type Place = [owner: string, database: IDBValidKey, ...Row];

const openRows = (name: string, version?: number) =>
  openLocalDb<AsideSchema>(name, version, {
    upgrade: (db) => db.objectStoreNames.contains("rows") || db.createObjectStore("rows"),
    blocked: "Zavři ostatní okna Zelvornu.",
  });
const openAside = () => openRows("zelvorn-put-aside", 1);

/** Earlier versions of the app, to which somebody may go back, would take half of what lies in the other one for all. */
const openEarlier = () => openRows("zelvorn-set-aside");

const SETTING = "setting";

/** Earlier versions wrote these numbers in the place of the databases' names. */
const EARLIER_NAMES = ["nubrix", "trelmo-filament"];

const DEVICE_NAMES: ReadonlySet<string> = new Set(Object.values(DEVICE_SETTINGS));

/** All but those that the device keeps for everybody. */
export const readAccountSettings = (): Map<string, string> =>
  new Map(
    settingNames()
      .filter((name) => !DEVICE_NAMES.has(name))
      .map((name) => [name, readSetting(name) ?? ""]),
  );

export function replaceAccountSettings(settings: ReadonlyMap<string, string>): void {
  for (const name of readAccountSettings().keys()) removeSetting(name);
  for (const entry of settings) writeSetting(...entry);
}

/** Does something with each database in which people have something. */
async function inDatabases(act: (db: IDBPDatabase, name: string) => Promise<unknown>): Promise<void> {
  // Without its stores a database would be made that the app cannot use.
  for (const open of [openProjectsDb, openStock]) (await open()).close();
  for (const { name = "" } of await indexedDB.databases())
    if (!isOfDevice(name)) await withDatabase(openDatabase(name), (db) => act(db, name));
}

/** The record that a row belongs to, also that of its card and its saved versions. None for what isn't shared. */
function recordOf(database: string, store: string, key: IDBValidKey): RecordKey | undefined {
  if (database === "trelmo-filament") return `s:${store}:${key}`;
  if (database !== "nubrix") return undefined;
  if (store === "projects") return `p:${key}`;
  const [kind, first, second] = Array.isArray(key) ? (key as string[]) : [];
  if (kind === "card") return `${first === "projects" ? "p" : "l"}:${second}`;
  if (kind === "versions") return `p:${first}`;
  return kind === "library" ? `l:${first}` : undefined;
}

/** One by one, thousands of rows would take long; all together they may be more than a phone can hold. */
const TOGETHER = 32;
const portions = <Item>(items: readonly Item[]): Item[][] =>
  Array.from({ length: Math.ceil(items.length / TOGETHER) }, (_, at) =>
    items.slice(at * TOGETHER, (at + 1) * TOGETHER),
  );

/** Copies everything to where it waits for its owner, but for one record that `stays`. */
export async function copyAside(owner: string, stays?: RecordKey): Promise<void> {
  // Writing a little on a full disk could clear everything.
  await withDatabase(openProjectsDb(), findRoom);
  await withDatabase(openAside(), async (aside) => {
    await inDatabases(async (db, name) => {
      for (const some of portions(await accountRows(db, name, stays))) {
        const values = await Promise.all(some.map(([store, key]) => db.get(store, key)));
        const tx = aside.transaction("rows", "readwrite", ON_DISK);
        for (const [at, row] of some.entries()) void tx.store.put(values[at], [owner, name, ...row]);
        await tx.done;
      }
    });
    const tx = aside.transaction("rows", "readwrite", ON_DISK);
    for (const [name, text] of readAccountSettings()) void tx.store.put(text, [owner, SETTING, name]);
    await tx.done;
  });
}

/** Removes what is here, but for one record that `stays`. */
export async function clearAccount(stays?: RecordKey): Promise<void> {
  await inDatabases(async (db, name) => {
    const rows = await accountRows(db, name, stays);
    if (!rows.length) return;
    const tx = db.transaction([...db.objectStoreNames], "readwrite", ON_DISK);
    for (const [store, key] of rows) void tx.objectStore(store).delete(key);
    await tx.done;
  });
  replaceAccountSettings(new Map());
}

async function accountRows(db: IDBPDatabase, name: string, stays: RecordKey | undefined): Promise<Row[]> {
  const rows: Row[] = [];
  for (const store of db.objectStoreNames) for (const key of await db.getAllKeys(store)) rows.push([store, key]);
  return rows.filter((row) => !isOfDevice(name, ...row) && (!stays || recordOf(name, ...row) !== stays));
}

/** Copies back what waits for this owner. */
export async function copyBack(owner: string): Promise<void> {
  for (const open of [openAside, openEarlier]) await withDatabase(open(), (aside) => copyFrom(aside, owner));
}

/** To be called once all of it is here. */
export async function forgetAside(owner: string): Promise<void> {
  for (const open of [openAside, openEarlier])
    await withDatabase(open(), (aside) => aside.delete("rows", rangeUnder(owner)));
}

/** Whether something waits for this owner. */
export const isAside = (owner: string): Promise<boolean> =>
  withDatabase(openAside(), async (aside) => (await aside.count("rows", rangeUnder(owner))) > 0);

/**
 * Copies what was put away for this owner to where there is nothing yet: all of it, or what belongs to shared records. Never a
 * printer's key: whoever comes has only said the same name.
 */
export const bringAlong = (owner: string, isWhole: boolean): Promise<void> =>
  withDatabase(openAside(), (aside) =>
    copyFrom(aside, owner, (...row) => (isWhole ? row[0] !== "trelmo-secrets" : recordOf(...row) !== undefined)),
  );

async function copyFrom(
  aside: AsideDb,
  owner: string,
  isWanted: (database: string, ...row: Row) => boolean = () => true,
): Promise<void> {
  // First of all it must be known again whose all this is, so the settings come together or not at all.
  const places = (await aside.getAllKeys("rows", rangeUnder(owner, SETTING))) as Place[];
  const texts = await Promise.all(places.map((place) => aside.get("rows", place)));
  const written: string[] = [];
  for (const [at, [, , name]] of places.entries()) {
    const text = texts[at];
    if (typeof text !== "string" || !isWanted(SETTING, "", name) || readSetting(name) !== null) continue;
    written.push(name);
    if (writeSetting(name, text)) continue;
    for (const each of written) removeSetting(each);
    throw new Refusal("Prohlížeč nemá místo na tvoje nastavení. Uvolni ho v úložišti.");
  }
  await inDatabases(async (db, name) => {
    for (const some of portions(await placesOf(aside, owner, name))) {
      const values = await Promise.all(some.map((place) => aside.get("rows", place)));
      const tx = db.transaction([...db.objectStoreNames], "readwrite", ON_DISK);
      for (const [at, [, , store, key]] of some.entries()) {
        if (!db.objectStoreNames.contains(store) || !isWanted(name, store, key)) continue;
        if ((await tx.objectStore(store).getKey(key)) === undefined)
          void tx.objectStore(store).put(values[at], tx.objectStore(store).keyPath === null ? key : undefined);
      }
      await tx.done;
    }
  });
}

/** Of the shared records that were put away for this owner those that are wanted, as other devices know them. */
export const findAside = (owner: string, isWanted: (key: RecordKey) => boolean): Promise<Map<RecordKey, unknown>> =>
  withDatabase(openAside(), async (aside) => {
    const found = new Map<RecordKey, unknown>();
    for (const place of (await aside.getAllKeys("rows", rangeUnder(owner))) as Place[]) {
      const [, name, store, key] = place;
      const record = name === SETTING ? settingOf(store) : recordOf(String(name), store, key);
      const isPart = Array.isArray(key) && key[0] !== "library";
      if (!record || isPart || !isWanted(record)) continue;
      const value = await aside.get("rows", place);
      const [entry] = name === SETTING ? settingRecords(new Map([[record, value as string]])) : [];
      const shared = name === SETTING ? entry?.[1] : portable(value as object);
      if (shared !== undefined) found.set(record, shared);
    }
    return found;
  });

const settingOf = (entry: string): RecordKey | undefined =>
  [...SHARED_SETTINGS].find(([, name]) => name === entry)?.[0];

async function placesOf(aside: AsideDb, owner: string, database: string): Promise<Place[]> {
  const names = [database, EARLIER_NAMES.indexOf(database)];
  const places = await Promise.all(names.map((name) => aside.getAllKeys("rows", rangeUnder(owner, name))));
  return places.flat() as Place[];
}
