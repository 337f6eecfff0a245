/** The tables, as a list of steps. A step that has been released is never changed: the next one mends it. */
import type { Database, Queries } from "./database.ts";
import { type Disk, freeBytes } from "./scratch.ts";

// Models used to appear under the login name, without a word to those who log in with their e-mail address.
const NO_ADDRESSES = `UPDATE zelvorn.gallery
  SET author = split_part(author, '@', 1), words = replace(words, lower(author), lower(split_part(author, '@', 1)))
  WHERE author ~ '^[^@[:space:]]+@[^@[:space:]]+[.][^@[:space:]]+$'`;

export const STEPS: readonly (readonly string[])[] = [
  [
    // An account is known by the SHA-256 of its token. Until `seen_at` is set nobody has used it.
    `CREATE TABLE zelvorn.accounts (
      token_hash text PRIMARY KEY,
      rev bigint NOT NULL,
      floor_rev bigint NOT NULL,
      pruned_rev bigint NOT NULL,
      created_at timestamptz NOT NULL DEFAULT now(),
      seen_at timestamptz
    )`,
    // A record without a blob was deleted; the row stays so that other devices learn of it.
    `CREATE TABLE zelvorn.records (
      account text NOT NULL REFERENCES zelvorn.accounts ON DELETE CASCADE,
      id text NOT NULL,
      rev bigint NOT NULL,
      blob text,
      changed_at timestamptz NOT NULL DEFAULT now(),
      PRIMARY KEY (account, id)
    )`,
    "CREATE INDEX records_by_rev ON zelvorn.records (account, rev)",
    "CREATE INDEX records_deleted ON zelvorn.records (changed_at) WHERE blob IS NULL",
    // Encrypted data does not shrink.
    "ALTER TABLE zelvorn.records ALTER COLUMN blob SET STORAGE EXTERNAL",
    `CREATE TABLE zelvorn.pairings (
      id text PRIMARY KEY,
      answer text,
      expires_at timestamptz NOT NULL
    )`,
    `CREATE TABLE zelvorn.attempts (
      key text NOT NULL,
      ends_at timestamptz NOT NULL,
      n integer NOT NULL,
      PRIMARY KEY (key, ends_at)
    )`,
  ],
  [
    `CREATE TABLE zelvorn.shares (
      id text PRIMARY KEY,
      account text NOT NULL REFERENCES zelvorn.accounts ON DELETE CASCADE,
      blob text NOT NULL,
      expires_at timestamptz NOT NULL
    )`,
    "CREATE INDEX shares_by_account ON zelvorn.shares (account)",
    "ALTER TABLE zelvorn.shares ALTER COLUMN blob SET STORAGE EXTERNAL",
  ],
  [
    `CREATE TABLE zelvorn.reports (
      id bigint GENERATED ALWAYS AS IDENTITY PRIMARY KEY,
      received_at timestamptz NOT NULL DEFAULT now(),
      text text NOT NULL,
      image text,
      details text NOT NULL
    )`,
    `CREATE TABLE zelvorn.telemetry (
      received_at timestamptz NOT NULL DEFAULT now(),
      client text NOT NULL,
      version text NOT NULL,
      platform text NOT NULL,
      kind text NOT NULL,
      event text NOT NULL,
      meta text NOT NULL
    )`,
    "CREATE INDEX telemetry_by_time ON zelvorn.telemetry (received_at)",
  ],
  [
    // `words` is what the search looks through; the tags are separated by commas.
    `CREATE TABLE zelvorn.gallery (
      id text PRIMARY KEY,
      account text NOT NULL REFERENCES zelvorn.accounts ON DELETE CASCADE,
      created_at timestamptz NOT NULL DEFAULT now(),
      status text NOT NULL,
      downloads integer NOT NULL DEFAULT 0,
      title text NOT NULL,
      author text NOT NULL,
      description text NOT NULL,
      tags text NOT NULL,
      license text NOT NULL,
      parts integer NOT NULL,
      words text NOT NULL,
      project text NOT NULL,
      thumb text NOT NULL
    )`,
    "CREATE INDEX gallery_by_account ON zelvorn.gallery (account)",
    `CREATE TABLE zelvorn.likes (
      item text NOT NULL REFERENCES zelvorn.gallery ON DELETE CASCADE,
      account text NOT NULL REFERENCES zelvorn.accounts ON DELETE CASCADE,
      PRIMARY KEY (item, account)
    )`,
    "CREATE INDEX likes_by_account ON zelvorn.likes (account)",
    `CREATE TABLE zelvorn.complaints (
      item text NOT NULL REFERENCES zelvorn.gallery ON DELETE CASCADE,
      household text NOT NULL,
      PRIMARY KEY (item, household)
    )`,
  ],
  [
    // The revisions that devices may remember. Any other comes from a time that a restored backup knows nothing of.
    `CREATE TABLE zelvorn.revisions (
      account text NOT NULL REFERENCES zelvorn.accounts ON DELETE CASCADE,
      rev bigint NOT NULL,
      PRIMARY KEY (account, rev)
    )`,
    // Every one from the floor to here counts as given out: they used to be counted one by one, and old ones are forgotten.
    "ALTER TABLE zelvorn.accounts ADD COLUMN counted_rev bigint",
    "UPDATE zelvorn.accounts SET counted_rev = rev",
    "ALTER TABLE zelvorn.accounts ALTER COLUMN counted_rev SET NOT NULL",
  ],
  // The name that the device gave to the batch, by which it asks whether the batch has arrived.
  ["ALTER TABLE zelvorn.revisions ADD COLUMN batch text"],
  [NO_ADDRESSES],
  // What an account holds used to be added up at every push, which took the longer the more it held.
  [
    "ALTER TABLE zelvorn.accounts ADD COLUMN bytes bigint NOT NULL DEFAULT 0",
    `UPDATE zelvorn.accounts SET bytes = held.bytes
     FROM (SELECT account, sum(coalesce(octet_length(blob), 0) + 100) AS bytes FROM zelvorn.records GROUP BY account) AS held
     WHERE token_hash = held.account`,
  ],
  // What strangers fetch is read in pieces, which the database finds at once in bytes only.
  [
    `ALTER TABLE zelvorn.shares
       ALTER COLUMN blob TYPE bytea USING convert_to(blob, 'UTF8'), ALTER COLUMN blob SET STORAGE EXTERNAL`,
    `ALTER TABLE zelvorn.gallery
       ALTER COLUMN project TYPE bytea USING convert_to(project, 'UTF8'), ALTER COLUMN project SET STORAGE EXTERNAL`,
  ],
  // Attempts come back little by little, and a pairing takes room only once somebody with an account has answered it.
  [
    "DROP TABLE zelvorn.attempts",
    "CREATE TABLE zelvorn.attempts (key text PRIMARY KEY, ends_at timestamptz NOT NULL)",
    "DROP TABLE zelvorn.pairings",
    `CREATE TABLE zelvorn.pairings (
      id text PRIMARY KEY,
      account text NOT NULL REFERENCES zelvorn.accounts ON DELETE CASCADE,
      answer text NOT NULL,
      expires_at timestamptz NOT NULL
    )`,
  ],
  // Models used to carry photos, notes and hidden parts along. Nobody sees one before it has lost them.
  ["ALTER TABLE zelvorn.gallery ADD COLUMN is_stripped boolean NOT NULL DEFAULT false", NO_ADDRESSES],
  // The plain picture of those that had hidden parts was three bytes short, and no browser shows that.
  [
    `UPDATE zelvorn.gallery SET thumb = overlay(thumb PLACING 'X19f' FROM 21 FOR 0)
     WHERE thumb = '/9j/2wBDAF9fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX1//wAALCAABAAEBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAABP/EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8AO//Z'`,
  ],
];

