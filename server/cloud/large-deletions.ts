/**
 * What is deleted or replaced passes through the database's log once more. In one statement a large account would fill the disk
 * with it, and end the embedded database; between statements the log is cut.
 */
import type { Queries } from "./database.ts";

/** How much goes in one statement, besides the largest record. */
export const PORTION = 32_000_000;
/** From here on a text lies apart from its row. */
const APART = 2000;

/** Empties the records of an account, or the named ones; what becomes of their rows is up to the caller. */
export async function emptyRecords({ query }: Queries, account: string, ids = ""): Promise<void> {
  let emptied: unknown[];
  do {
    emptied = await query(
      `UPDATE zelvorn.records SET blob = '' WHERE account = $1 AND id IN (
         SELECT id FROM (
           SELECT id, sum(octet_length(blob)) OVER (ORDER BY id) - octet_length(blob) AS before FROM zelvorn.records
           WHERE account = $1 AND octet_length(blob) > ${APART} AND ($2 = '' OR id = ANY(string_to_array($2, ',')))
         ) AS listed WHERE before < ${PORTION}
       ) RETURNING 1`,
      [account, ids],
    );
  } while (emptied.length > 0);
}

/** Deletes links or models one by one. */
export async function deleteEach(
  { query }: Queries,
  table: "shares" | "gallery",
  condition: string,
  values: readonly unknown[] = [],
): Promise<void> {
  for (const { id } of await query<{ id: string }>(`SELECT id FROM zelvorn.${table} WHERE ${condition}`, values))
    await query(`DELETE FROM zelvorn.${table} WHERE id = $1`, [id]);
}
