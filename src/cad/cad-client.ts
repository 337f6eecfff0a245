/** The page's side of the CAD worker: one kernel for all who need exact solids. */
import { Refusal } from "../core/model/refusal.ts";
import { unlessAborted } from "../core/platform/waiting.ts";
import { type AskOptions, createWorkerClient } from "../core/platform/worker-requests.ts";
import type {
  CadClient,
  CadQuestion,
  CadRequest,
  CreateCadClient,
  ImportStep,
  StepImportResult,
} from "./cad-interface.ts";
import { compiledKernel, followKernelFile, LOADING_LIMIT } from "./kernel-file.ts";
import { refuseForeignFile } from "./step-file.ts";

export const CANCELLED = "Výpočet zrušen. Původní model zůstal zachovaný.";
const TOO_LONG = "Výpočet trval příliš dlouho a byl zastaven. Zkus jednodušší tvar nebo menší poloměr.";
const NOT_STARTED = "CAD jádro se nepodařilo spustit. Zkus operaci znovu.";

const WORKING_LIMIT = 60_000;
/** A kernel holds 100 MB and more. */
const REST = 60_000;

/** Whether the present worker has given a result already. */
let isReady = false;
const worker = createWorkerClient<CadRequest, unknown>(
  () => {
    // A new worker has yet to start its kernel, so its first request must get the loading limit
    // again.
    isReady = false;
    return new Worker(new URL("./cad-worker.ts", import.meta.url), { type: "module", name: "cad" });
  },
  NOT_STARTED,
  { rest: REST },
);

async function ask(question: CadQuestion, options: AskOptions): Promise<unknown> {
  // The wait for the compiled file comes before the limit is chosen and handed over, so a slow
  // download doesn't use up the time for the calculation.
  const request = { ...question, kernel: await unlessAborted(compiledKernel(), options.signal) };
  // The first answer of a worker includes starting its kernel.
  const limit = { ms: isReady ? WORKING_LIMIT : LOADING_LIMIT, text: TOO_LONG };
  // Options come last, so a limit of the caller's own, such as STEP_LIMIT, replaces the one chosen
  // here.
  const answer = await worker.ask(request, { limit, ...options });
  isReady = true;
  return answer;
}

export const createCADClient: CreateCadClient = ({ status = () => undefined } = {}) => {
  let pending = 0;
  let stopping = new AbortController();

  // Wraps a request of this client with its status reports. The count of pending requests decides
  // whether an answer leads to "ready" or, while others still run, to "working".
  async function watched<Answer>(act: (signal: AbortSignal) => Promise<Answer>): Promise<Answer> {
    // Kept from the start, because cancel puts a new controller in place while this request is
    // still running.
    const { signal } = stopping;
    pending++;
    status(isReady ? "working" : "loading");
    const unfollow = followKernelFile((percent) => status("loading", percent));
    try {
      const answer = await act(signal);
      pending--;
      status(pending ? "working" : "ready");
      return answer;
    } catch (error) {
      // After a cancel the count is zero and "idle" is reported already; counting down again would
      // make it negative and "error" would hide the "idle".
      if (!signal.aborted) {
        pending--;
        status(error instanceof Refusal && error.reason === "not-loaded" ? "idle" : "error");
      }
      throw error;
    } finally {
      unfollow();
    }
  }

  const answered = (question: CadQuestion) => watched((signal) => ask(question, { signal }));

  return {
    // Waits for the compiled file only and asks no worker, so the first real request still runs
    // under the loading limit.
    load: async () => void (await watched((signal) => unlessAborted(compiledKernel(), signal))),
    analyze: ((root, options = {}) => answered({ type: "analyze", root, options })) as CadClient["analyze"],
    volume: (root) => answered({ type: "volume", root }) as Promise<number>,
    cancel(message = CANCELLED) {
      if (!pending) return;
      pending = 0;
      stopping.abort(new Refusal(message, { reason: "stopped" }));
      // An aborted controller stays aborted, so without a new one each later request of this
      // client would fail at once.
      stopping = new AbortController();
      status("idle");
    },
  };
};

const STEP_LIMIT = {
  ms: 90_000,
  text: "Převod STEP trval příliš dlouho. Zkus kvalitu Rychlá nebo menší sestavu.",
};

/**
 * Runs outside watched: no client shows its status or cancels it, and only the given signal stops
 * it. The buffer is listed for transfer, so callers shouldn't read it afterwards.
 */
export const importStep: ImportStep = async (file, options, signal) => {
  refuseForeignFile(file);
  const question = { type: "import-step", root: file, options } as const;
  return (await ask(question, { transfer: [file], limit: STEP_LIMIT, signal })) as StepImportResult;
};
