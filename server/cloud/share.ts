/** Projects that are handed on by a link. The key stands in the link only, so they are as closed as the records. */
import { randomBytes } from "node:crypto";
import { requireSpace, signedIn } from "./account.ts";
import { type Answer, anybody, type Call, isBlob, malformed, type Paths, Refusal } from "./calls.ts";
import { shareLimit } from "./limits.ts";
import { storedPieces } from "./pieces.ts";

const LIFETIME_DAYS = 60;

async function share(call: Call): Promise<Answer> {
  const { database, caller, body } = call;
  const { blob } = body;
  if (!isBlob(blob)) throw malformed();
  const id = randomBytes(16).toString("base64url");
  await database.transaction(async (queries) => {
    await requireSpace(queries, call, blob.length);
    await queries.query(
      "INSERT INTO zelvorn.shares (id, account, blob, expires_at) VALUES ($1, $2, convert_to($3, 'UTF8'), now() + $4 * interval '1 day')",
      [id, caller.account, blob, LIFETIME_DAYS],
    );
  });
  return { status: 201, body: { id } };
}

async function fetchShare({ database, id }: Call): Promise<Answer> {
  const found = await database.query("SELECT 1 FROM zelvorn.shares WHERE id = $1 AND expires_at > now()", [id]);
  if (found.length === 0) throw new Refusal(404, "Tenhle odkaz už neplatí. Požádej o nový.");
  return { status: 200, body: blobPieces(database, id) };
}

async function* blobPieces(database: Call["database"], id: string) {
  yield '{"blob":"';
  yield* storedPieces(database, "shares", "blob", id);
  yield '"}';
}

export const sharePaths: Paths = {
  "POST /share": { who: signedIn, limit: shareLimit, body: { bytes: 48_000_000, values: 100 }, answer: share },
  "GET /share/:id": { who: anybody, answer: fetchShare },
};
