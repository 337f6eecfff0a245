import type { DBSchema, IDBPDatabase } from "idb";
import type { WorkshopRecords } from "../model/workshop-records.ts";
import { openLocalDb } from "./local-db.ts";
import { renewMadeAt } from "./projects-db.ts";

/**
 * A new one needs the next version of the database below, or devices that have it already never get the store. Earlier versions
 * of the app can't open it any more then.
 */
export const STOCK_STORES = ["spools", "quotes", "prints", "printers"] as const;
export type StockStore = (typeof STOCK_STORES)[number];

export type WorkshopSchema = DBSchema & { [Name in StockStore]: { key: number; value: WorkshopRecords[Name] } };
export type WorkshopDb = IDBPDatabase<WorkshopSchema>;

/** The one way into the workshop's database. Fails with the database's own error. */
export async function openStock(): Promise<WorkshopDb> {
  let isNew = false;
  const db = await openLocalDb<WorkshopSchema>("trelmo-filament", 3, {
    upgrade(db) {
      isNew = db.objectStoreNames.length === 0;
      const missing = STOCK_STORES.filter((name) => !db.objectStoreNames.contains(name));
      for (const name of missing) db.createObjectStore(name, { keyPath: "id", autoIncrement: true });
    },
    blocked: "Zavři ostatní okna Zelvornu.",
  });
  if (isNew) await renewMadeAt();
  return db;
}
