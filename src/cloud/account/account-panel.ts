/** The account in the settings: what is linked, when it last synced, and the ways in and out. */
import { sentenceOf } from "../../core/model/refusal.ts";
import { attempt } from "../../core/platform/attempt.ts";
import { confirmDialog } from "../../core/platform/dialogs.ts";
import { button, byId, input, onSubmit } from "../../core/platform/elements.ts";
import { KEY_FORM, normalizeKey } from "./account-key.ts";
import { createLink, deleteAccount } from "./account-requests.ts";
import { getSyncKey, syncState, syncUser } from "./account-store.ts";
import type { FirstWords } from "./first-words.ts";
import { copyText, setupRescueKey, showRescueKey } from "./rescue-key.ts";

/** Brings the panel up to date; the message stands until the next call. */
export function showAccount(message?: string): void {
  const { key, lastSync, lastError, reason, isAwaited = false } = syncState();
  document.body.classList.toggle("awaits-records", isAwaited && reason !== "unknown-account");
  byId("sync-linked").hidden = !key;
  byId("sync-unlinked").hidden = Boolean(key);
  for (const id of ["sync-again", "sync-again-note"]) byId(id).hidden = reason !== "unknown-account";
  byId("sync-key-value").textContent = key;
  maskKey(true);
  byId("sync-user-line").hidden = !syncUser();
  byId("sync-user-name").textContent = syncUser();
  const last = lastSync ? TIME.format(lastSync) : "zatím nikdy";
  const state = lastError ? `⚠ ${lastError}` : `Poslední synchronizace: ${last}`;
  byId("sync-status").textContent = message ?? (key ? state : "Zařízení zatím není propojené.");
}

const TIME = new Intl.DateTimeFormat("cs", { day: "numeric", month: "numeric", hour: "numeric", minute: "2-digit" });

function maskKey(masked: boolean): void {
  byId("sync-key-value").classList.toggle("masked", masked);
  byId("sync-key-value").ariaHidden = String(masked);
  button("sync-key-toggle").textContent = masked ? "Ukázat klíč" : "Skrýt klíč";
}

/** What the buttons of the panel do. */
interface AccountActions {
  syncNow(manual: boolean): Promise<unknown>;
  loginAccount(name: string, password: string, textOf: (isFresh: boolean) => string): Promise<void>;
  loginWithKey(key: string): Promise<void>;
  link(key: string, user: string, text: string, isFresh: boolean): Promise<void>;
  logInAgain(): Promise<void>;
  logOut(signal: AbortSignal): Promise<void>;
  leave(words: FirstWords): Promise<void>;
}

export function setupAccountPanel(sync: AccountActions) {
  setupRescueKey();

  onSubmit("sync-login-form", async () => {
    const name = input("sync-login-name").value.trim();
    const password = input("sync-login-password");
    await whileBusy(button("sync-login-submit"), async () => {
      showAccount("Přihlašuji…");
      await sync.loginAccount(name, password.value, (isFresh) =>
        isFresh ? `Účet „${name}“ založen. Na telefonu se přihlas stejným jménem a heslem.` : `Přihlášen jako ${name}.`,
      );
      password.value = "";
    });
  });
  button("sync-create").onclick = () =>
    whileBusy(button("sync-create"), async () => sync.link(await createLink(), "", "", true));
  onSubmit("sync-join-form", async () => {
    const field = input("sync-join-key");
    const key = normalizeKey(field.value);
    if (!key) return showAccount(KEY_FORM);
    field.value = "";
    await whileBusy(button("sync-join-submit"), () => sync.loginWithKey(key));
  });

  button("sync-now").onclick = () => sync.syncNow(true);
  button("sync-again").onclick = () => whileBusy(button("sync-again"), sync.logInAgain);
  button("sync-key-toggle").onclick = () => maskKey(!byId("sync-key-value").classList.contains("masked"));
  button("sync-key-copy").onclick = () =>
    copyText(getSyncKey(), "Klíč zkopírován.", "Kopírování není dostupné, opiš klíč ručně.");
  button("sync-recovery").onclick = () => showRescueKey();
  button("sync-unlink").onclick = () =>
    confirmDialog(
      "Odpojit zařízení?",
      "Data v tomto zařízení zůstanou. Synchronizace se zastaví, dokud se znovu nepřihlásíš.",
      () => void attempt(sync.logOut, "Odhlašuji…"),
      "Odpojit",
    );
  button("sync-delete-account").onclick = () =>
    confirmDialog(
      "Smazat účet ze serveru?",
      "Účet a všechna jeho data na serveru (synchronizované projekty, sdílené odkazy, modely v galerii) se trvale smažou. Projekty v tomto zařízení zůstanou. Tohle nejde vrátit.",
      () => void deleteFromServer(),
      "Smazat účet",
    );

  const deleteFromServer = () =>
    attempt(async (signal) => {
      await deleteAccount(signal);
      const status = "Účet byl smazán ze serveru. Data v tomto zařízení zůstala.";
      await sync.leave({ status, toast: "Účet byl smazán." });
    }, "Mažu účet ze serveru…");
}

/** Keeps the button out of reach meanwhile. A failure stands in the panel. */
async function whileBusy(pressed: HTMLButtonElement, act: () => Promise<unknown>): Promise<void> {
  pressed.disabled = true;
  try {
    await act();
  } catch (error) {
    showAccount(sentenceOf(error));
  } finally {
    pressed.disabled = false;
  }
}
