/** The desktop companion keeps a full backup on the computer: often enough to help, seldom enough not to be felt. */
import { createWorkerClient } from "../platform/worker-requests.ts";
import { homeOfDatabases } from "./lost-databases.ts";
import { regaining } from "./projects-db.ts";
import { readSettingTexts, type SettingTexts } from "./shared-settings.ts";

const AFTER_LAST_WRITE_MS = 180_000;
const BETWEEN_BACKUPS_MS = 1_800_000;

interface PcBackup {
  /**
   * Makes a backup when this much time has passed without another call, but never soon after the last one. Who works on and on
   * gets one, too.
   */
  schedule(delay?: number): void;
}

/** `send` makes a backup and tells whether the companion has taken it. Every failure is silent: the next write schedules the next attempt. */
export function createPcBackup(send: () => Promise<boolean>): PcBackup {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let last = Number.NEGATIVE_INFINITY;
  /** When the first call came that no backup has followed. */
  let waitingSince: number | undefined;
  let isRunning = false;

  async function backUp() {
    if (isRunning) return;
    isRunning = true;
    waitingSince = undefined;
    try {
      if (await send()) last = performance.now();
    } catch {
      // As above.
    } finally {
      isRunning = false;
    }
  }

  return {
    schedule(delay = AFTER_LAST_WRITE_MS) {
      clearTimeout(timer);
      // Not the time of day, which somebody may set.
      const now = performance.now();
      waitingSince ??= now;
      const due = Math.min(now + delay, waitingSince + BETWEEN_BACKUPS_MS);
      timer = setTimeout(backUp, Math.max(due, last + BETWEEN_BACKUPS_MS) - now);
    },
  };
}

/** All projects as one text would stop the page for a while, so a worker of its own does it and takes its memory along. */
export function backupSender(): () => Promise<boolean> {
  const worker = createWorkerClient<SettingTexts, boolean>(
    () => {
      const { Worker } = homeOfDatabases();
      return new Worker(new URL("./pc-backup-worker.ts", import.meta.url), { type: "module" });
    },
    "Operace se nezdařila.",
    { rest: 0 },
  );
  return () => regaining(() => worker.ask(readSettingTexts()));
}
