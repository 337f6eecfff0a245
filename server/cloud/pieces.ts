/** Long texts on their way out, a little at a time, so that a slow reader costs next to nothing. */
import type { Database } from "./database.ts";

/** How much of an answer is held in memory at once when nobody says otherwise. */
export const PIECE = 256_000;

/**
 * A text that never changes once it is written. It is stored as bytes: of a text the database has to read everything
 * that comes before a piece.
 */
export async function* storedPieces({ query }: Database, column: "shares.blob" | "gallery.project", id: string) {
  const [table, name] = column.split(".");
  for (let start = 1, bytes = Buffer.alloc(PIECE); bytes.length === PIECE; start += PIECE) {
    const [row] = await query<{ piece: string }>(
      `SELECT encode(substr(${name}, $2, $3), 'base64') AS piece FROM zelvorn.${table} WHERE id = $1`,
      [id, start, PIECE],
    );
    // Cutting the answer off is safe, ending it early is not.
    if (!row) throw new Error("A text vanished while it was being sent.");
    bytes = Buffer.from(row.piece, "base64");
    yield bytes;
  }
}
