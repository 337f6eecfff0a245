/** The desktop companion keeps a full backup on the computer: often enough to help, seldom enough not to be felt. */

const AFTER_LAST_WRITE_MS = 180_000;
const BETWEEN_BACKUPS_MS = 1_800_000;
const TIMEOUT_MS = 180_000;

/** The file that the companion stores, and that the inbox takes back. */
interface FullBackupFile {
  format: "trelmo-full-backup";
  version: 1;
  savedAt: string;
  records: Readonly<Record<string, unknown>>;
}

export interface PcBackup {
  /** Makes a backup when this much time has passed without another call, but never soon after the last one. */
  schedule(delay?: number): void;
}

/** Every failure is silent: the next write schedules the next attempt. */
export function createPcBackup(collectLocal: () => Promise<Readonly<Record<string, unknown>>>): PcBackup {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let last = 0;
  let isRunning = false;

  async function backUp() {
    if (isRunning) return;
    isRunning = true;
    try {
      const file: FullBackupFile = {
        format: "trelmo-full-backup",
        version: 1,
        savedAt: new Date().toISOString(),
        records: await collectLocal(),
      };
      const answer = await fetch("/__quomar/backup", {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify(file),
        signal: AbortSignal.timeout(TIMEOUT_MS),
      });
      if (answer.ok) last = Date.now();
    } catch {
      // As above.
    } finally {
      isRunning = false;
    }
  }

  return {
    schedule(delay = AFTER_LAST_WRITE_MS) {
      clearTimeout(timer);
      timer = setTimeout(backUp, Math.max(delay, last + BETWEEN_BACKUPS_MS - Date.now()));
    },
  };
}
