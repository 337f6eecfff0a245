/** The page's side of the CAD worker. Every owner has a client, and so a kernel, of its own. */
import kernelFile from "replicad-opencascadejs/wasm?url";
import type { CadClient, CadReply, CadRequest, CreateCadClient } from "./cad-interface.ts";

export const CANCELLED = "Výpočet zrušen. Původní model zůstal zachovaný.";
const TOO_LONG = "Výpočet trval příliš dlouho a byl zastaven. Zkus jednodušší tvar nebo menší poloměr.";
const NOT_STARTED = "CAD jádro se nepodařilo spustit. Zkus operaci znovu.";

/** The first answer of a worker includes loading its kernel. */
const LOADING_LIMIT = 120_000;
const WORKING_LIMIT = 60_000;

/** The kernel stays a file of its own, which its licence lets everybody exchange. */
export const kernelURL = (): string => new URL(kernelFile, import.meta.url).href;

export const startCadWorker = (): Worker =>
  new Worker(new URL("./cad-worker.ts", import.meta.url), { type: "module", name: "cad" });

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
  timer: ReturnType<typeof setTimeout>;
}

/** What differs between requests; the client adds the number and the kernel's address. */
type Question = CadRequest extends infer Request
  ? Request extends unknown
    ? Omit<Request, "id" | "wasmURL">
    : never
  : never;

export const createCADClient: CreateCadClient = ({ status = () => undefined } = {}) => {
  const pending = new Map<number, Waiting>();
  let worker: Worker | undefined;
  let last = 0;
  let ready = false;

  function reset(message: string) {
    worker?.terminate();
    worker = undefined;
    ready = false;
    const waiting = [...pending.values()];
    pending.clear();
    for (const { reject, timer } of waiting) {
      clearTimeout(timer);
      reject(new Error(message));
    }
    status("idle");
  }

  function receive(reply: CadReply) {
    const waiting = pending.get(reply.id);
    if (!waiting) return;
    pending.delete(reply.id);
    clearTimeout(waiting.timer);
    if ("error" in reply) {
      status("error");
      waiting.reject(new Error(reply.error));
      return;
    }
    ready = true;
    status(pending.size ? "working" : "ready");
    waiting.resolve(reply.result);
  }

  function started(): Worker {
    status("loading");
    const fresh = startCadWorker();
    fresh.onmessage = ({ data }: MessageEvent<CadReply>) => receive(data);
    fresh.onerror = (event) => {
      event.preventDefault();
      if (worker === fresh) reset(NOT_STARTED);
    };
    return fresh;
  }

  async function ask(question: Question): Promise<unknown> {
    worker ??= started();
    status(ready ? "working" : "loading");
    const id = ++last;
    worker.postMessage({ ...question, id, wasmURL: kernelURL() });
    const timer = setTimeout(() => reset(TOO_LONG), ready ? WORKING_LIMIT : LOADING_LIMIT);
    return new Promise((resolve, reject) => pending.set(id, { resolve, reject, timer }));
  }

  return {
    analyze: ((root, options = {}) => ask({ type: "analyze", root, options })) as CadClient["analyze"],
    volume: (root) => ask({ type: "volume", root }) as Promise<number>,
    cancel(message = CANCELLED) {
      if (pending.size) reset(message);
    },
    terminate: (message = CANCELLED) => reset(message),
  };
};