async function countSteps({ query }: Queries): Promise<number> {
  const [counted] = await query<{ done: number }>("SELECT count(*)::integer AS done FROM zelvorn.migrations");
  return counted?.done ?? 0;
}

/** Whether a newer server has changed the tables since this one was started. */
export const isOutdated = async (queries: Queries): Promise<boolean> => (await countSteps(queries)) > STEPS.length;

/** Brings the tables up to date. Several machines may start at once: the lock lets one of them work. */
export function migrate(database: Database, steps = STEPS): Promise<void> {
  return database.transaction(async ({ query }) => {
    // A large table takes longer than what people wait for.
    await query("SET LOCAL statement_timeout = 0");
    await query("SELECT pg_advisory_xact_lock(718281828)");
    const [schema] = await query("SELECT 1 FROM pg_namespace WHERE nspname = 'zelvorn'");
    if (!schema) await query("CREATE SCHEMA zelvorn");
    await query("CREATE TABLE IF NOT EXISTS zelvorn.migrations (step integer PRIMARY KEY)");
    const done = await countSteps({ query });
    if (done > STEPS.length) throw new Error("The database belongs to a newer version of this server.");
    await requireRoomFor(steps.slice(done).flat(), query, database.disk);
    for (const [index, statements] of steps.entries()) {
      if (index < done) continue;
      for (const statement of statements) await query(statement);
      await query("INSERT INTO zelvorn.migrations VALUES ($1)", [index + 1]);
    }
  });
}

/**
 * A column of another type makes the database write the table anew, and its log besides. A disk that fills up meanwhile
 * would end the process and leave the half-written table behind.
 */
async function requireRoomFor(statements: readonly string[], query: Queries["query"], { folder, reserve }: Disk) {
  let needed = reserve;
  for (const statement of reserve ? statements : []) {
    const [, table, column] = /^ALTER TABLE (\S+)\s+ALTER COLUMN (\w+) TYPE/.exec(statement) ?? [];
    const [made] = await query("SELECT 1 FROM pg_class WHERE oid = to_regclass($1)", [table]);
    if (!made) continue;
    // It may have been compressed so far.
    const [{ size } = { size: 0 }] = await query<{ size: number }>(
      `SELECT greatest(sum(octet_length(${column})), pg_total_relation_size($1)) AS size FROM ${table}`,
      [table],
    );
    needed += 2 * size;
  }
  if (needed > reserve && (await freeBytes(folder)) < needed)
    throw new Error(
      `The database must be brought up to date, and for that ${Math.ceil(needed / 1e6)} MB must be free on the disk of ${folder}. Nothing has been changed: free some space and start the server again, or go on with the version before.`,
    );
}
