import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { PGlite, types } from "@electric-sql/pglite";
import type { Database, Queries } from "./database.ts";
import { lockFolder } from "./folder-lock.ts";
import { freeBytes } from "./scratch.ts";
import { SYNC_PARAMETERS, SyncedFolder } from "./synced-folder.ts";

/** Twice what the largest push writes, log included. */
const RESERVE = 256_000_000;
/** Single statements write little. On a full disk a new device can still log in. */
const LAST_RESERVE = RESERVE / 2;
/** After so much of new log the engine tidies up. */
const TIDY_AFTER = 100_000_000;
/** Else it keeps a gigabyte of old log for later. */
const LOG_PARAMETERS = ["-c", "max_wal_size=64MB"];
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
      startParams: [...PGlite.defaultStartParams, ...SYNC_PARAMETERS, ...LOG_PARAMETERS],
      parsers: { [types.INT8]: Number },
    });
    const tidy = tidier(queriesOf(engine), folder);
    const write = async <Result>(work: () => Promise<Result>, room = RESERVE): Promise<Result> => {
      await requireRoom(folder, room);
      try {
        return await work();
      } finally {
        // What was written stays written, and what was refused has left something behind, too.
        await tidy().catch(({ message }: Error) => console.error("The database could not be tidied up:", message));
      }
    };
    return {
      query<Row>(sql: string, values?: readonly unknown[]) {
        const ask = () => queriesOf(engine).query<Row>(sql, values);
        return sql.startsWith("SELECT") ? ask() : write(ask, LAST_RESERVE);
      },
      transaction: (work) =>
        write(() => engine.transaction((transaction) => work(withShortLog(queriesOf(transaction))))),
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
async function requireRoom(folder: string, room = RESERVE): Promise<void> {
  if ((await freeBytes(folder)) < room)
    throw Object.assign(new Error(`The disk of ${folder} is full: ${room / 1e6} MB must be free.`), {
      code: DISK_FULL,
    });
}

/**
 * A whole PostgreSQL does this in the background. The embedded one never does, and would keep all that was ever written: every
 * earlier state of a record, and the log of it.
 */
function tidier({ query }: Queries, folder: string): () => Promise<void> {
  let tidied = 0;
  return async () => {
    const written = await writtenLog(query);
    if (written < tidied + TIDY_AFTER) return;
    tidied = written;
    // What it looks at for the first time after a checkpoint goes through the log.
    const [{ unseen } = { unseen: 0 }] = await query<{ unseen: number }>(
      "SELECT sum(pg_relation_size(oid) - relallvisible * 8192::bigint)::bigint AS unseen FROM pg_class WHERE relkind IN ('r', 't')",
    );
    const needed = unseen + RESERVE;
    const hasRoom = async () => (await freeBytes(folder)) > needed;
    if (!(await hasRoom())) await query("CHECKPOINT");
    if (await hasRoom()) await query("VACUUM");
    else
      console.error(
        `${Math.ceil(needed / 1e6)} MB must be free on the disk of ${folder}, or what is deleted makes no room for anything new.`,
      );
    await query("CHECKPOINT");
  };
}

/** Cuts the log in the middle of a transaction, too. */
function withShortLog({ query }: Queries): Queries {
  let cut = 0;
  return {
    async query<Row>(sql: string, values?: readonly unknown[]) {
      cut ||= await writtenLog(query);
      const rows = await query<Row>(sql, values);
      const written = await writtenLog(query);
      if (written > cut + TIDY_AFTER / 2) {
        await query("CHECKPOINT");
        cut = written;
      }
      return rows;
    },
  };
}

/** How much log there has ever been. */
async function writtenLog(query: Queries["query"]): Promise<number> {
  const [log] = await query<{ written: number }>(
    "SELECT pg_wal_lsn_diff(pg_current_wal_lsn(), '0/0')::bigint AS written",
  );
  return log?.written ?? 0;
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
