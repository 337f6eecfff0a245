/** Lets one window wait until the others have saved: whoever has unsaved edits holds a lock as long as they wait. */
const LOCK = "trelmo-unsaved";

let release: (() => void) | undefined;

export function noteUnsaved(isUnsaved: boolean): void {
  if (isUnsaved === (release !== undefined)) return;
  release?.();
  release = undefined;
  if (!isUnsaved) return;
  const saved = new Promise<void>((resolve) => {
    release = resolve;
  });
  void navigator.locks.request(LOCK, { mode: "shared" }, () => saved);
}

/** False when some window has edits after this time that it cannot save. */
export const allWindowsSaved = (patienceMs: number): Promise<boolean> =>
  navigator.locks.request(LOCK, { signal: AbortSignal.timeout(patienceMs) }, () => true).catch(() => false);
