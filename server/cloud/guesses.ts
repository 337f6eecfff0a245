/**
 * Tokens and keys follow from what people remember, so whoever asks about them may be guessing. Asking again is no guess:
 * a device whose account is gone makes one a day, and whoever has proven an account at a place is let in there whatever
 * others have tried. Past the limit nobody else gets an answer at all: one for the right secret only would be what a
 * guesser is looking for.
 */
import { createHash } from "node:crypto";
import type { Queries } from "./database.ts";

/** Only the hash of a token or a key is ever stored: each is a whole credential. */
export const hashOf = (secret: string): string => createHash("sha256").update(secret).digest("hex");

const DAYS = { right: 60, wrong: 1 };

/** Whether somebody in this network has asked about the secret before, and was answered. */
export async function hasAnswer({ query }: Queries, secret: string, network: string): Promise<boolean> {
  const found = await query("SELECT 1 FROM zelvorn.attempts WHERE key = $1 AND ends_at > now()", [
    answerKey(secret, network),
  ]);
  return found.length > 0;
}

export async function rememberAnswer({ query }: Queries, secret: string, network: string, isRight: boolean) {
  await query(
    `INSERT INTO zelvorn.attempts (key, ends_at, n)
     VALUES ($1, date_trunc('day', now()) + $2::integer * interval '1 day', 1) ON CONFLICT DO NOTHING`,
    [answerKey(secret, network), isRight ? DAYS.right : DAYS.wrong],
  );
}

/** Says neither whose secret it is nor where they live. */
const answerKey = (secret: string, network: string) => `answered: ${hashOf(`${hashOf(secret)} ${network}`)}`;
