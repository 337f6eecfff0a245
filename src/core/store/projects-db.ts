import type { DBSchema, IDBPDatabase, IDBPTransaction, StoreNames } from "idb";
import { isLost, Refusal } from "../model/refusal.ts";
import type { StoredProject } from "../model/types.ts";
import { abort, ON_DISK, openLocalDb } from "./local-db.ts";

/**
 * `settings` holds all that isn't a project, under keys of several parts: the parts library, the saved versions, and the
 * cards of the lists. With stores of their own, older versions of the app could no longer open the database. For those a
 * project stays one whole record.
 */
interface ProjectsSchema extends DBSchema {
  projects: { key: string; value: StoredProject };
  settings: { key: string | string[]; value: unknown };
}

export type ProjectsDb = IDBPDatabase<ProjectsSchema>;

/** A transaction over both stores. */
export type Writing = IDBPTransaction<ProjectsSchema, typeof BOTH, "readwrite">;
export type Reading = Writing | IDBPTransaction<ProjectsSchema, typeof BOTH, "readonly">;
export const BOTH = ["projects", "settings"] as const;

/** All keys that begin with these parts: a list sorts after everything else. */
export const rangeUnder = (...parts: readonly IDBValidKey[]): IDBKeyRange => IDBKeyRange.bound(parts, [...parts, []]);

/** Where the parts library keeps the item with this id in `settings`. */
export const libraryKey = (id: string): string[] => ["library", id];

const MADE_AT = "madeAt";

/**
 * When this device's databases were made. A browser that finds one damaged puts an empty one in its place without a word;
 * by this time the two can be told apart. Databases of older versions have none.
 */
export const madeAt = (db: ProjectsDb) => db.get("settings", MADE_AT) as Promise<number | undefined>;

/** To be called when another database of this device was made. */
export async function renewMadeAt(): Promise<void> {
  const db = await openProjectsDb();
  await db.put("settings", Date.now(), MADE_AT);
  db.close();
}

/** The one way into the database `nubrix`: whoever opens it first decides its layout. */
export const openProjectsDb = (): Promise<ProjectsDb> =>
  openLocalDb("nubrix", 1, {
    upgrade(db) {
      db.createObjectStore("projects", { keyPath: "id" });
      void db.createObjectStore("settings").put(Date.now(), MADE_AT);
    },
    blocked: "Zavři ostatní karty Zelvornu a načti aplikaci znovu.",
    failed: "Úložiště není dostupné. Zkontroluj oprávnění prohlížeče a volné místo.",
  });

/** When a browser can't say what is wrong with a database, it needn't be lost. */
const MOST_TRIES = 4;

/** Work that a worker does on the databases. When it has lost them, this page gets them back, and then a new worker does it. */
export async function regaining<Result>(work: () => Promise<Result>): Promise<Result> {
  for (let tries = 1; ; tries++) {
    try {
      if (tries > 1) (await openProjectsDb()).close();
      return await work();
    } catch (error) {
      if (!isLost(error) || tries === MOST_TRIES) throw error;
    }
  }
}

type Names = readonly StoreNames<ProjectsSchema>[];

/**
 * One transaction, answered only after its commit; when `work` fails, nothing is written. `work` may wait for requests
 * of its transaction only: the database commits as soon as none is left. An error of the database itself (a full disk,
 * a closed connection) reaches the user as one Czech sentence.
 */
export async function transact<Stores extends Names, Mode extends "readonly" | "readwrite", Result>(
  db: ProjectsDb,
  stores: Stores,
  mode: Mode,
  work: (tx: IDBPTransaction<ProjectsSchema, Stores, Mode>) => Promise<Result>,
): Promise<Result> {
  try {
    const tx = db.transaction(stores, mode, ON_DISK);
    const end = tx.done.catch(() => {});
    try {
      const answer = await work(tx);
      await tx.done;
      return answer;
    } catch (error) {
      abort(tx);
      await end;
      throw error;
    }
  } catch (error) {
    if (!(error instanceof DOMException)) throw error;
    const message = "Změny se nepodařilo uložit. Stáhni zálohu projektu a zkontroluj volné místo.";
    throw new Refusal(message, { cause: error });
  }
}

export const now = (): string => new Date().toISOString();

export const newestFirst = <Time extends string, Entry extends Record<Time, string>>(
  entries: readonly Entry[],
  time: Time,
): Entry[] => entries.toSorted((a, b) => (a[time] < b[time] ? 1 : a[time] > b[time] ? -1 : 0));
