/** The workshop's rows as other devices know them: whole, with the time of their last change. */
import { Refusal } from "../model/refusal.ts";
import { type MergeView, type RecordChange, type RecordKey, wasEdited } from "../model/shared-records.ts";
import type { WorkshopRecords } from "../model/workshop-records.ts";
import { abort, ON_DISK, withDatabase } from "./local-db.ts";
import { openStock, STOCK_STORES, type StockStore } from "./workshop-db.ts";

export const readStock = <As>(as: (record: unknown) => As) =>
  withDatabase(openStock(), async (db) => {
    const tx = db.transaction(STOCK_STORES);
    const stores = await Promise.all(STOCK_STORES.map((name) => tx.objectStore(name).getAll()));
    return stores.flatMap((rows, index) =>
      rows.map((row): [RecordKey, As] => [`s:${STOCK_STORES[index]}:${row.id}`, as(row)]),
    );
  });

export const findStock = (keys: readonly RecordKey[]) =>
  withDatabase(openStock(), async (db) => {
    const tx = db.transaction(STOCK_STORES);
    const rows = await Promise.all(keys.map((key) => tx.objectStore(storeOf(key)).get(idOf(key))));
    return keys.map((key, index): [RecordKey, unknown] => [key, rows[index]]);
  });

const storeOf = (key: RecordKey) => key.split(":")[1] as StockStore;
const idOf = (key: RecordKey) => Number(key.split(":")[2]);

export const writeStock = (changes: readonly RecordChange[], merged: MergeView | undefined) =>
  withDatabase(openStock(), async (db) => {
    const tx = db.transaction(STOCK_STORES, "readwrite", ON_DISK);
    const written: RecordKey[] = [];
    async function write() {
      for (const { key, value } of changes) {
        const store = tx.objectStore(storeOf(key));
        if (wasEdited(key, await store.get(idOf(key)), merged)) continue;
        if (value === undefined) await store.delete(idOf(key));
        else await store.put(value as WorkshopRecords[StockStore]);
        written.push(key);
      }
    }
    try {
      await Promise.all([write(), tx.done]);
    } catch (cause) {
      abort(tx);
      await tx.done.catch(() => {});
      throw new Refusal("Zápis synchronizace selhal.", { cause });
    }
    return written;
  });
