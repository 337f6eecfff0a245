/** The account of this device: who is logged in, and when its data meet those of the other devices. */
import { notesOf, recordText } from "../../core/model/merge-texts.ts";
import { isBookkeeping } from "../../core/model/record-joins.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import { canLoadAnew, loadAnew } from "../../core/platform/load-anew.ts";
import { raise } from "../../core/platform/page-events.ts";
import { toast } from "../../core/platform/toast.ts";
import { keepUnfinished } from "../../core/platform/unfinished.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import { allWindowsSaved } from "../../core/session/unsaved-edits.ts";
import { normalizeKey } from "../account/account-key.ts";
import { setupAccountPanel, showAccount } from "../account/account-panel.ts";
import { type LoginOptions, loginKey, renewAccount } from "../account/account-requests.ts";
import {
  changeState,
  forgetAccount,
  getSyncKey,
  hasLegacyKey,
  KEY_STORAGE,
  storeAccount,
  syncUser,
} from "../account/account-store.ts";
import { handOver, lastOwner, ownerOf, rememberOwner } from "../account/device-owner.ts";
import { type FirstWords, leaveWords, takeWords } from "../account/first-words.ts";
import { tellHosts } from "../account/host-token.ts";
import { showLoginNotice } from "../account/login-gate.ts";
import { showRescueKey } from "../account/rescue-key.ts";
import { OFFLINE } from "../server-request.ts";
import type { RecordDispute } from "./both-sides.ts";
import { tellStandstill } from "./standstill.ts";
import { type PassResult, type SyncHooks, syncOnce } from "./sync-pass.ts";
import type { Merged, SyncWork } from "./sync-work.ts";
import type { SyncStep } from "./sync-worker.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    /** An account was linked to this device or taken from it, and the page has not begun anew with that. */
    "zelvorn:account": { linked: boolean };
  }
}

const AFTER_WRITE_MS = 8_000;
const AFTER_START_MS = 1_500;
const REPEAT_MS = 120_000;
const MOMENT_MS = 3_000;

export type Sync = ReturnType<typeof setupSync>;

const LEFT = "Odhlášeno. Data v tomto zařízení zůstala.";
const LEFT_UNSENT =
  "Odhlášeno. Data v tomto zařízení zůstala. Poslední změny možná ještě nejsou na ostatních zařízeních: odešlou se, až se tu znovu přihlásíš.";

