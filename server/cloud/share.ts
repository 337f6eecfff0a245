/** Projects that are handed on by a link. The key stands in the link only, so they are as closed as the records. */
import { randomBytes } from "node:crypto";
import { signedIn } from "./account.ts";
import { type Answer, type Call, isBlob, malformed, type Paths, Refusal, readRecord } from "./calls.ts";
import { countAttempt, shareLimit } from "./limits.ts";

const MAX_SHARE = 48_000_000;
const LIFETIME_DAYS = 60;

async function share(call: Call): Promise<Answer> {
  const { database, settings, request, caller } = call;
  const account = await signedIn(call);
  await countAttempt(database, shareLimit(settings), caller);
  const { blob } = await readRecord(request, MAX_SHARE);
  if (!isBlob(blob)) throw malformed();
  const id = randomBytes(16).toString("base64url");
  // Apart from the records: whoever shares a lot must still be able to sync.
  const stored = await database.query(
    `INSERT INTO zelvorn.shares (id, account, blob, expires_at)
     SELECT $1, $2, $3, now() + $4 * interval '1 day'
     FROM (SELECT coalesce(sum(octet_length(blob)), 0) AS bytes FROM zelvorn.shares WHERE account = $2) AS held
     WHERE held.bytes + $5 <= $6
     RETURNING 1`,
    [id, account, blob, LIFETIME_DAYS, blob.length, settings.accountBytes],
  );
  if (stored.length === 0) throw new Refusal(413, "Sdílíš už moc projektů. Počkej, až starší odkazy vyprší.");
  return { status: 201, body: { id } };
}

async function fetchShare({ database, id }: Call): Promise<Answer> {
  const [found] = await database.query<{ blob: string }>(
    "SELECT blob FROM zelvorn.shares WHERE id = $1 AND expires_at > now()",
    [id],
  );
  if (!found) throw new Refusal(404, "Tenhle odkaz už neplatí. Požádej o nový.");
  return { status: 200, body: { blob: found.blob } };
}

export const sharePaths: Paths = { "POST /share": share, "GET /share/:id": fetchShare };
