/** Letter box between two devices that log in by QR code: holds one sealed answer for a few minutes. */
import { randomBytes } from "node:crypto";
import { signedIn } from "./account.ts";
import { type Answer, anybody, type Call, FEW_WORDS, malformed, type Paths, Refusal } from "./calls.ts";

const LIFETIME = 300;

const expired = () => new Refusal(404, "QR kód vypršel. Vytvoř nový.");

async function open({ database }: Call): Promise<Answer> {
  const id = randomBytes(16).toString("base64url");
  await database.query("INSERT INTO zelvorn.pairings (id, expires_at) VALUES ($1, now() + $2 * interval '1 second')", [
    id,
    LIFETIME,
  ]);
  return { status: 201, body: { id, expiresIn: LIFETIME } };
}

async function poll({ database, id }: Call): Promise<Answer> {
  const [pairing] = await database.query<{ answer: string | null }>(
    "SELECT answer FROM zelvorn.pairings WHERE id = $1 AND expires_at > now()",
    [id],
  );
  if (!pairing) throw expired();
  return pairing.answer === null ? { status: 202, body: {} } : { status: 200, body: JSON.parse(pairing.answer) };
}

/** The first answer wins: a second one could slip another account to the waiting device. */
async function answer(call: Call): Promise<Answer> {
  const { pk, blob } = call.body;
  if (typeof pk !== "string" || typeof blob !== "string") throw malformed();
  const taken = await call.database.query(
    "UPDATE zelvorn.pairings SET answer = $2 WHERE id = $1 AND answer IS NULL AND expires_at > now() RETURNING 1",
    [call.id, JSON.stringify({ pk, blob })],
  );
  if (taken.length === 0) {
    await poll(call);
    throw new Refusal(409, "Tenhle QR kód už je použitý. Vytvoř nový.");
  }
  return { status: 200, body: {} };
}

export const pairPaths: Paths = {
  "POST /pair": {
    who: anybody,
    limit: ({ pairingsPerMinute }) => [{ name: "pairings", seconds: 60, most: pairingsPerMinute }],
    body: FEW_WORDS,
    answer: open,
  },
  "GET /pair/:id": { who: anybody, answer: poll },
  "POST /pair/:id": { who: signedIn, body: { bytes: 4000, values: 100 }, answer },
};
