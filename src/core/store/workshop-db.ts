import { type DBSchema, type IDBPDatabase, openDB } from "idb";

export const STOCK_STORES = ["spools", "quotes", "prints", "printers"] as const;
export type StockStore = (typeof STOCK_STORES)[number];

/** Every workshop record: `id` is unique across the user's devices, `_mod` the time of its last change by hand. */
export interface StockRecord {
  id: number;
  _mod?: number;
}

type WorkshopSchema = DBSchema & Record<StockStore, { key: number; value: StockRecord }>;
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
