import { type DBSchema, type IDBPDatabase, openDB } from "idb";
import type { WorkshopRecords } from "../model/workshop-records.ts";

export const STOCK_STORES = ["spools", "quotes", "prints", "printers"] as const;
export type StockStore = (typeof STOCK_STORES)[number];

export type WorkshopSchema = DBSchema & { [Name in StockStore]: { key: number; value: WorkshopRecords[Name] } };
export type WorkshopDb = IDBPDatabase<WorkshopSchema>;

/** The one way into the workshop's database. Fails with the database's own error. */
export function openStock(): Promise<WorkshopDb> {
  return new Promise((resolve, reject) => {
    openDB<WorkshopSchema>("trelmo-filament", 3, {
      upgrade(db) {
        const missing = STOCK_STORES.filter((name) => !db.objectStoreNames.contains(name));
        for (const name of missing) db.createObjectStore(name, { keyPath: "id", autoIncrement: true });
      },
      blocked: () => reject(new Error("Zavři ostatní okna Zelvornu.")),
      blocking: (_current, _wanted, event) => (event.target as IDBDatabase).close(),
    }).then(resolve, reject);
  });
}
