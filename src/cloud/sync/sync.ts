/** The account of this device: who is logged in, and when its data meet those of the other devices. */
import { notesOf, recordText } from "../../core/model/merge-texts.ts";
import { isBookkeeping } from "../../core/model/record-joins.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import { raise } from "../../core/platform/page-events.ts";
import { toast } from "../../core/platform/toast.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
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
  storeUser,
  syncUser,
} from "../account/account-store.ts";
import { handOver, lastOwner, ownerOf, rememberOwner } from "../account/device-owner.ts";
import { tellHosts } from "../account/host-token.ts";
import { showRescueKey } from "../account/rescue-key.ts";
import { OFFLINE } from "../server-request.ts";
import { tellStandstill } from "./standstill.ts";
import { type PassResult, type SyncHooks, syncOnce } from "./sync-pass.ts";
import type { Merged, SyncWork } from "./sync-work.ts";
import type { SyncStep } from "./sync-worker.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    /** An account was linked to this device or taken from it. */
    "zelvorn:account": { linked: boolean };
  }
}

const AFTER_WRITE_MS = 8_000;
const AFTER_START_MS = 1_500;
const REPEAT_MS = 120_000;
const MOMENT_MS = 3_000;

export type Sync = ReturnType<typeof setupSync>;

export function setupSync(hooks: SyncHooks, openAccount: () => void) {
  const { work, stop } = startSyncWork();
  let running: { done: Promise<void>; ending: AbortController } | undefined;
  let afterWrite: ReturnType<typeof setTimeout> | undefined;
  let repeating: ReturnType<typeof setInterval> | undefined;

  /** Runs a pass and settles with it, whatever comes of it. A pass that is running already is the one. */
  function syncNow(manual = false): Promise<void> {
    if (!getSyncKey()) return Promise.resolve();
    running ??= begin(manual);
    return running.done;
  }

  /** Brings in what the other devices know by now, and waits for it no longer than a person would. */
  async function meet(): Promise<void> {
    if (!navigator.onLine) return;
    // The one that is running may have asked before.
    const met = Promise.resolve(running?.done).then(() => syncNow());
    await Promise.race([met, new Promise((late) => setTimeout(late, MOMENT_MS))]);
  }

  function begin(manual: boolean) {
    const ending = new AbortController();
    const done = pass(manual, ending.signal).finally(() => {
      if (running?.ending === ending) running = undefined;
    });
    return { done, ending };
  }

  async function pass(manual: boolean, signal: AbortSignal): Promise<void> {
    showAccount("Synchronizuji…");
    try {
      // Other windows have the same databases, and only one of them may sync at a time.
      const result = await navigator.locks.request("trelmo-sync", { signal }, () =>
        syncOnce(work, { ...hooks, tellMerge }, signal),
      );
      if (manual) toast(summary(result));
    } catch (error) {
      if (signal.aborted) return;
      // Without a connection the worker's own files may not come either.
      const isOffline = !navigator.onLine && error instanceof Refusal && error.reason === "not-loaded";
      const message = isOffline ? OFFLINE : sentenceOf(error);
      changeState({ lastError: message, reason: error instanceof Refusal ? error.reason : undefined });
      if (manual) toast(message);
      else void tellStandstill({ logInAgain, openAccount });
    }
    showAccount();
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

  function repeat() {
    clearInterval(repeating);
    repeating = setInterval(() => {
      if (document.visibilityState === "visible") void syncNow();
    }, REPEAT_MS);
  }

  async function link(key: string, user: string, fresh = false): Promise<void> {
    endPass();
    const owner = await ownerOf(key, user);
    const isBack = lastOwner()?.account === owner.account;
    const changed = await handOver(owner);
    storeAccount(key, isBack);
    storeUser(user);
    rememberOwner(owner);
    if (changed.length) await hooks.ownerChanged?.(changed);
    void tellHosts();
    repeat();
    showAccount(fresh ? "Propojení vytvořeno, nahrávám data…" : "Připojuji…");
    raise("zelvorn:account", { linked: true });
    await syncNow(true);
  }

  /** For an account that the server has lost: the key is still here, so nobody has to type a password or leave the screen. */
  async function logInAgain(): Promise<void> {
    await renewAccount();
    endPass();
    storeAccount(getSyncKey());
    await syncNow(true);
  }

  /** The account goes, the data on the device stay. */
  function unlink() {
    forgetAccount();
    void tellHosts();
    showLoggedOut();
  }

  function showLoggedOut() {
    endPass();
    clearInterval(repeating);
    showAccount("Odhlášeno. Data v tomto zařízení zůstala.");
    raise("zelvorn:account", { linked: false });
  }

  async function loginAccount(name: string, password: string, options: LoginOptions = {}) {
    const user = name.trim();
    const { key, fresh } = await loginKey(user, password, options);
    await link(key, user, fresh);
    if (fresh) showRescueKey(true);
    return { fresh };
  }

  /** Links with a key from another device or from paper. */
  async function loginWithKey(text: string, user = ""): Promise<void> {
    const key = normalizeKey(text);
    if (!key) throw new Refusal("Neplatné údaje účtu.");
    await link(key, user.trim());
  }

  const sync = { schedule, syncNow, meet, render: showAccount, loginAccount, loginWithKey, link, logInAgain, unlink };
  setupAccountPanel(sync);
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "visible") void syncNow();
  });
  window.addEventListener("online", () => void syncNow());
  // All windows have one account. Whoever logs in may be somebody else, to whom nothing belongs that is open here.
  window.addEventListener("storage", ({ key, newValue }) => {
    if (key !== KEY_STORAGE) return;
    if (newValue) location.reload();
    else showLoggedOut();
  });

  if (hasLegacyKey()) {
    forgetAccount();
    showAccount(
      "Synchronizace je nově šifrovaná. Vytvoř propojení znovu na zařízení s daty a klíč zadej na ostatních.",
    );
  } else {
    showAccount();
    repeat();
    setTimeout(() => void syncNow(), AFTER_START_MS);
    // Logged in with an earlier version of the app.
    if (getSyncKey() && !lastOwner()) void ownerOf(getSyncKey(), syncUser()).then(rememberOwner);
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
  const notes = disputes.flatMap((dispute) => notesOf(dispute, [dispute]));
  if (notes.length) raise("zelvorn:merge-notes", notes);
}
