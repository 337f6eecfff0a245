/** The studio's 3D models: built one at a time, the last one kept. */
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { QrModelRequest, QrModelResult } from "./qr-model.ts";

interface Build {
  readonly key: string;
  readonly answer: Promise<QrModelResult>;
  /** Ends the worker and whoever waits for it. */
  end(): void;
  result?: QrModelResult;
}

export interface QrBuilder {
  /** The last model, when it is the one with this key. */
  known(key: string): QrModelResult | undefined;
  isBuilding(): boolean;
  /** Answers nothing when it was stopped, also by the next build. */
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
      } finally {
        own.end();
      }
    },
    stop,
  };
}

function startBuild(key: string, request: QrModelRequest): Build {
  const client = createWorkerClient<QrModelRequest, QrModelResult>(
    () => new Worker(new URL("./qr-worker.ts", import.meta.url), { type: "module", name: "qr" }),
    "Generování 3D modelu se nezdařilo.",
  );
  return { key, answer: client.ask(request), end: () => client.stop("") };
}
