/** The studio's 3D models: built one at a time, the last one kept. */
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { QrModelRequest, QrModelResult } from "./qr-model.ts";

interface Build {
  readonly key: string;
  readonly answer: Promise<QrModelResult>;
  /** Whoever waits for it hears that it was stopped. */
  end(): void;
  result?: QrModelResult;
}

interface QrBuilder {
  /** The last model, when it is the one with this key. */
  known(key: string): QrModelResult | undefined;
  isBuilding(): boolean;
  /** Returns undefined when it was stopped, also by the next build. */
  build(key: string, request: () => QrModelRequest): Promise<QrModelResult | undefined>;
  stop(): void;
}

export function createQrBuilder(): QrBuilder {
  let latest: Build | undefined;

  function stop() {
    if (latest?.result) return;
    latest?.end();
    latest = undefined;
  }

  return {
    known: (key) => (latest?.key === key ? latest.result : undefined),
    isBuilding: () => latest !== undefined && !latest.result,
    async build(key, request) {
      if (latest?.key !== key) {
        stop();
        latest = startBuild(key, request());
      }
      const own = latest;
      try {
        own.result = await own.answer;
        return own.result;
      } catch (error) {
        if (latest !== own) return undefined;
        latest = undefined;
        throw error;
      }
    },
    stop,
  };
}

const worker = createWorkerClient<QrModelRequest, QrModelResult>(
  () => new Worker(new URL("./qr-worker.ts", import.meta.url), { type: "module", name: "qr" }),
  "Generování 3D modelu se nezdařilo.",
  { rest: 0 },
);

function startBuild(key: string, request: QrModelRequest): Build {
  const job = new AbortController();
  return { key, answer: worker.ask(request, { signal: job.signal }), end: () => job.abort() };
}
