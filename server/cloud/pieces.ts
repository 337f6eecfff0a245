/** What strangers fetch, a little at a time, so that a slow reader costs next to nothing. */
import type { Database } from "./database.ts";
import { SMALL } from "./scratch.ts";

/**
 * Something that never changes once it is written. It is stored as bytes: of a long text the database has to read everything
 * that comes before a piece.
 */
export async function* storedPieces({ query }: Database, table: "shares" | "gallery", bytes: string, id: string) {
  for (let start = 1, piece = Buffer.alloc(SMALL); piece.length === SMALL; start += SMALL) {
    const [row] = await query<{ piece: string }>(
      `SELECT encode(substr(${bytes}, $2, $3), 'base64') AS piece FROM zelvorn.${table} WHERE id = $1`,
      [id, start, SMALL],
    );
    // Cutting the answer off is safe, ending it early is not.
    if (!row) throw new Error("What was being sent has vanished.");
    piece = Buffer.from(row.piece, "base64");
    yield piece;
  }
}
