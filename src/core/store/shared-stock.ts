/** The workshop's rows as other devices know them: whole, with the time of their last change. */
import { Refusal } from "../model/refusal.ts";
import type { RecordChange, RecordKey } from "../model/shared-records.ts";
import type { WorkshopRecords } from "../model/workshop-records.ts";
import { abort, ON_DISK, withDatabase } from "./local-db.ts";
import type { WasEdited } from "./shared-records.ts";
import { openStock, STOCK_STORES, type StockStore } from "./workshop-db.ts";

export const readStock = () =>
  withDatabase(openStock(), async (db) => {
    const tx = db.transaction(STOCK_STORES);
    const stores = await Promise.all(STOCK_STORES.map((name) => tx.objectStore(name).getAll()));
    return stores.flatMap((rows, index) =>
      rows.map((row): [RecordKey, unknown] => [`s:${STOCK_STORES[index]}:${row.id}`, row]),
    );
  });

export const writeStock = (changes: readonly RecordChange[], wasEdited: WasEdited) =>
  withDatabase(openStock(), async (db) => {
    const tx = db.transaction(STOCK_STORES, "readwrite", ON_DISK);
    const written: RecordKey[] = [];
    async function write() {
      for (const { key, value } of changes) {
        const [, name, id] = key.split(":");
        const store = tx.objectStore(name as StockStore);
        if (wasEdited(key, await store.get(Number(id)))) continue;
        if (value === undefined) await store.delete(Number(id));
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
