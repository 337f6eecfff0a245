/** The kernel works on one thing at a time, and the editor is locked meanwhile. */
import type { CadClient } from "../cad-interface.ts";

interface ExactJob {
  isStopped: boolean;
}

interface ExactWork {
  isBusy(): boolean;
  /**
   * Returns undefined when other work is going on, or when another project was shown meanwhile: then neither a result nor a
   * failure matters to anybody. Otherwise a failure is the caller's to show.
   */
  run<Result>(task: (job: ExactJob) => Promise<Result>): Promise<Result | undefined>;
  /** Waits for what is going on, or until the signal is aborted. */
  whenIdle(signal?: AbortSignal): Promise<void>;
  stop(): void;
  /** Stops the work and forgets it. */
  reset(): void;
}

export function createExactWork(client: Pick<CadClient, "cancel">, changed: (isBusy: boolean) => void): ExactWork {
  let current: ExactJob | undefined;
  const waiting = new Set<() => void>();

  function setCurrent(job: ExactJob | undefined) {
    current = job;
    changed(job !== undefined);
    if (job) return;
    for (const go of waiting) go();
    waiting.clear();
  }
  function stop() {
    if (current) current.isStopped = true;
    client.cancel();
  }

  return {
    isBusy: () => current !== undefined,
    async run(task) {
      if (current) return undefined;
      const job = { isStopped: false };
      setCurrent(job);
      try {
        const result = await task(job);
        return current === job ? result : undefined;
      } catch (error) {
        if (current === job) throw error;
        return undefined;
      } finally {
        if (current === job) setCurrent(undefined);
      }
    },
    async whenIdle(signal) {
      while (current && !signal?.aborted) {
        await new Promise<void>((resolve) => {
          waiting.add(resolve);
          signal?.addEventListener("abort", () => resolve(), { once: true });
        });
      }
    },
    stop,
    reset() {
      stop();
      if (current) setCurrent(undefined);
    },
  };
}
