import { tmpdir } from "node:os";
import { Pool, types } from "pg";
import type { Database } from "./database.ts";

/** Below the time that clients wait, so that they get an answer instead of silence. */
const STATEMENT_TIMEOUT = 120_000;

/** A PostgreSQL that runs elsewhere, through a few connections that this machine keeps open. */
export async function existingDatabase(url: string, connections: number): Promise<Database> {
  const pool = new Pool({
    connectionString: url,
    max: connections,
    connectionTimeoutMillis: 15_000,
    statement_timeout: STATEMENT_TIMEOUT,
    idle_in_transaction_session_timeout: STATEMENT_TIMEOUT,
    types: {
      getTypeParser: (type, format) => (type === types.builtins.INT8 ? Number : types.getTypeParser(type, format)),
    },
  });
  // A connection that breaks fails the statement that needs it, and the pool replaces it. The events that tell of it
  // besides would end the process.
  pool.on("error", () => {});
  pool.on("connect", (client) => client.on("error", () => {}));
  try {
    await pool.query("SELECT 1");
  } catch (error) {
    await pool.end();
    throw new Error(`The database of DATABASE_URL does not answer: ${(error as Error).message}`);
  }
  return {
    query: async (sql, values = []) => (await pool.query(sql, [...values])).rows,
    async transaction(work) {
      const client = await pool.connect();
      let broken = false;
      try {
        await client.query("BEGIN");
        const result = await work({ query: async (sql, values = []) => (await client.query(sql, [...values])).rows });
        await client.query("COMMIT");
        return result;
      } catch (error) {
        await client.query("ROLLBACK").catch(() => {
          broken = true;
        });
        throw error;
      } finally {
        client.release(broken);
      }
    },
    connections,
    // The database's own disk is in other hands.
    disk: { folder: tmpdir(), reserve: 0 },
    close: () => pool.end(),
  };
}
