/** The person who looks after the gallery. They have no account but the key from the server's settings. */
import { timingSafeEqual } from "node:crypto";
import { type Asking, type Caller, Refusal } from "./calls.ts";
import { countGuess, hashOf } from "./guesses.ts";

export async function moderator(asking: Asking): Promise<Caller> {
  const { moderationKey } = asking.settings;
  if (!moderationKey) throw new Refusal(401, "Server nemá klíč správce. Nastav mu MODERATION_KEY.");
  const hash = hashOf(asking.bearer);
  const isRight = timingSafeEqual(Buffer.from(hash), Buffer.from(hashOf(moderationKey)));
  await countGuess(asking, hash, isRight);
  if (!isRight) throw new Refusal(401, "Tenhle klíč správce neplatí.");
  const { network, device } = asking;
  return { network, device, account: "", isModerator: true, isSettled: true };
}
