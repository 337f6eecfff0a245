export interface OneQuestion {
  readonly message: unknown;
  readonly transfer: Transferable[];
  readonly limit: { readonly ms: number; readonly text: string };
  /** What the person reads when the worker cannot start or dies. */
  readonly failure: string;
  /** Ends the worker; its answer never comes then. */
  readonly signal: AbortSignal;
}

/** Asks a worker that was started for one question, and ends it with the answer. */
export function firstAnswer<Result>(worker: Worker, question: OneQuestion): Promise<Result> {
  const { message, transfer, limit, failure, signal } = question;
  const ended = new AbortController();
  const answer = new Promise<Result>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<{ result: Result } | { error: string }>) =>
      "error" in data ? reject(new Error(data.error)) : resolve(data.result);
    worker.onerror = (event) => {
      event.preventDefault();
      reject(new Error(failure));
    };
    const timer = setTimeout(() => reject(new Error(limit.text)), limit.ms);
    ended.signal.addEventListener("abort", () => clearTimeout(timer));
    signal.addEventListener("abort", () => reject(signal.reason), { signal: ended.signal });
  });
  worker.postMessage(message, transfer);
  return answer.finally(() => {
    ended.abort();
    worker.terminate();
  });
}
