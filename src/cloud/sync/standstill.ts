/** Says once, wherever the person is, that the sync cannot go on by itself: a line in the settings may be read months later. */
import { attempt } from "../../core/platform/attempt.ts";
import { trelmoAsk } from "../../core/platform/dialogs.ts";
import { changeState, syncState } from "../account/account-store.ts";

/** What passes by itself mostly does so within days. */
const PATIENCE_MS = 3 * 86_400_000;

export interface Ways {
  logInAgain(): Promise<void>;
  openAccount(): void;
}

/** To be called after a pass that nobody waited for has failed. */
export async function tellStandstill({ logInAgain, openAccount }: Ways): Promise<void> {
  const { lastError, reason, isTold, lastSync = Date.now() } = syncState();
  const needsHelp = reason === "unknown-account" || reason === "stands-still";
  const isStanding = needsHelp || (navigator.onLine && Date.now() - lastSync > PATIENCE_MS);
  // Not over another question, nor into a hand that is dragging: the next pass comes soon.
  if (!lastError || !isStanding || isTold || document.querySelector("dialog[open], :active")) return;
  changeState({ isTold: true });
  const title = "Synchronizace stojí";
  if (reason !== "unknown-account") {
    if (await trelmoAsk(title, lastError, "Otevřít účet")) openAccount();
    return;
  }
  const text =
    "Server tvůj účet nezná, třeba byl smazaný na jiném zařízení. Změny proto zůstávají jen tady. Máš-li už nový účet, odhlas se v Nastavení a přihlas se k němu. „Přihlásit znovu“ obnoví ten starý, a to pro všechny, kdo v něm jsou.";
  if (await trelmoAsk(title, text, "Přihlásit znovu")) await attempt(logInAgain);
}
