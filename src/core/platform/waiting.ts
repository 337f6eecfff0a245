/** The answer, or the reason of the signal when that is aborted before. */
export async function unlessAborted<Answer>(answer: Promise<Answer>, signal: AbortSignal | undefined): Promise<Answer> {
  if (!signal) return answer;
  signal.throwIfAborted();
  const done = new AbortController();
  const stopped = new Promise<never>((_, reject) => {
    signal.addEventListener("abort", () => reject(signal.reason), { signal: done.signal });
  });
  try {
    return await Promise.race([answer, stopped]);
  } finally {
    done.abort();
  }
}

/** Aborts after so many milliseconds, or with the other signal. */
export const timeLimit = (ms: number, signal?: AbortSignal): AbortSignal =>
  AbortSignal.any([AbortSignal.timeout(ms), ...(signal ? [signal] : [])]);

/** The moment when the page has nothing to do for the person, or two seconds later. */
export const idle = (): Promise<void> =>
  new Promise((go) => {
    // Not every browser can tell.
    if ("requestIdleCallback" in window) requestIdleCallback(() => go(), { timeout: 2000 });
    else setTimeout(go, 50);
  });
