import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { EstimateInWorker, EstimateResult } from "../printing-interface.ts";
import type { EstimateRequest } from "./print-estimate-worker.ts";

const FAILURE = "Výpočet se nepodařilo dokončit. Zkus to znovu.";
const STOPPED = "Výpočet byl zastaven.";

/** False once the browser has refused to make a worker. */
let isWorkerAllowed = true;
const client = createWorkerClient<EstimateRequest, EstimateResult>(() => {
  isWorkerAllowed = false;
  const worker = new Worker(new URL("./print-estimate-worker.ts", import.meta.url), {
    type: "module",
    name: "estimate",
  });
  isWorkerAllowed = true;
  return worker;
}, FAILURE);

/** Settles when the worker is free: it gets one request at a time, so that each can be stopped without the others. */
let free: Promise<unknown> = Promise.resolve();

export const estimateInWorker: EstimateInWorker = (...request) => {
  const answer = free.then(() => estimate(...request));
  free = answer.catch(() => {});
  return answer;
};

const estimate: EstimateInWorker = async (triangles, profile, onProgress, signal) => {
  const stop = () => client.stop(STOPPED);
  if (signal?.aborted) throw new Error(STOPPED);
  signal?.addEventListener("abort", stop);
  try {
    return await client.ask(
      { triangles, profile },
      { transfer: [triangles.buffer], onProgress: (share) => onProgress?.(share as number) },
    );
  } catch (error) {
    // A library that ran out of memory would fail from now on: the next request gets a new worker.
    stop();
    if (isWorkerAllowed) throw error;
    return estimateHere(triangles, profile, onProgress);
  } finally {
    signal?.removeEventListener("abort", stop);
  }
};

/** On the page's own thread, with a pause for the page after every report. */
const estimateHere: EstimateInWorker = async (triangles, profile, onProgress) => {
  const [{ estimatePrint }, { solidLibrary }] = await Promise.all([
    import("./print-estimate.ts"),
    import("../../core/geometry/solid-library.ts"),
  ]);
  return estimatePrint(await solidLibrary(), triangles, profile, {
    onProgress(share) {
      onProgress?.(share);
      return new Promise((resolve) => setTimeout(resolve));
    },
  });
};
