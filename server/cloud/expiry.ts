/** What the database forgets by itself. Several machines may do this at the same time. */
import type { Database } from "./database.ts";

export async function forgetExpired(database: Database, keepDeletionsDays: number): Promise<void> {
  await database.query("DELETE FROM zelvorn.pairings WHERE expires_at < now()");
  await database.query("DELETE FROM zelvorn.shares WHERE expires_at < now()");
  await database.query("DELETE FROM zelvorn.attempts WHERE ends_at < now()");
  await database.query("DELETE FROM zelvorn.reports WHERE received_at < now() - interval '1 year'");
  await database.query("DELETE FROM zelvorn.telemetry WHERE received_at < now() - interval '90 days'");
  await database.query(
    "DELETE FROM zelvorn.accounts WHERE seen_at IS NULL AND created_at < now() - interval '24 hours'",
  );
  const old = "blob IS NULL AND changed_at < now() - $1::integer * interval '1 day'";
  const accounts = await database.query<{ account: string }>(
    `SELECT DISTINCT account FROM zelvorn.records WHERE ${old}`,
    [keepDeletionsDays],
  );
  for (const { account } of accounts)
    await database.transaction(async ({ query }) => {
      // The account first, as a push does it, so that the two never wait for each other.
      await query("SELECT 1 FROM zelvorn.accounts WHERE token_hash = $1 FOR UPDATE", [account]);
      await query(
        `WITH gone AS (DELETE FROM zelvorn.records WHERE account = $2 AND ${old} RETURNING rev)
         UPDATE zelvorn.accounts SET pruned_rev = greatest(pruned_rev, (SELECT max(rev) FROM gone)) WHERE token_hash = $2`,
        [keepDeletionsDays, account],
      );
    });
}

/**
 * After a restored backup, devices may remember revisions that the database has not reached yet and would soon
 * confuse with new ones. Every account older than the restoring starts a new count, so that its devices link again
 * and merge.
 */
export async function renumberRestored(database: Database, restoredAt: number): Promise<void> {
  await database.query(
    `UPDATE zelvorn.accounts SET rev = greatest(rev + 1, $1), floor_rev = greatest(rev + 1, $1), pruned_rev = greatest(rev + 1, $1)
     WHERE floor_rev < $1`,
    [restoredAt],
  );
}
