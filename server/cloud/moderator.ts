/** The person who looks after the gallery. They have no account but the key from the server's settings. */
import { timingSafeEqual } from "node:crypto";
import { bearerOf, hashOf } from "./account.ts";
import { type Call, Refusal } from "./calls.ts";
import { countAttempt, loginLimits, refuseAbove } from "./limits.ts";

export async function requireModerator(call: Call): Promise<void> {
  const guesses = loginLimits("moderation keys", call.settings);
  await refuseAbove(call.database, guesses, call.caller);
  if (isModerator(call)) return;
  await countAttempt(call.database, guesses, call.caller);
  throw new Refusal(401, "Tenhle klíč správce neplatí.");
}

function isModerator({ settings, request }: Call): boolean {
  const same = timingSafeEqual(Buffer.from(hashOf(bearerOf(request))), Buffer.from(hashOf(settings.moderationKey)));
  return settings.moderationKey !== "" && same;
}
