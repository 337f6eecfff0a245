/** The encrypted records of an account, ordered by revision. */
import type { Fields } from "../../src/core/model/checks.ts";
import { requireSpace, signedIn, unknownAccount } from "./account.ts";
import { type Answer, type Bounds, type Call, isBlob, malformed, type Paths, Refusal } from "./calls.ts";
import type { Database, Queries } from "./database.ts";
import { emptyRecords, PORTION } from "./large-deletions.ts";

/**
 * One record is never split, so this bounds the largest project that can be synced. Each value is a row to write while
 * others wait; devices send fewer, because their batches are bounded.
 */
const LARGEST_PUSH: Bounds = { bytes: 64_000_000, values: 50_000 };
/** What records count for in the size of their account: deletions and tiny ones take room, too. */
export const BYTES = "coalesce(sum(coalesce(octet_length(blob), 0) + 100), 0)::bigint";
/** How much of a long answer is held in memory at once, and of how many records the names. */
const PIECE = 4_000_000;
const NAMES = 10_000;

/** What a device asked for, as the account stood then. */
interface Listing {
  readonly rev: number;
  readonly floor: number;
  /** Everything that there is instead of what changed. */
  readonly full: boolean;
  readonly since: number;
  /** Deletions up to here are of records that the device never got. */
  readonly begun: number;
}

interface Row {
  id: string;
  rev: number;
  size: number;
}

async function fetchRecords({ database, query, caller: { account } }: Call): Promise<Answer> {
  const number = (name: string, standard: number) => {
    const value = Number(query.get(name) ?? standard);
    if (!Number.isSafeInteger(value) || value < 0) throw malformed();
    return value;
  };
  const since = number("since", 0);
  const listing = await openListing(database, account, since, number("begun", since));
  // Devices with an older version of the app take everything at once.
  const end = query.has("most") ? await endOfPart(database, account, listing, number("most", 0)) : undefined;
  const batch = query.get("batch");
  const arrived = batch ? await hasArrived(database, account, batch) : undefined;
  const { rev, full } = listing;
  const head = JSON.stringify({ rev: end ?? rev, newest: end && rev, full, arrived });
  return { status: 200, body: answerPieces(database, account, listing, head, end) };
}

/** The revision up to which the records take `most` bytes or a little more; undefined when that is all of them. */
async function endOfPart({ query }: Database, account: string, { rev, since }: Listing, most: number) {
  const [end] = await query<{ rev: number }>(
    `SELECT rev FROM (
       SELECT rev, sum(octet_length(blob)) OVER (ORDER BY rev) AS size FROM zelvorn.records WHERE account = $1 AND rev > $2
     ) AS listed WHERE size >= $3 ORDER BY rev LIMIT 1`,
    [account, since, most],
  );
  return end && end.rev < rev ? end.rev : undefined;
}

/** For a device that has sent a batch and got no answer. */
async function hasArrived({ query }: Database, account: string, batch: string): Promise<boolean> {
  const found = await query("SELECT 1 FROM zelvorn.revisions WHERE account = $1 AND batch = $2", [account, batch]);
  return found.length > 0;
}

/** `begun` is the account's revision when the device, which takes it in parts, got the first of them. */
async function openListing({ query }: Database, account: string, since: number, begun: number): Promise<Listing> {
  const [found] = await query<{ rev: number; floor: number; pruned: number; is_known: boolean }>(
    `SELECT rev, floor_rev AS floor, pruned_rev AS pruned, NOT EXISTS (
         SELECT 1 FROM (VALUES ($2::bigint), ($3::bigint)) AS told (rev)
         WHERE told.rev > counted_rev
           AND NOT EXISTS (SELECT 1 FROM zelvorn.revisions r WHERE r.account = $1 AND r.rev = told.rev)
       ) AS is_known
     FROM zelvorn.accounts WHERE token_hash = $1`,
    [account, since, begun],
  );
  if (!found) throw unknownAccount();
  const { rev, floor } = found;
  if (since === 0) return { rev, floor, full: true, since, begun };
  // A revision from elsewhere; a plain answer would read as a mass deletion. When the account was made anew, the person
  // has to link the device again. After a restored backup it is the same account, and the device may merge by itself.
  if (since < floor) throw unknownAccount();
  if (!found.is_known) throw unknownAccount({ restored: true });
  // Deletions that old are no longer known, so only everything will do.
  return begun < found.pruned ? { rev, floor, full: true, since: 0, begun } : { rev, floor, full: false, since, begun };
}

/**
 * Writes the answer as its records are read, a few megabytes at a time. A record that was written meanwhile goes out
 * in its newer form, perhaps for the second time; its revision lies above `rev`, so the device gets it once more and
 * finds it unchanged.
 */
async function* answerPieces(database: Database, account: string, listing: Listing, head: string, end?: number) {
  yield `${head.slice(0, -1)},"changes":{`;
  let comma = "";
  for await (const ids of piecesOf(database, account, listing, end)) {
    const start = comma;
    yield async () => start + (await readPiece(database, account, ids));
    comma = ",";
  }
  // The account may have been deleted in the middle, or old deletions forgotten.
  const still = await database.query(
    "SELECT 1 FROM zelvorn.accounts WHERE token_hash = $1 AND floor_rev = $2 AND ($3::boolean OR pruned_rev <= $4)",
    [account, listing.floor, listing.full, listing.begun],
  );
  if (still.length === 0) throw new Error("The account changed while its records were being sent.");
  yield "}}";
}

