/** The kernel works on one thing at a time, and the editor is locked meanwhile. */
import type { CadClient } from "../cad-interface.ts";

export interface ExactJob {
  isStopped: boolean;
}

export interface ExactWork {
  isBusy(): boolean;
  /**
   * Answers nothing when other work is going on, or when another project was shown meanwhile: then neither a result nor a
   * failure matters to anybody. Otherwise a failure is the caller's to show.
   */
  run<Result>(task: (job: ExactJob) => Promise<Result>): Promise<Result | undefined>;
  /** Waits for what is going on, but not forever. */
  whenIdle(): Promise<void>;
  stop(): void;
  /** Stops the work and forgets it. */
  reset(): void;
}

const POLL_MS = 200;
const MAX_POLLS = 150;

export function createExactWork(client: Pick<CadClient, "cancel">, changed: (isBusy: boolean) => void): ExactWork {
  let current: ExactJob | undefined;

  function setCurrent(job: ExactJob | undefined) {
    current = job;
    changed(job !== undefined);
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
    async whenIdle() {
      for (let poll = 0; poll < MAX_POLLS && current; poll++) {
        await new Promise((resolve) => setTimeout(resolve, POLL_MS));
      }
    },
    stop,
    reset() {
      stop();
      if (current) setCurrent(undefined);
    },
  };
}
