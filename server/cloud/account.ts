/** Accounts: making one, recognising one by its token, deleting one. */
import {
  type Answer,
  type Asking,
  anybody,
  type Call,
  type Caller,
  FEW_WORDS,
  malformed,
  type Paths,
  Refusal,
} from "./calls.ts";
import type { Queries } from "./database.ts";
import { countGuess, hashOf } from "./guesses.ts";
import { deleteEach, emptyRecords } from "./large-deletions.ts";
import { type Disk, freeBytes } from "./scratch.ts";

/** Letters and digits in the groups that the app writes; the server never needs to know more of a token's form. */
export const TOKEN = /^KX(-[A-Z0-9]{6}){4}$/;

export const unknownAccount = (details = {}) =>
  new Refusal(401, "Tenhle účet server nezná. Přihlas se znovu.", details);

const taken = () => new Refusal(409, "Tenhle účet už existuje.");

/** The accounts that anybody may have made to fill the disk. */
const IS_NEW = "created_at >= now() - interval '7 days'";

/** The account that a request speaks for. */
export async function signedIn(asking: Asking): Promise<Caller> {
  const { database, bearer, network, device } = asking;
  if (!TOKEN.test(bearer)) throw unknownAccount();
  const account = hashOf(bearer);
  const [known] = await database.query<{ fresh: boolean; settled: boolean }>(
    `SELECT coalesce(seen_at > now() - interval '1 day', false) AS fresh, NOT (${IS_NEW}) AS settled
     FROM zelvorn.accounts WHERE token_hash = $1`,
    [account],
  );
  await countGuess(asking, account, Boolean(known));
  if (!known) throw unknownAccount();
  // On a full disk it cannot be noted, and what is stored can still be read.
  if (!known.fresh)
    await database
      .query("UPDATE zelvorn.accounts SET seen_at = now() WHERE token_hash = $1", [account])
      .catch(() => {});
  return { network, device, account, isSettled: known.settled };
}

/**
 * Makes an empty space for a token. It counts as existing only once somebody has used it: the app asks here before
 * it judges the password, and a refused password must not be accepted at the second press.
 * A space begins at the present time as its revision, so that a device which remembers an older space of the same
 * token is recognised.
 */
async function link({ database, settings, caller, body: { token } }: Call): Promise<Answer> {
  if (typeof token !== "string" || !TOKEN.test(token)) throw malformed();
  const account = hashOf(token);
  const used = await database.query("SELECT 1 FROM zelvorn.accounts WHERE token_hash = $1 AND seen_at IS NOT NULL", [
    account,
  ]);
  await countGuess({ database, settings, ...caller }, account, used.length > 0);
  if (used.length > 0) throw taken();
  const made = await database.query(
    `INSERT INTO zelvorn.accounts (token_hash, rev, floor_rev, pruned_rev, counted_rev)
     SELECT $1, start, start, start, start FROM floor(extract(epoch FROM now()) * 1000) AS start
     ON CONFLICT (token_hash) DO UPDATE SET created_at = now() WHERE accounts.seen_at IS NULL
     RETURNING 1`,
    [account],
  );
  if (made.length === 0) throw taken();
  return { status: 201, body: {} };
}

/** Everything that belongs to an account refers to its row and goes with it. */
async function remove({ database, caller: { account } }: Call): Promise<Answer> {
  await database.transaction(async (queries) => {
    // The account first, as a push does it.
    await queries.query("SELECT 1 FROM zelvorn.accounts WHERE token_hash = $1 FOR UPDATE", [account]);
    await emptyRecords(queries, account);
    for (const table of ["shares", "gallery"] as const) await deleteEach(queries, table, "account = $1", [account]);
    await queries.query("DELETE FROM zelvorn.accounts WHERE token_hash = $1", [account]);
  });
  return { status: 200, body: {} };
}

/** Refuses what would make an account store more than it may. Others who store something for it wait until this is written. */
export async function requireSpace(queries: Queries, call: Call, bytes: number): Promise<void> {
  const { database, settings, caller } = call;
  const { query } = queries;
  const [held] = await query<{ bytes: number }>(
    `SELECT bytes
       + (SELECT coalesce(sum(octet_length(blob)), 0) FROM zelvorn.shares WHERE account = $1)
       + (SELECT coalesce(sum(octet_length(project) + octet_length(thumb)), 0) FROM zelvorn.gallery WHERE account = $1)
       AS bytes
     FROM zelvorn.accounts WHERE token_hash = $1 FOR UPDATE`,
    [caller.account],
  );
  if (!held) throw unknownAccount();
  if (held.bytes + bytes > settings.accountBytes)
    throw new Refusal(
      413,
      "Účet je plný. Smaž projekty nebo modely z galerie, které už nepotřebuješ. Sdílené odkazy uvolní místo samy do 60 dnů.",
    );
  await requireShare(queries, database.disk, caller, bytes);
}

/**
 * New accounts and strangers, all together, store no more than what they leave free for the others. So nobody can fill the disk,
 * and who has just begun is let in also where it is small.
 */
export async function requireShare(
  { query }: Queries,
  disk: Disk,
  { isSettled }: Caller,
  bytes: number,
): Promise<void> {
  if (isSettled || disk.reserve === 0) return;
  const [{ held } = { held: 0 }] = await query<{ held: number }>(
    `WITH newcomers AS (SELECT token_hash, bytes FROM zelvorn.accounts WHERE ${IS_NEW})
     SELECT (
       (SELECT coalesce(sum(bytes), 0) FROM newcomers)
       + (SELECT coalesce(sum(octet_length(blob)), 0) FROM zelvorn.shares JOIN newcomers ON token_hash = account)
       + (SELECT coalesce(sum(octet_length(project)), 0) FROM zelvorn.gallery JOIN newcomers ON token_hash = account)
       + pg_total_relation_size('zelvorn.reports') + pg_total_relation_size('zelvorn.telemetry')
     )::bigint AS held`,
  );
  if (held + bytes > (await freeBytes(disk.folder)) - disk.reserve)
    throw new Refusal(
      507,
      "Serveru dochází místo a novým účtům ho nechává jen část. Data máš dál v zařízení. Místo může uvolnit ten, kdo server spravuje.",
    );
}

export const accountPaths: Paths = {
  "POST /link": { who: anybody, body: FEW_WORDS, answer: link },
  "DELETE /account": { who: signedIn, answer: remove },
};
