/** Accounts: making one, recognising one by its token, deleting one. */
import { createHash } from "node:crypto";
import { type Answer, type Call, malformed, type Paths, Refusal, readRecord } from "./calls.ts";
import { countAttempt, loginLimits, refuseAbove } from "./limits.ts";

/** Letters and digits in the groups that the app writes; the server never needs to know more of a token's form. */
export const TOKEN = /^KX(-[A-Z0-9]{6}){4}$/;

/** The token is the whole credential of an account, so only its hash is ever stored. */
export const hashOf = (token: string): string => createHash("sha256").update(token).digest("hex");

export const unknownAccount = (details = {}) =>
  new Refusal(401, "Tenhle účet server nezná. Přihlas se znovu.", details);

/** What a request gives to be recognised by, or an empty text. */
export const bearerOf = ({ headers }: Call["request"]): string =>
  /^Bearer (\S+)$/.exec(headers.authorization ?? "")?.[1] ?? "";

/** The account that a request speaks for, as its key in the tables. */
export async function signedIn({ database, settings, request, caller }: Call): Promise<string> {
  const token = bearerOf(request);
  if (!TOKEN.test(token)) throw unknownAccount();
  // A token follows from a name and a password, so trying tokens is trying passwords. Whoever tried too many
  // gets no answer at all: one for the right token only would be what they are looking for.
  const guesses = loginLimits("unknown tokens", settings);
  await refuseAbove(database, guesses, caller);
  const account = hashOf(token);
  const [known] = await database.query<{ fresh: boolean }>(
    "SELECT coalesce(seen_at > now() - interval '1 day', false) AS fresh FROM zelvorn.accounts WHERE token_hash = $1",
    [account],
  );
  if (!known) {
    // A device whose account is gone asks again and again with the same token; that is one guess.
    const isNew = await isFirstToday(database, account, caller);
    if (isNew) await countAttempt(database, guesses, caller);
    throw unknownAccount();
  }
  if (!known.fresh)
    await database.query("UPDATE zelvorn.accounts SET seen_at = now() WHERE token_hash = $1", [account]);
  return account;
}

async function isFirstToday(database: Call["database"], account: string, caller: string): Promise<boolean> {
  const added = await database.query(
    `INSERT INTO zelvorn.attempts (key, ends_at, n) VALUES ($1, date_trunc('day', now()) + interval '1 day', 1)
     ON CONFLICT DO NOTHING RETURNING n`,
    [`unknown token ${account}: ${caller}`],
  );
  return added.length > 0;
}

/**
 * Makes an empty space for a token. It counts as existing only once somebody has used it: the app asks here before
 * it judges the password, and a refused password must not be accepted at the second press.
 * A space begins at the present time as its revision, so that a device which remembers an older space of the same
 * token is recognised.
 */
async function link({ database, settings, request, caller }: Call): Promise<Answer> {
  await countAttempt(database, loginLimits("logins", settings), caller);
  await countAttempt(
    database,
    [{ name: "logins overall", seconds: 60, most: settings.loginsPerMinuteOverall }],
    "everybody",
  );
  const { token } = await readRecord(request, 1000);
  if (typeof token !== "string" || !TOKEN.test(token)) throw malformed();
  const made = await database.query(
    `INSERT INTO zelvorn.accounts (token_hash, rev, floor_rev, pruned_rev, counted_rev)
     SELECT $1, start, start, start, start FROM floor(extract(epoch FROM now()) * 1000) AS start
     ON CONFLICT (token_hash) DO UPDATE SET created_at = now() WHERE accounts.seen_at IS NULL
     RETURNING 1`,
    [hashOf(token)],
  );
  if (made.length === 0) throw new Refusal(409, "Tenhle účet už existuje.");
  return { status: 201, body: {} };
}

/** Everything that belongs to an account refers to its row and goes with it. */
async function remove(call: Call): Promise<Answer> {
  const account = await signedIn(call);
  await call.database.query("DELETE FROM zelvorn.accounts WHERE token_hash = $1", [account]);
  return { status: 200, body: {} };
}

export const accountPaths: Paths = { "POST /link": link, "DELETE /account": remove };
