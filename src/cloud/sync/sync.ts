/**
 * How an account comes to this device and leaves it. The page shows the records of one account only:
 * 1. `link` makes the device that of the account (`device-owner.ts`), and the page begins anew with what belongs to it.
 * 2. `logOut` sends what was made until then, `leave` stores what is unfinished and forgets the key. The records stay here.
 * 3. The other windows `follow` as soon as the stored key changes.
 * When the records travel is told in `schedule.ts`, and how in `sync-pass.ts`.
 */

import { Refusal } from "../../core/model/refusal.ts";
import { TO_BE_CONTINUED } from "../../core/platform/dialogs.ts";
import { byId } from "../../core/platform/elements.ts";
import { onSettingElsewhere } from "../../core/platform/key-value.ts";
import { canLoadAnew, loadAnew } from "../../core/platform/load-anew.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import { toast } from "../../core/platform/toast.ts";
import { keepUnfinished } from "../../core/platform/unfinished.ts";
import type { MergeNote } from "../../core/screens/merge-notes.ts";
import { allWindowsSaved, noteUnsaved } from "../../core/session/unsaved-edits.ts";
import { normalizeKey } from "../account/account-key.ts";
import { setupAccountPanel, showAccount } from "../account/account-panel.ts";
import { type LoginOptions, loginKey, openSpace } from "../account/account-requests.ts";
import { changeState, forgetAccount, getSyncKey, KEY_STORAGE, storeAccount } from "../account/account-store.ts";
import { aloneAtLogin, handOver, hasPutAside, lastOwner, noteLeaving, wasHere } from "../account/device-owner.ts";
import { type FirstWords, leaveWords, takeWords } from "../account/first-words.ts";
import { tellHosts } from "../account/host-token.ts";
import { showLoginNotice } from "../account/login-gate.ts";
import { showRescueKey } from "../account/rescue-key.ts";
import { OFFLINE } from "../server-request.ts";
import { notesAbout, schedulePasses } from "./schedule.ts";
import type { SyncHooks } from "./sync-pass.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    /** An account was linked to this device or taken from it, and the page has not begun anew with that. */
    "zelvorn:account": { linked: boolean };
  }
}

const AFTER_START_MS = 1_500;
/** Other windows save within a moment. */
const SAVING_MS = 3_000;

export type Sync = ReturnType<typeof setupSync>;

const LOGGED_OUT = "Odhlášeno. Data v tomto zařízení zůstala.";
const LOGGED_OUT_UNSENT =
  "Odhlášeno. Data v tomto zařízení zůstala. Poslední změny možná ještě nejsou na ostatních zařízeních: odešlou se, až se tu znovu přihlásíš.";