async function readPiece({ query }: Database, account: string, ids: readonly string[]): Promise<string> {
  const found = await query<{ id: string; blob: string | null }>(
    "SELECT id, blob FROM zelvorn.records WHERE account = $1 AND id = ANY(string_to_array($2, ','))",
    [account, ids.join()],
  );
  // Cutting the answer off is safe, a record missing from it is not.
  if (found.length < ids.length) throw new Error("Records vanished while they were being sent.");
  return found.map(({ id, blob }) => `"${id}":${blob === null ? "null" : `"${blob}"`}`).join();
}

/** The names in the order of their revisions: a record that is written meanwhile only moves on, so none is passed over. */
async function* piecesOf(
  { query }: Database,
  account: string,
  { since, full }: Listing,
  end = Number.MAX_SAFE_INTEGER,
) {
  let last = { rev: since + 1, id: "" };
  let rows: Row[];
  do {
    rows = await query<Row>(
      `SELECT id, rev, coalesce(octet_length(blob), 0) AS size FROM zelvorn.records
       WHERE account = $1 AND (rev, id) > ($2, $3) AND rev <= $6 AND (blob IS NOT NULL OR NOT $4::boolean)
       ORDER BY rev, id LIMIT $5`,
      [account, last.rev, last.id, full, NAMES, end],
    );
    let ids: string[] = [];
    let size = 0;
    for (const row of rows) {
      if (ids.length > 0 && size + row.size > PIECE) {
        yield ids;
        ids = [];
        size = 0;
      }
      ids.push(row.id);
      size += row.size;
      last = row;
    }
    if (ids.length > 0) yield ids;
  } while (rows.length === NAMES);
}

/** Stores a whole batch or nothing, and only on top of the revision that the device has seen. */
async function pushRecords(call: Call): Promise<Answer> {
  const { account } = call.caller;
  const { baseRev, changes, batch } = readBatch(call.body);
  const rev = await call.database.transaction(async ({ query }) => {
    // The clock takes part in the count, so that no revision comes twice, not even after a restored backup.
    const [space] = await query<{ rev: number; next: number }>(
      `SELECT rev, greatest(rev + 1, floor(extract(epoch FROM now()) * 1000)::bigint) AS next
       FROM zelvorn.accounts WHERE token_hash = $1 FOR UPDATE`,
      [account],
    );
    if (!space) throw unknownAccount();
    if (space.rev !== baseRev) throw new Refusal(409, "Mezitím zapsalo jiné zařízení.");
    const { next } = space;
    const ids = [...changes.keys()].join();
    const before = await bytesOf(query, account, ids);
    if (before > PORTION) await emptyRecords({ query }, account, ids);
    // Names and blobs hold no comma, and one long text is written much faster than a list of texts. What was never
    // there needs no deletion: no other device has it.
    await query(
      `INSERT INTO zelvorn.records (account, id, rev, blob)
       SELECT $1, id, $2, blob
       FROM unnest(string_to_array($3, ','), string_to_array($4, ',', '')) AS batch (id, blob)
       WHERE blob IS NOT NULL
         OR EXISTS (SELECT 1 FROM zelvorn.records r WHERE r.account = $1 AND r.id = batch.id AND r.blob IS NOT NULL)
       ON CONFLICT (account, id) DO UPDATE SET rev = excluded.rev, blob = excluded.blob, changed_at = now()`,
      [account, next, ids, [...changes.values()].join()],
    );
    const growth = (await bytesOf(query, account, ids)) - before;
    await query("UPDATE zelvorn.accounts SET rev = $2, bytes = bytes + $3 WHERE token_hash = $1", [
      account,
      next,
      growth,
    ]);
    // Whoever makes room is let in, or a full account could never be emptied.
    if (growth > 0) await requireSpace({ query }, call, 0);
    await query("INSERT INTO zelvorn.revisions VALUES ($1, $2, $3)", [account, next, batch]);
    return next;
  });
  return { status: 200, body: { rev } };
}

/** What the named records of an account take. */
async function bytesOf(query: Queries["query"], account: string, ids: string): Promise<number> {
  const [held] = await query<{ bytes: number }>(
    `SELECT ${BYTES} AS bytes FROM zelvorn.records WHERE account = $1 AND id = ANY(string_to_array($2, ','))`,
    [account, ids],
  );
  return held?.bytes ?? 0;
}

const RECORD_ID = /^[\w-]{32}$/;
const BATCH_ID = /^[\w-]{22}$/;

/** Every change by its record's name; a deletion has no blob. Devices with an older version of the app give the batch no name. */
function readBatch({ baseRev, put, del, batch = null }: Fields) {
  if (typeof baseRev !== "number" || typeof put !== "object" || put === null || !Array.isArray(del)) throw malformed();
  if (batch !== null && !(typeof batch === "string" && BATCH_ID.test(batch))) throw malformed();
  const changes = new Map<string, string | null>();
  for (const [id, blob] of Object.entries(put)) {
    if (!isBlob(blob)) throw malformed();
    changes.set(id, blob);
  }
  for (const id of del) changes.set(id, null);
  for (const id of changes.keys()) if (typeof id !== "string" || !RECORD_ID.test(id)) throw malformed();
  return { baseRev, changes, batch };
}

export const recordPaths: Paths = {
  "GET /records": { who: signedIn, answer: fetchRecords },
  "POST /records": { who: signedIn, body: LARGEST_PUSH, answer: pushRecords },
};
