/** The person who looks after the gallery. They have no account but the key from the server's settings. */
import { timingSafeEqual } from "node:crypto";
import { type Asking, type Caller, Refusal } from "./calls.ts";
import { hasAnswer, hashOf, rememberAnswer } from "./guesses.ts";
import { countAttempt, loginLimits } from "./limits.ts";

export async function moderator({ database, settings, bearer, network }: Asking): Promise<Caller> {
  const same = timingSafeEqual(Buffer.from(hashOf(bearer)), Buffer.from(hashOf(settings.moderationKey)));
  const isRight = settings.moderationKey !== "" && same;
  if (!(await hasAnswer(database, bearer, network))) {
    await countAttempt(database, loginLimits(settings), { network, account: "" });
    await rememberAnswer(database, bearer, network, isRight);
  }
  if (!isRight) throw new Refusal(401, "Tenhle klíč správce neplatí.");
  return { network, account: "", isModerator: true, isSettled: true };
}
