/** The page's one way to ask a worker. The worker's side is `answerRequests`. */
import { Refusal, receivedError, type SentError } from "../model/refusal.ts";
import { whyNotLoaded } from "./loaded-once.ts";

type Message<Answer> =
  | { isReady: true }
  | { id: number; answer: Answer }
  | { id: number; error: SentError }
  | { id: number; progress: unknown };

/** The longest that the files of a worker may take to come. */
const LOADING_MS = 120_000;

export interface AskOptions {
  /** Buffers that the worker takes over instead of copying them. */
  readonly transfer?: readonly Transferable[];
  readonly onProgress?: ((progress: unknown) => void) | undefined;
  /** When it is aborted the request fails with its reason, and what is being computed for it ends. */
  readonly signal?: AbortSignal | undefined;
  /** The longest that the worker may take; waiting behind other requests or for its files doesn't count. */
  readonly limit?: { readonly ms: number; readonly text: string };
}

interface WorkerClient<Request, Answer> {
  /** Requests are computed one at a time, in the order they came, so that each can be stopped without the others. */
  ask(request: Request, options?: AskOptions): Promise<Answer>;
  /** Loads the worker while nobody waits for it yet. */
  prepare(): void;
  /** Ends the worker; whoever still waits gets the message. The next request starts a new worker. */
  stop(message: string): void;
}

interface Job<Request, Answer> extends AskOptions {
  readonly request: Request;
  resolve(answer: Answer): void;
  reject(reason: unknown): void;
}

export interface WorkerLife {
  /** Milliseconds without work after which it ends; with 0 each request gets a worker of its own, which takes its memory along. */
  readonly rest?: number;
  /** A library that ran out of memory would fail from then on: after an error the next request gets a new worker. */
  readonly isFragile?: boolean;
}

/** `failure` is what the user reads when the worker dies. */
export function createWorkerClient<Request, Answer>(
  start: () => Worker,
  failure: string,
  { rest = Infinity, isFragile = false }: WorkerLife = {},
): WorkerClient<Request, Answer> {
  const waiting: Job<Request, Answer>[] = [];
  let worker: Worker | undefined;
  let running: Job<Request, Answer> | undefined;
  /** Of the running request, or of the rest after it. */
  let timer: ReturnType<typeof setTimeout> | undefined;
  let last = 0;
  /** Whether the files of the present worker have come. */
  let isThere = false;

  function end() {
    worker?.terminate();
    worker = undefined;
  }

  function next() {
    clearTimeout(timer);
    running = waiting.shift();
    if (!running) {
      if (worker && rest < Infinity) timer = setTimeout(end, rest);
      return;
    }
    const { request, transfer = [] } = running;
    try {
      worker ??= started();
      worker.postMessage({ id: ++last, request }, [...transfer]);
      if (isThere) limitWork();
    } catch (error) {
      finish((job) => job.reject(error));
    }
  }

  function limitWork() {
    const limit = running?.limit;
    if (limit) timer = setTimeout(() => fail(new Refusal(limit.text)), limit.ms);
  }

  function finish(settle: (job: Job<Request, Answer>) => void) {
    const job = running;
    if (rest === 0) end();
    next();
    if (job) settle(job);
  }

  /** The worker's files have not come. */
  function failToLoad() {
    const reason = whyNotLoaded();
    end();
    finish((job) => void reason.then((text) => job.reject(new Refusal(text, { reason: "not-loaded" }))));
  }

  /** What the worker is doing can only be stopped by ending it. */
  function fail(reason: unknown) {
    end();
    finish((job) => job.reject(reason));
  }

  function started(): Worker {
    const fresh = start();
    isThere = false;
    const loading = setTimeout(() => worker === fresh && failToLoad(), LOADING_MS);
    fresh.onmessage = ({ data }: MessageEvent<Message<Answer>>) => {
      clearTimeout(loading);
      if (!isThere && worker === fresh) {
        isThere = true;
        limitWork();
      }
      if ("isReady" in data || worker !== fresh || !running || data.id !== last) return;
      if ("progress" in data) running.onProgress?.(data.progress);
      else if ("error" in data) {
        // Nor does one get its databases back that has lost them.
        if (isFragile || data.error.isLost) end();
        finish((job) => job.reject(receivedError(data.error)));
      } else finish((job) => job.resolve(data.answer));
    };
    fresh.onerror = (event) => {
      event.preventDefault();
      clearTimeout(loading);
      if (worker !== fresh) return;
      // A script that runs into an error says which; one that wasn't found has nothing to say.
      if (event instanceof Event && !("message" in event)) failToLoad();
      else fail(new Refusal(failure));
    };
    return fresh;
  }

  function leave(job: Job<Request, Answer>, reason: unknown) {
    if (job === running) fail(reason);
    else if (waiting.includes(job)) {
      waiting.splice(waiting.indexOf(job), 1);
      job.reject(reason);
    }
  }

  return {
    prepare() {
      worker ??= started();
    },
    async ask(request, options = {}) {
      const { signal } = options;
      signal?.throwIfAborted();
      let stopped = () => {};
      const answer = new Promise<Answer>((resolve, reject) => {
        const job = { ...options, request, resolve, reject };
        stopped = () => leave(job, signal?.reason);
        waiting.push(job);
      });
      signal?.addEventListener("abort", stopped);
      if (!running) next();
      try {
        return await answer;
      } finally {
        signal?.removeEventListener("abort", stopped);
      }
    },
    stop(message) {
      const left = waiting.splice(0);
      fail(new Refusal(message));
      for (const { reject } of left) reject(new Refusal(message));
    },
  };
}
