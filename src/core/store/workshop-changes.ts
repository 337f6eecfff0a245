/** Every change of the workshop's records by hand goes through here: sync relies on the ids and times that it gives them. */
import type { IDBPObjectStore } from "idb";
import { Refusal, refusalOf } from "../model/refusal.ts";
import type { RecordKey } from "../model/shared-records.ts";
import type { NewRecord, WorkshopRecords } from "../model/workshop-records.ts";
import { raise } from "../platform/page-events.ts";
import { abort, lasting, ON_DISK } from "./local-db.ts";
import { openProjectsDb } from "./projects-db.ts";
import { findRoom } from "./upkeep.ts";
import type { StockStore, WorkshopDb, WorkshopSchema } from "./workshop-db.ts";

type Written<Name extends StockStore> = WorkshopRecords[Name] | NewRecord<WorkshopRecords[Name]>;

/** One store within a transaction. What is put gets a new `_mod`, and an id when it has none. */
export interface StoreView<Name extends StockStore> {
  /** Returns the record's id. */
  put(record: Written<Name>): Promise<number>;
  add(record: Written<Name>): Promise<number>;
  delete(id: number): Promise<void>;
  get(id: number): Promise<WorkshopRecords[Name] | undefined>;
  getAll(): Promise<WorkshopRecords[Name][]>;
}

const NOT_SAVED = "Změnu ve skladu se nepodařilo uložit. Zkontroluj volné místo v zařízení.";

const projects = lasting(openProjectsDb);
/** The stock shares its room with the projects, and a full disk would answer a small write by clearing them too. */
async function refuseWithoutRoom(): Promise<void> {
  try {
    await findRoom(await projects());
  } catch (cause) {
    throw new Refusal(NOT_SAVED, { cause });
  }
}

/**
 * Changes stores together or not at all, and returns what `change` returns, once that is written. `change` may read a record and
 * put a changed copy, but must wait for nothing else. When it throws, nothing is written. The records that it writes or deletes
 * are added to `keys`.
 */
export async function changeStores<Name extends StockStore, Result>(
  db: WorkshopDb,
  names: readonly Name[],
  change: (stores: { [Each in Name]: StoreView<Each> }) => Promise<Result>,
  keys = new Set<RecordKey>(),
): Promise<Result> {
  await refuseWithoutRoom();
  const transaction = begun(db, names);
  // Its failure is answered below, maybe only after a while.
  transaction.done.catch(() => {});
  const views = Object.fromEntries(
    names.map((name) => {
      const store = transaction.objectStore(name) as unknown as AnyStore;
      return [name, stamping(store, (id) => keys.add(`s:${name}:${id}`))];
    }),
  );
  try {
    const result = await change(views as { [Each in Name]: StoreView<Each> });
    // With its database lost only now, it may be written all the same: tried again, the same purchase would count twice.
    await transaction.done.catch(() => {
      throw new Refusal(NOT_SAVED);
    });
    raise("trelmo-local-change", { keys: [...keys] });
    return result;
  } catch (error) {
    abort(transaction);
    throw refusalOf(error, NOT_SAVED);
  }
}

/** A browser without room closes its databases. */
function begun<Name extends StockStore>(db: WorkshopDb, names: readonly Name[]) {
  try {
    return db.transaction(names, "readwrite", ON_DISK);
  } catch (error) {
    throw refusalOf(error, NOT_SAVED);
  }
}

/** Every record of a store, the oldest id first. */
export const loadAll = <Name extends StockStore>(db: WorkshopDb, name: Name): Promise<WorkshopRecords[Name][]> =>
  db.getAll(name) as Promise<WorkshopRecords[Name][]>;

let lastId = 0;

/** Grows with the clock, so that two devices don't give the same id to different records. */
export function newRecordId(): number {
  lastId = Math.max(lastId + 1, Date.now() * 1000 + Math.floor(Math.random() * 1000));
  return lastId;
}

type AnyStore = IDBPObjectStore<WorkshopSchema, StockStore[], StockStore, "readwrite">;

function stamping(store: AnyStore, onWritten: (id: number) => void): StoreView<StockStore> {
  const write = (act: "put" | "add") => (record: Written<StockStore>) => {
    const written = stamped(record);
    onWritten(written.id);
    return store[act](written);
  };
  return {
    put: write("put"),
    add: write("add"),
    delete(id) {
      onWritten(id);
      return store.delete(id);
    },
    get: (id) => store.get(id),
    getAll: () => store.getAll(),
  };
}

function stamped(record: Written<StockStore>): WorkshopRecords[StockStore] {
  const id = "id" in record ? record.id : undefined;
  return { ...record, id: id ?? newRecordId(), _mod: Date.now() } as WorkshopRecords[StockStore];
}
