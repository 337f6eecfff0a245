import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { PGlite, types } from "@electric-sql/pglite";
import type { Database } from "./database.ts";
import { lockFolder } from "./folder-lock.ts";

/** A PostgreSQL inside this process, kept in a folder. It has one connection, so statements wait for one another. */
export async function embeddedDatabase(folder: string): Promise<Database> {
  await mkdir(folder, { recursive: true });
  const unlock = await lockFolder(folder);
  const engine = await PGlite.create({
    dataDir: join(folder, "postgres"),
    parsers: { [types.INT8]: Number },
  }).catch(async (error) => {
    await unlock();
    throw error;
  });
  return {
    query: async <Row>(sql: string, values: readonly unknown[] = []) =>
      (await engine.query<Row>(sql, [...values])).rows,
    transaction: (work) =>
      engine.transaction((transaction) =>
        work({
          query: async <Row>(sql: string, values: readonly unknown[] = []) =>
            (await transaction.query<Row>(sql, [...values])).rows,
        }),
      ),
    async close() {
      await engine.close();
      await unlock();
    },
  };
}
