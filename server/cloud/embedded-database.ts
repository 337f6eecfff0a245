import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { PGlite, types } from "@electric-sql/pglite";
import type { Database, Queries } from "./database.ts";
import { lockFolder } from "./folder-lock.ts";
import { freeBytes } from "./scratch.ts";
import { SYNC_PARAMETERS, SyncedFolder } from "./synced-folder.ts";

/** Twice what the largest push writes, log included. */
const RESERVE = 256_000_000;
/** How PostgreSQL names a full disk. */
const DISK_FULL = "53100";

/** A PostgreSQL inside this process, kept in a folder. It has one connection, so statements wait for one another. */
export async function embeddedDatabase(folder: string): Promise<Database> {
  await mkdir(folder, { recursive: true }).catch(({ message }: Error) => {
    throw new Error(`The data folder cannot be made: ${message}`);
  });
  await requireRoom(folder);
  const unlock = await lockFolder(folder);
  try {
    const engine = await PGlite.create({
      fs: new SyncedFolder(join(folder, "postgres")),
      startParams: [...PGlite.defaultStartParams, ...SYNC_PARAMETERS],
      parsers: { [types.INT8]: Number },
    });
    return {
      async query(sql, values) {
        if (!sql.startsWith("SELECT")) await requireRoom(folder);
        return queriesOf(engine).query(sql, values);
      },
      async transaction(work) {
        await requireRoom(folder);
        return engine.transaction((transaction) => work(queriesOf(transaction)));
      },
      // While one caller's files are written, another's statements run.
      connections: 2,
      disk: { folder, reserve: RESERVE },
      async close() {
        await engine.close();
        await unlock();
      },
    };
  } catch (error) {
    await unlock();
    throw error;
  }
}

/** Keeps writes away from the end of the disk, where the embedded engine does not survive. */
async function requireRoom(folder: string): Promise<void> {
  if ((await freeBytes(folder)) < RESERVE)
    throw Object.assign(new Error(`The disk of ${folder} is full: ${RESERVE / 1e6} MB must be free.`), {
      code: DISK_FULL,
    });
}

function queriesOf(engine: Pick<PGlite, "query">): Queries {
  return {
    async query<Row>(sql: string, values: readonly unknown[] = []) {
      try {
        return (await engine.query<Row>(sql, [...values])).rows;
      } catch (error) {
        // After this error the engine hangs at its next statement, even at the undoing one, and the process with it.
        // What was acknowledged is safe on the disk, so ending is the way that loses nothing.
        if ((error as { code?: string }).code === DISK_FULL) {
          console.error("The disk is full. Free some space and start the server again.");
          process.exit(1);
        }
        throw error;
      }
    },
  };
}
