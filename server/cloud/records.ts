/** The encrypted records of an account, ordered by revision. */
import type { Fields } from "../../src/core/model/checks.ts";
import { signedIn, unknownAccount } from "./account.ts";
import { type Answer, type Call, isBlob, malformed, type Paths, Refusal, readRecord } from "./calls.ts";
import type { Database } from "./database.ts";

/** One record is never split, so this bounds the largest project that can be synced. */
const MAX_PUSH = 64_000_000;
/** How much of a long answer is held in memory at once. */
const PIECE = 4_000_000;

interface Row {
  rev: number;
  floor_rev: number;
  pruned_rev: number;
  /** Whether the revision asked for is one that this server has given out. */
  is_known: boolean;
  id: string | null;
  size: number | null;
}

async function fetchRecords(call: Call): Promise<Answer> {
  const account = await signedIn(call);
  const since = Number(call.query.get("since") ?? "0");
  if (!Number.isSafeInteger(since) || since < 0) throw malformed();
  const { rows, full } = await listing(call.database, account, since);
  const batch = call.query.get("batch");
  const arrived = batch ? await hasArrived(call.database, account, batch) : undefined;
  const head = JSON.stringify({ rev: rows[0].rev, full, arrived });
  return { status: 200, body: answerPieces(call.database, account, rows, head) };
}

/** For a device that has sent a batch and got no answer. */
async function hasArrived({ query }: Database, account: string, batch: string): Promise<boolean> {
  const found = await query("SELECT 1 FROM zelvorn.revisions WHERE account = $1 AND batch = $2", [account, batch]);
  return found.length > 0;
}

/** Revision and names of the changes in one statement: two could lose a record that is written between them. */
async function listing(
  database: Database,
  account: string,
  since: number,
): Promise<{ rows: [Row, ...Row[]]; full: boolean }> {
  const full = since === 0;
  const [first, ...others] = await database.query<Row>(
    `SELECT a.rev, a.floor_rev, a.pruned_rev, r.id, octet_length(r.blob) AS size,
       $2 <= a.counted_rev OR EXISTS (SELECT 1 FROM zelvorn.revisions WHERE account = $1 AND rev = $2) AS is_known
     FROM zelvorn.accounts a
     LEFT JOIN zelvorn.records r ON r.account = a.token_hash AND r.rev > $2 AND (r.blob IS NOT NULL OR NOT $3::boolean)
     WHERE a.token_hash = $1`,
    [account, since, full],
  );
  if (!first) throw unknownAccount();
  // A revision from elsewhere; a plain answer would read as a mass deletion. When the account was made anew, the person
  // has to link the device again. After a restored backup it is the same account, and the device may merge by itself.
  if (!full && since < first.floor_rev) throw unknownAccount();
  if (!full && !first.is_known) throw unknownAccount({ restored: true });
  // Deletions that old are no longer known, so only everything will do.
  if (!full && since < first.pruned_rev) return listing(database, account, 0);
  return { rows: [first, ...others], full };
}

/**
 * Writes the answer as its records are read, a few megabytes at a time. A record that was written meanwhile goes out
 * in its newer form; its revision lies above `rev`, so the device gets it once more and finds it unchanged.
 */
async function* answerPieces(database: Database, account: string, rows: [Row, ...Row[]], head: string) {
  yield `${head.slice(0, -1)},"changes":{`;
  let comma = "";
  for (const ids of piecesOf(rows)) {
    const found = await database.query<{ id: string; blob: string | null }>(
      "SELECT id, blob FROM zelvorn.records WHERE account = $1 AND id = ANY(string_to_array($2, ','))",
      [account, ids.join()],
    );
    // Cutting the answer off is safe, a record missing from it is not.
    if (found.length < ids.length) throw new Error("Records vanished while they were being sent.");
    for (const { id, blob } of found) {
      yield `${comma}"${id}":${blob === null ? "null" : `"${blob}"`}`;
      comma = ",";
    }
  }
  yield "}}";
}

function piecesOf(rows: readonly Row[]): string[][] {
  const pieces: string[][] = [];
  let size = Number.POSITIVE_INFINITY;
  for (const row of rows) {
    if (row.id === null) continue;
    const own = (row.size ?? 0) + 50;
    if (size + own > PIECE) {
      pieces.push([]);
      size = 0;
    }
    pieces.at(-1)?.push(row.id);
    size += own;
  }
  return pieces;
}

/** Stores a whole batch or nothing, and only on top of the revision that the device has seen. */
async function pushRecords(call: Call): Promise<Answer> {
  const account = await signedIn(call);
  const { baseRev, changes, batch } = readBatch(await readRecord(call.request, MAX_PUSH));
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
    // Names and blobs hold no comma, and one long text is written much faster than a list of texts.
    await query(
      `INSERT INTO zelvorn.records (account, id, rev, blob)
       SELECT $1, id, $2, blob
       FROM unnest(string_to_array($3, ','), string_to_array($4, ',', '')) AS batch (id, blob)
       ON CONFLICT (account, id) DO UPDATE SET rev = excluded.rev, blob = excluded.blob, changed_at = now()`,
      [account, next, [...changes.keys()].join(), [...changes.values()].join()],
    );
    await query("UPDATE zelvorn.accounts SET rev = $2 WHERE token_hash = $1", [account, next]);
    await query("INSERT INTO zelvorn.revisions VALUES ($1, $2, $3)", [account, next, batch]);
    // Deletions and tiny records take room, too.
    const [held] = await query<{ bytes: number }>(
      "SELECT coalesce(sum(coalesce(octet_length(blob), 0) + 100), 0)::bigint AS bytes FROM zelvorn.records WHERE account = $1",
      [account],
    );
    if (held && held.bytes > call.settings.accountBytes)
      throw new Refusal(413, "Účet je plný. Smaž projekty, které už nepotřebuješ.");
    return next;
  });
  return { status: 200, body: { rev } };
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

export const recordPaths: Paths = { "GET /records": fetchRecords, "POST /records": pushRecords };
