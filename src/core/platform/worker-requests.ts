/** One numbered request and answer between the page and a worker; the worker's side is `answerRequests`. */

type Message<Answer> =
  { id: number; answer: Answer } | { id: number; error: string } | { id: number; progress: unknown };

export interface WorkerClient<Request, Answer> {
  ask(
    request: Request,
    options?: { transfer?: Transferable[]; onProgress?: (progress: unknown) => void },
  ): Promise<Answer>;
  /** Ends the worker; whoever still waits gets the message. The next request starts a new worker. */
  stop(message: string): void;
}

interface Waiting<Answer> {
  resolve(answer: Answer): void;
  reject(error: Error): void;
  onProgress?: ((progress: unknown) => void) | undefined;
}

/** `failure` is what the user reads when the worker cannot start or dies. */
export function createWorkerClient<Request, Answer>(
  start: () => Worker,
  failure: string,
): WorkerClient<Request, Answer> {
  const waiting = new Map<number, Waiting<Answer>>();
  let worker: Worker | undefined;
  let last = 0;

  function stop(message: string) {
    worker?.terminate();
    worker = undefined;
    const left = [...waiting.values()];
    waiting.clear();
    for (const { reject } of left) reject(new Error(message));
  }

  function started(): Worker {
    const fresh = start();
    fresh.onmessage = ({ data }: MessageEvent<Message<Answer>>) => {
      const asked = waiting.get(data.id);
      if (!asked) return;
      if ("progress" in data) return asked.onProgress?.(data.progress);
      waiting.delete(data.id);
      if ("error" in data) asked.reject(new Error(data.error));
      else asked.resolve(data.answer);
    };
    fresh.onerror = (event) => {
      event.preventDefault();
      stop(failure);
    };
    return fresh;
  }

  return {
    ask(request, { transfer = [], onProgress } = {}) {
      worker ??= started();
      const id = ++last;
      const { promise, resolve, reject } = withResolvers<Answer>();
      waiting.set(id, { resolve, reject, onProgress });
      worker.postMessage({ id, request }, transfer);
      return promise;
    },
    stop,
  };
}

function withResolvers<T>() {
  let resolve!: (value: T) => void;
  let reject!: (error: Error) => void;
  const promise = new Promise<T>((yes, no) => {
    resolve = yes;
    reject = no;
  });
  return { promise, resolve, reject };
}
