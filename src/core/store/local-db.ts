/** What the databases of this device have in common. */
import type { DBSchema, IDBPDatabase } from "idb";
import { Refusal } from "../model/refusal.ts";
import { MAY_NOT_STORE } from "../platform/key-value.ts";
import { openDatabase } from "./lost-databases.ts";

interface Opening<Schema extends DBSchema> {
  upgrade(db: IDBPDatabase<Schema>): void;
  /** What the person reads while another window keeps an older version open. */
  blocked: string;
  /** What they read when the database cannot be opened at all, in place of its own words. */
  failed?: string;
}

/**
 * The connection makes way by itself when a newer version of the app wants to change the database. Without a `version` it is
 * opened as it is.
 */
export function openLocalDb<Schema extends DBSchema>(
  name: string,
  version: number | undefined,
  { upgrade, blocked, failed }: Opening<Schema>,
): Promise<IDBPDatabase<Schema>> {
  return new Promise((resolve, reject) => {
    openDatabase<Schema>(name, version, {
      upgrade,
      blocked: () => reject(new Refusal(blocked)),
      blocking: (_current, _wanted, event) => (event.target as IDBDatabase).close(),
    }).then(resolve, (cause) => {
      const isForbidden = !globalThis.indexedDB || cause.name === "SecurityError";
      const text = isForbidden ? MAY_NOT_STORE : failed;
      reject(text ? new Refusal(text, { cause }) : cause);
    });
  });
}

/**
 * For every transaction that writes: it is done when the disk has it. Otherwise a power failure could take a record that
 * the sync base already names, which would read as deleted here and delete it on every other device.
 */
export const ON_DISK: IDBTransactionOptions = { durability: "strict" };

/** Gives up what a transaction has written. One that has ended already is left alone. */
export function abort(transaction: { abort(): void }): void {
  try {
    transaction.abort();
  } catch {
    // As above.
  }
}

/** One connection for many uses. When the browser closes it, or it could not be opened, the next use opens it again. */
export function lasting<Db extends EventTarget>(open: () => Promise<Db>): () => Promise<Db> {
  let connection: Promise<Db> | undefined;
  const forget = () => {
    connection = undefined;
  };
  return () => {
    connection ??= open().then(
      (db) => {
        db.addEventListener("close", forget);
        return db;
      },
      (error) => {
        forget();
        throw error;
      },
    );
    return connection;
  };
}

/** Closes the database after its use, whatever comes of it. */
export async function withDatabase<Db extends { close(): void }, Result>(
  opening: Promise<Db>,
  use: (db: Db) => Promise<Result>,
): Promise<Result> {
  const db = await opening;
  try {
    return await use(db);
  } finally {
    db.close();
  }
}
