/** What the database forgets by itself. Several machines may do this at the same time. */
import type { Database } from "./database.ts";
import { deleteEach } from "./large-deletions.ts";
import { stripModels } from "./public-models.ts";
import { BYTES } from "./records.ts";

export async function forgetExpired(database: Database, keepDeletionsDays: number): Promise<void> {
  await stripModels(database);
  await database.query("DELETE FROM zelvorn.pairings WHERE expires_at < now()");
  await deleteEach(database, "shares", "expires_at < now()");
  // No limit lasts longer than a day, unless the machine's clock was wrong.
  await database.query(
    "DELETE FROM zelvorn.attempts WHERE ends_at < now() OR (ends_at > now() + interval '1 day' AND key NOT LIKE 'answered: %')",
  );
  await database.query("DELETE FROM zelvorn.reports WHERE received_at < now() - interval '1 year'");
  await database.query("DELETE FROM zelvorn.telemetry WHERE received_at < now() - interval '90 days'");
  await database.query(
    "DELETE FROM zelvorn.accounts WHERE seen_at IS NULL AND created_at < now() - interval '24 hours'",
  );
  // One statement does both, so no revision goes without `counted_rev` being raised to it. `rev`
  // is compared in milliseconds: with 30 days to keep, whatever is more than 2,592,000,000 below
  // the present goes. `greatest` keeps the mark from falling back.
  await database.query(
    `WITH old AS (
       DELETE FROM zelvorn.revisions WHERE rev < extract(epoch FROM now() - $1::integer * interval '1 day') * 1000
       RETURNING account, rev
     )
     UPDATE zelvorn.accounts SET counted_rev = greatest(counted_rev, last.rev)
     FROM (SELECT account, max(rev) AS rev FROM old GROUP BY account) AS last WHERE token_hash = last.account`,
    [keepDeletionsDays],
  );
  // This goes into two statements, so `$1` has to be the days in both.
  const old = "blob IS NULL AND changed_at < now() - $1::integer * interval '1 day'";
  const accounts = await database.query<{ account: string }>(
    `SELECT DISTINCT account FROM zelvorn.records WHERE ${old}`,
    [keepDeletionsDays],
  );
  // The list was read without a lock, so the DELETE tests the condition again. Each account has
  // its own transaction: if one fails, those before it stay done.
  for (const { account } of accounts)
    await database.transaction(async ({ query }) => {
      // The account first, as a push does it, so that the two never wait for each other.
      await query("SELECT 1 FROM zelvorn.accounts WHERE token_hash = $1 FOR UPDATE", [account]);
      // If another machine was faster, `gone` is empty and its maximum null, which `greatest`
      // passes over, so `pruned_rev` stays.
      await query(
        `WITH gone AS (DELETE FROM zelvorn.records WHERE account = $2 AND ${old} RETURNING rev)
         UPDATE zelvorn.accounts SET pruned_rev = greatest(pruned_rev, (SELECT max(rev) FROM gone)) WHERE token_hash = $2`,
        [keepDeletionsDays, account],
      );
      // This needs a statement of its own: within the one above, the table would still be read as
      // it was before the DELETE.
      await query(
        `UPDATE zelvorn.accounts SET bytes = (SELECT ${BYTES} FROM zelvorn.records WHERE account = $1) WHERE token_hash = $1`,
        [account],
      );
    });
}
