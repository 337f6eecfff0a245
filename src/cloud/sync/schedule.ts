/** When the data of this device meet those of the others: after each write, now and then, and when somebody asks for it. */
import { notesOf, recordText } from "../../core/model/merge-texts.ts";
import { joined } from "../../core/model/phrases.ts";
import { isBookkeeping } from "../../core/model/record-joins.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import { raise } from "../../core/platform/page-events.ts";
import { toast } from "../../core/platform/toast.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import { homeOfDatabases } from "../../core/store/lost-databases.ts";
import { regaining } from "../../core/store/projects-db.ts";
import { showAccount } from "../account/account-panel.ts";
import { changeState, getSyncKey } from "../account/account-store.ts";
import { OFFLINE } from "../server-request.ts";
import type { RecordDispute } from "./both-sides.ts";
import { tellStandstill, type Ways } from "./standstill.ts";
import { type PassResult, type SyncHooks, syncOnce } from "./sync-pass.ts";
import type { Merged, SyncWork } from "./sync-work.ts";
import type { SyncStep } from "./sync-worker.ts";

const AFTER_WRITE_MS = 8_000;
/** Whoever works on and on isn't put off for longer: some computers forget everything as soon as their person goes. */
const AT_MOST_MS = 30_000;
const REPEAT_MS = 120_000;
const MOMENT_MS = 3_000;

/** Without an account every pass is over at once. */
export function schedulePasses(hooks: SyncHooks, ways: Ways) {
  const { work, stop } = startSyncWork();
  let running: { done: Promise<boolean>; ending: AbortController; isOffline: boolean } | undefined;
  let afterWrite: ReturnType<typeof setTimeout> | undefined;
  /** Runs as long as a write waits. */
  let atLatest: ReturnType<typeof setTimeout> | undefined;

  /** Runs a pass and says whether it went well. A pass that is running already is the one. */
  function syncNow(manual = false): Promise<boolean> {
    if (!getSyncKey()) return Promise.resolve(false);
    running ??= begin(manual);
    return running.done;
  }

  /** Exchanges with the other devices all there is by now: a pass that is running may have looked before. */
  async function syncAll(): Promise<boolean> {
    const before = running;
    await before?.done;
    return !before?.ending.signal.aborted && syncNow();
  }

  /** The same, and waits for it no longer than a person would. */
  async function meet(): Promise<boolean> {
    if (!navigator.onLine) return false;
    return Promise.race([syncAll(), new Promise<boolean>((late) => setTimeout(late, MOMENT_MS, false))]);
  }

  function begin(manual: boolean) {
    const ending = new AbortController();
    const isOffline = !navigator.onLine;
    const done = pass(manual, ending.signal).finally(() => {
      if (running?.ending === ending) running = undefined;
    });
    return { done, ending, isOffline };
  }

  async function pass(manual: boolean, signal: AbortSignal): Promise<boolean> {
    showAccount("Synchronizuji…");
    let isDone = false;
    try {
      // Other windows have the same databases, and only one of them may sync at a time.
      const result = await navigator.locks.request("trelmo-sync", { signal }, () =>
        regaining(() => syncOnce(work, { ...hooks, tellMerge }, signal)),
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
      else void tellStandstill(ways);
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
    if (!getSyncKey()) return;
    afterWrite = setTimeout(sendWrites, AFTER_WRITE_MS);
    atLatest ??= setTimeout(sendWrites, AT_MOST_MS);
  }

  function sendWrites() {
    clearTimeout(afterWrite);
    clearTimeout(atLatest);
    atLatest = undefined;
    void syncAll();
  }

  /** A pass that began when the page was hidden, and slept with it, may have looked long ago. Once hidden, it may sleep at any moment. */
  const whenSeen = () => {
    if (document.visibilityState === "visible" || atLatest !== undefined) sendWrites();
  };
  document.addEventListener("visibilitychange", whenSeen);
  window.addEventListener("online", () => {
    // One that began without a connection may wait for the worker's files for two minutes yet.
    if (running?.isOffline) endPass();
    void syncAll();
  });
  setInterval(whenSeen, REPEAT_MS);
  return { syncNow, meet, endPass, schedule };
}

function startSyncWork(): { work: SyncWork; stop(): void } {
  const worker = createWorkerClient<SyncStep, unknown>(
    () => {
      const { Worker } = homeOfDatabases();
      return new Worker(new URL("./sync-worker.ts", import.meta.url), { type: "module" });
    },
    // Its requests answer for their own failures, so only its script can be missing.
    OFFLINE,
  );
  const step = <Name extends keyof SyncWork>(name: Name) =>
    ((argument: unknown) => worker.ask({ step: name, argument } as SyncStep)) as SyncWork[Name];
  return {
    work: { look: step("look"), merge: step("merge"), settle: step("settle"), push: step("push") },
    stop: () => worker.stop("Synchronizace byla ukončena."),
  };
}

function summary({ changed, pushed, joined: edits }: PassResult): string {
  if (!changed && !pushed) return "Vše je aktuální.";
  const solved = edits > 0 && `vyřešeno souběžných úprav: ${edits}`;
  return joined("Synchronizováno", `staženo změn: ${changed}`, pushed && "odesláno", solved);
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

export const notesAbout = (disputes: readonly RecordDispute[]) =>
  disputes.flatMap((dispute) => notesOf(dispute, [dispute]));
