/** Letter box between two devices that log in by QR code: holds one sealed answer for a few minutes. */
import { createHash, randomBytes } from "node:crypto";
import { signedIn } from "./account.ts";
import { type Answer, anybody, type Call, FEW_WORDS, malformed, type Paths, Refusal } from "./calls.ts";
import { rememberAnswer } from "./guesses.ts";

const LIFETIME = 300;

/**
 * Nothing is stored for whoever waits, so nobody has to be refused: this is the way in when others have used up the logins of a
 * network. The name of the box begins with the second in which it ends.
 */
async function open({ caller }: Call): Promise<Answer> {
  const start = randomBytes(8);
  start.writeUInt32BE(Math.floor(Date.now() / 1000) + LIFETIME);
  return { status: 201, body: { id: boxOf(start, caller.device), expiresIn: LIFETIME } };
}

/** Everybody may see the name, but only the device that has opened the box fits to it. */
const boxOf = (start: Buffer, device: string): string =>
  Buffer.concat([start, createHash("sha256").update(start).update(device).digest().subarray(0, 8)]).toString(
    "base64url",
  );

function requireOpen(id: string): void {
  const bytes = Buffer.from(id, "base64url");
  if (bytes.length !== 16 || bytes.readUInt32BE() * 1000 < Date.now())
    throw new Refusal(404, "QR kód vypršel. Vytvoř nový.");
}

async function poll({ database, id, caller }: Call): Promise<Answer> {
  requireOpen(id);
  const [pairing] = await database.query<{ account: string; answer: string }>(
    "SELECT account, answer FROM zelvorn.pairings WHERE id = $1",
    [id],
  );
  if (!pairing) return { status: 202, body: {} };
  // The account has let the device in, so it has nothing to guess.
  if (id === boxOf(Buffer.from(id, "base64url").subarray(0, 8), caller.device))
    await rememberAnswer(database, pairing.account, caller.device, true);
  return { status: 200, body: JSON.parse(pairing.answer) };
}

/** The first account wins: a second one could slip itself to the waiting device. Its own answer may come twice over a bad line. */
async function answer({ database, id, caller, body: { pk, blob } }: Call): Promise<Answer> {
  if (typeof pk !== "string" || typeof blob !== "string") throw malformed();
  requireOpen(id);
  const taken = await database.query(
    `INSERT INTO zelvorn.pairings VALUES ($1, $2, $3, now() + $4 * interval '1 second')
     ON CONFLICT (id) DO UPDATE SET answer = excluded.answer WHERE pairings.account = excluded.account
     RETURNING 1`,
    [id, caller.account, JSON.stringify({ pk, blob }), LIFETIME],
  );
  if (taken.length === 0) throw new Refusal(409, "Tenhle QR kód už je použitý. Vytvoř nový.");
  return { status: 200, body: {} };
}

export const pairPaths: Paths = {
  "POST /pair": { who: anybody, body: FEW_WORDS, answer: open },
  "GET /pair/:id": { who: anybody, answer: poll },
  "POST /pair/:id": {
    who: signedIn,
    limit: ({ pairingsPerMinute }) => [{ name: "pairings", seconds: 60, most: pairingsPerMinute }],
    body: { bytes: 4000, values: 100 },
    answer,
  },
};