export function setupSync(hooks: SyncHooks, openAccount: () => void) {
  const { syncNow, meet, endPass, schedule } = schedulePasses(hooks, { logInAgain, openAccount });
  /** The account whose records this page shows. */
  let shown = lastOwner()?.account;
  /** Whether they have logged out since. */
  let isLoggedOut = false;

  /** `textOf` says what the person reads in the end, who may have got a new account. */
  async function loginAccount(
    name: string,
    password: string,
    textOf: (isFresh: boolean) => string,
    options: LoginOptions = {},
  ) {
    const user = name.trim();
    const { key, fresh } = await loginKey(user, password, options);
    // Two pupils of one name may have chosen the same password, too. Whoever reads slowly must not miss it.
    const text = `Účet „${user}“ už existoval. Není-li tvůj, odhlas se a zvol jiné jméno.`;
    await link(key, user, textOf(fresh), fresh, options.create && !fresh ? [{ text, isAlone: true }] : []);
  }

  /** Links with a key from another device or from paper. */
  async function loginWithKey(typed: string, text = "", user = ""): Promise<void> {
    const key = normalizeKey(typed);
    if (!key) throw new Refusal("Neplatné údaje účtu.");
    if (!(await openSpace(key)) || (await wasHere(key))) return link(key, user.trim(), text);
    throw new Refusal("Účet s tímhle klíčem neexistuje. Zkontroluj překlepy.");
  }

  /** `text` is what the person reads once everything is there. */
  async function link(
    key: string,
    user: string,
    text: string,
    isFresh = false,
    notes: readonly MergeNote[] = [],
  ): Promise<void> {
    endPass();
    const isFirst = shown === undefined && lastOwner() === undefined;
    if (!isFirst && !(await canLoadAnew())) throw new Refusal(OFFLINE);
    // This page still holds what belongs to the person before, or somebody has just logged in in another window.
    const disputes = await aloneAtLogin(async () => {
      if (isLoggedOut || getSyncKey()) return undefined;
      // What they write from now on would come between the two people.
      if (!(await allWindowsSaved(SAVING_MS))) throw new Refusal("Zavři ostatní okna Zelvornu.");
      return handOver(key, user, hooks.untouched);
    });
    if (!disputes) return loadAnew();
    if (!isFresh) changeState({ isAwaited: true });
    const words = { toast: text, login: { isFresh, notes: [...notes, ...notesAbout(disputes)] } };
    if (isFirst) {
      shown = lastOwner()?.account;
      void tellHosts();
      raise("zelvorn:account", { linked: true });
      return welcome(words);
    }
    leaveWords(words);
    return loadAnew();
  }

  /** The first moments of an account on this device. */
  async function welcome({ toast: text, login }: FirstWords): Promise<void> {
    showAccount(login?.isFresh ? "Propojení vytvořeno, nahrávám data…" : "Připojuji…");
    if (login?.notes.length) raise("zelvorn:merge-notes", login.notes);
    // A pass that failed has said why.
    if ((await syncNow(true)) && text) toast(text);
    if (login?.isFresh) showRescueKey(true);
  }

  /** For an account that the server has lost: the key is still here, so nobody has to type a password or leave the screen. */
  async function logInAgain(): Promise<void> {
    await openSpace(getSyncKey());
    endPass();
    storeAccount(getSyncKey());
    await syncNow(true);
  }

  /** The other devices get what was made here until now, as far as a person would wait for it. */
  async function logOut(signal: AbortSignal): Promise<void> {
    const isSent = (await allWindowsSaved(SAVING_MS)) && (await meet());
    signal.throwIfAborted();
    await leave({ status: isSent ? LOGGED_OUT : LOGGED_OUT_UNSENT });
  }

  /** The account goes, the data on the device stay. */
  async function leave(words: FirstWords): Promise<void> {
    await hooks.beforeSync?.();
    await keepUnfinished();
    endPass();
    // Without room for it the login is forgotten as well as the browser does it.
    await noteLeaving().catch(() => {});
    forgetAccount();
    leaveWords(words);
    return loadAnew(() => showLogin(words.status));
  }

  /** For as long as the page can't be loaded anew. */
  function showLogin(status = "") {
    isLoggedOut = true;
    for (const box of document.querySelectorAll<HTMLDialogElement>("dialog[open]")) box.close(TO_BE_CONTINUED);
    showAccount(status);
    showLoginNotice(status);
    raise("zelvorn:account", { linked: false });
  }

  const sync = {
    schedule,
    syncNow,
    meet,
    render: showAccount,
    loginAccount,
    loginWithKey,
    link,
    logInAgain,
    logOut,
    leave,
  };
  setupAccountPanel(sync);
  const isMine = () => getSyncKey() !== "" && lastOwner()?.account === shown;
  // All windows have one account. A page that comes back out of the browser's memory hasn't heard of another one.
  onSettingElsewhere(KEY_STORAGE, () => void follow());
  window.addEventListener("pageshow", ({ persisted }) => void (persisted && !isMine() && follow()));

  /** Somebody has logged in or out in another window. */
  async function follow(): Promise<void> {
    endPass();
    noteUnsaved(true);
    // What is open here belongs to somebody who is gone by now.
    if (lastOwner()?.account !== shown) return loadAnew(showLogin);
    await keepUnfinished();
    const isStored = Promise.resolve(hooks.beforeSync?.()).then(
      () => true,
      () => false,
    );
    await loadAnew(showLogin, await isStored);
  }

  const words = takeWords();
  if (words.login) void welcome(words);
  else {
    showAccount(words.status);
    showLoginNotice(words.status ?? "");
    if (words.toast) toast(words.toast);
    setTimeout(() => void syncNow(), AFTER_START_MS);
  }
  void tellHosts();
  const aside = byId("data-aside");
  const showAside = async () => {
    // Whoever opens the databases says what is wrong with them.
    aside.hidden = !(await hasPutAside().catch(() => false));
  };
  void showAside();
  // The first record of their own closes the way back.
  const followRecords = () => aside.hidden || showAside();
  on("trelmo-local-change", followRecords);
  on("trelmo-sync-applied", followRecords);
  return sync;
}