export function setupSync(hooks: SyncHooks, openAccount: () => void) {
  const { work, stop } = startSyncWork();
  /** The account whose records this page shows. */
  let page = lastOwner()?.account;
  /** Whether they have logged out since. */
  let isLeft = false;
  let running: { done: Promise<boolean>; ending: AbortController } | undefined;
  let afterWrite: ReturnType<typeof setTimeout> | undefined;

  /** Runs a pass and says whether it went well. A pass that is running already is the one. */
  function syncNow(manual = false): Promise<boolean> {
    if (!getSyncKey()) return Promise.resolve(false);
    running ??= begin(manual);
    return running.done;
  }

  /** Exchanges with the other devices all there is by now, and waits for it no longer than a person would. */
  async function meet(): Promise<boolean> {
    if (!navigator.onLine) return false;
    // The one that is running may have asked before.
    const met = Promise.resolve(running?.done).then(() => syncNow());
    return Promise.race([met, new Promise<boolean>((late) => setTimeout(late, MOMENT_MS, false))]);
  }

  function begin(manual: boolean) {
    const ending = new AbortController();
    const done = pass(manual, ending.signal).finally(() => {
      if (running?.ending === ending) running = undefined;
    });
    return { done, ending };
  }

  async function pass(manual: boolean, signal: AbortSignal): Promise<boolean> {
    showAccount("Synchronizuji…");
    let isDone = false;
    try {
      // Other windows have the same databases, and only one of them may sync at a time.
      const result = await navigator.locks.request("trelmo-sync", { signal }, () =>
        syncOnce(work, { ...hooks, tellMerge }, signal),
      );
      isDone = true;
      if (manual) toast(summary(result));
    } catch (error) {
      if (signal.aborted) return false;
      // Without a connection the worker's own files may not come either.
      const isOffline = !navigator.onLine && error instanceof Refusal && error.reason === "not-loaded";
      const message = isOffline ? OFFLINE : sentenceOf(error);
      changeState({ lastError: message, reason: error instanceof Refusal ? error.reason : undefined });
      if (manual) toast(message);
      else void tellStandstill({ logInAgain, openAccount });
    }
    showAccount();
    return isDone;
  }

  /** Ends a pass at once: from here on it writes nothing, neither records nor its base. */
  function endPass() {
    running?.ending.abort();
    running = undefined;
    stop();
  }

  /** Restarts the wait after which a pass follows the last write. */
  function schedule() {
    clearTimeout(afterWrite);
    if (getSyncKey()) afterWrite = setTimeout(() => void syncNow(), AFTER_WRITE_MS);
  }

  /** `text` is what the person reads once everything is there. */
  async function link(key: string, user: string, text: string, isFresh = false): Promise<void> {
    endPass();
    const isFirst = lastOwner() === undefined;
    if (!isFirst && !(await canLoadAnew())) throw new Refusal(OFFLINE);
    // It still holds what belongs to the person before.
    if (isLeft) return loadAnew();
    const disputes = await handOver(key, user, hooks.untouched);
    const words = { toast: text, login: { isFresh, notes: notesAbout(disputes) } };
    if (isFirst) {
      page = lastOwner()?.account;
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
    await syncNow(true);
    if (text) toast(text);
    if (login?.isFresh) showRescueKey(true);
  }

  /** For an account that the server has lost: the key is still here, so nobody has to type a password or leave the screen. */
  async function logInAgain(): Promise<void> {
    await renewAccount();
    endPass();
    storeAccount(getSyncKey());
    await syncNow(true);
  }

  /** The other devices get what was made here until now, as far as a person would wait for it. */
  async function logOut(signal: AbortSignal): Promise<void> {
    const isSent = (await allWindowsSaved(MOMENT_MS)) && (await meet());
    signal.throwIfAborted();
    await leave({ status: isSent ? LEFT : LEFT_UNSENT });
  }

  /** The account goes, the data on the device stay. */
  async function leave(words: FirstWords): Promise<void> {
    await hooks.beforeSync?.();
    await keepUnfinished();
    endPass();
    forgetAccount();
    leaveWords(words);
    return loadAnew(() => showLogin(words.status));
  }

  /** For as long as the page can't be loaded anew. */
  function showLogin(status = "") {
    isLeft = true;
    for (const box of document.querySelectorAll<HTMLDialogElement>("dialog[open]")) box.close();
    showAccount(status);
    showLoginNotice(status);
    raise("zelvorn:account", { linked: false });
  }

  /** `textOf` says what the person reads in the end, who may have got a new account. */
  async function loginAccount(
    name: string,
    password: string,
    textOf: (isFresh: boolean) => string,
    options: LoginOptions = {},
  ) {
    const user = name.trim();
    const { key, fresh } = await loginKey(user, password, options);
    await link(key, user, textOf(fresh), fresh);
  }

  /** Links with a key from another device or from paper. */
  async function loginWithKey(typed: string, text = "", user = ""): Promise<void> {
    const key = normalizeKey(typed);
    if (!key) throw new Refusal("Neplatné údaje účtu.");
    await link(key, user.trim(), text);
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
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "visible") void syncNow();
  });
  window.addEventListener("online", () => void syncNow());
  // All windows have one account. A page that has slept meanwhile may hold what belongs to somebody who is gone by now.
  window.addEventListener("storage", async ({ key }) => {
    if (key !== KEY_STORAGE) return;
    endPass();
    if (lastOwner()?.account !== page) return loadAnew(showLogin);
    await keepUnfinished();
    const isStored = Promise.resolve(hooks.beforeSync?.()).then(
      () => true,
      () => false,
    );
    await loadAnew(showLogin, await isStored);
  });

  setInterval(() => {
    if (document.visibilityState === "visible") void syncNow();
  }, REPEAT_MS);

  const words = takeWords();
  if (hasLegacyKey()) {
    forgetAccount();
    showAccount(
      "Synchronizace je nově šifrovaná. Vytvoř propojení znovu na zařízení s daty a klíč zadej na ostatních.",
    );
  } else if (words.login) void welcome(words);
  else {
    showAccount(words.status);
    showLoginNotice(words.status ?? "");
    if (words.toast) toast(words.toast);
    setTimeout(() => void syncNow(), AFTER_START_MS);
  }
  // Logged in with an earlier version of the app.
  if (getSyncKey() && !page) {
    void ownerOf(getSyncKey(), syncUser()).then((owner) => {
      rememberOwner(owner);
      page = owner.account;
    });
  }
  void tellHosts();
  return sync;
}

function startSyncWork(): { work: SyncWork; stop(): void } {
  const worker = createWorkerClient<SyncStep, unknown>(
    () => new Worker(new URL("./sync-worker.ts", import.meta.url), { type: "module" }),
    // Its requests answer for their own failures, so only its script can be missing.
    OFFLINE,
  );
  const step = <Name extends keyof SyncWork>(name: Name) =>
    ((argument: unknown) => worker.ask({ step: name, argument } as SyncStep)) as SyncWork[Name];
  return {
    work: { look: step("look"), merge: step("merge"), push: step("push") },
    stop: () => worker.stop("Synchronizace byla ukončena."),
  };
}

function summary({ changed, pushed, joined }: PassResult): string {
  if (!changed && !pushed) return "Vše je aktuální.";
  const solved = joined ? ` · ${joined} souběžných úprav vyřešeno` : "";
  return `Synchronizováno · ${changed} změn staženo${pushed ? ", odesláno" : ""}${solved}`;
}

/** What was joined is a short message; of what only one could stay is there until somebody has read it. */
function tellMerge({ joined, disputes }: Pick<Merged, "joined" | "disputes">) {
  const written = joined.filter(({ key }) => !isBookkeeping(key));
  const [first] = written;
  if (first && written.length === 1) {
    toast(`Synchronizace spojila úpravy z obou zařízení: ${recordText(first)}.`);
  } else if (first) toast(`Synchronizace spojila úpravy z obou zařízení u ${written.length} záznamů.`);
  if (disputes.length) raise("zelvorn:merge-notes", notesAbout(disputes));
}

const notesAbout = (disputes: readonly RecordDispute[]) => disputes.flatMap((dispute) => notesOf(dispute, [dispute]));
