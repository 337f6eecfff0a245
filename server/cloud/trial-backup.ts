import type { Database } from "./database.ts";
import { hashOf } from "./guesses.ts";

/** The tables of an account, with the column that names it. */
const TABLES = { accounts: "token_hash", records: "account", revisions: "account" };

/** Backs one account up; what it returns restores it, as if the server had been put back to this moment. */
export async function backUp(database: Database, token: string): Promise<() => Promise<void>> {
  const account = hashOf(token);
  const copies = new Map<string, string>();
  for (const [table, column] of Object.entries(TABLES)) {
    const [copy] = await database.query<{ rows: string | null }>(
      `SELECT json_agg(t)::text AS rows FROM zelvorn.${table} t WHERE ${column} = $1`,
      [account],
    );
    copies.set(table, copy?.rows ?? "[]");
  }
  return async () => {
    await database.query("DELETE FROM zelvorn.accounts WHERE token_hash = $1", [account]);
    for (const [table, rows] of copies) {
      const columns = `json_populate_recordset(NULL::zelvorn.${table}, $1::json)`;
      await database.query(`INSERT INTO zelvorn.${table} SELECT * FROM ${columns}`, [rows]);
    }
  };
}
