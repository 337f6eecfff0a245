/**
 * Tokens and keys follow from what people remember, so whoever asks about them may be guessing. Asking again is no guess, and
 * neither is what a device asks that has proven the account: it says a secret of its own, which no guesser knows. So others
 * in its network can neither hold it back nor find out by its being let in. Past the limit nobody else gets an answer at
 * all: one for the right token only would be what a guesser is looking for. Until then whoever is right takes no attempt from
 * the others in the network: a whole class may log in at once.
 */
import { createHash } from "node:crypto";
import { type Asking, Refusal } from "./calls.ts";
import type { Queries } from "./database.ts";
import { countAttempt, loginLimits, requireAttempt } from "./limits.ts";

/** Only the hash of a token or a key is ever stored: each is a whole credential. */
export const hashOf = (secret: string): string => createHash("sha256").update(secret).digest("hex");

const DAYS = { right: 365, wrong: 1 };

const tooManyLogins = (minutes: number) =>
  new Refusal(
    429,
    `Příliš mnoho pokusů o přihlášení. Máš-li telefon, kde už přihlášený jsi, zvol Přihlásit telefonem. Jinak to zkus za ${minutes} min, nebo z jiné sítě, třeba přes mobilní data. Limit může zvednout ten, kdo server spravuje.`,
  );

/** Counts a question about a token or a key, given by its hash, unless the device has had the answer before. */
export async function countGuess(
  { database, settings, network, device }: Pick<Asking, "database" | "settings" | "network" | "device">,
  hash: string,
  isRight: boolean,
): Promise<void> {
  const [answered] = await database.query<{ lasts: boolean }>(
    "SELECT ends_at > now() + interval '30 days' AS lasts FROM zelvorn.attempts WHERE key = $1 AND ends_at > now()",
    [answerKey(hash, device)],
  );
  // Whoever has made an account was told that there was none. On a full disk it cannot be noted.
  if (answered && isRight && !answered.lasts) await rememberAnswer(database, hash, device, true).catch(() => {});
  if (answered) return;
  const limits = loginLimits(settings);
  await requireAttempt(database, limits, { network, account: "" }, tooManyLogins);
  await countAttempt(database, limits, { network, account: isRight ? hash : "" }, tooManyLogins);
  await rememberAnswer(database, hash, device, isRight);
}

export async function rememberAnswer({ query }: Queries, hash: string, device: string, isRight: boolean) {
  await query(
    `INSERT INTO zelvorn.attempts VALUES ($1, date_trunc('day', now()) + $2::integer * interval '1 day')
     ON CONFLICT (key) DO UPDATE SET ends_at = greatest(attempts.ends_at, excluded.ends_at)`,
    [answerKey(hash, device), isRight ? DAYS.right : DAYS.wrong],
  );
}

/** Says neither whose secret it is nor where they live. */
export const answerKey = (hash: string, device: string): string => `answered: ${hashOf(`${hash} ${device}`)}`;
