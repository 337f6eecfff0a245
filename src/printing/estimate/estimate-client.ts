import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { EstimateInWorker, EstimateResult } from "../printing-interface.ts";
import type { EstimateRequest } from "./print-estimate-worker.ts";

/** False once the browser has refused to make a worker. */
let isWorkerAllowed = true;
const client = createWorkerClient<EstimateRequest, EstimateResult>(
  () => {
    isWorkerAllowed = false;
    const worker = new Worker(new URL("./print-estimate-worker.ts", import.meta.url), {
      type: "module",
      name: "estimate",
    });
    isWorkerAllowed = true;
    return worker;
  },
  "Výpočet se nepodařilo dokončit. Zkus to znovu.",
  { isFragile: true },
);

export const estimateInWorker: EstimateInWorker = async (triangles, profile, onProgress, signal) => {
  try {
    return await client.ask(
      { triangles, profile },
      { transfer: [triangles.buffer], onProgress: (share) => onProgress?.(share as number), signal },
    );
  } catch (error) {
    if (signal?.aborted || isWorkerAllowed) throw error;
    return estimateHere(triangles, profile, onProgress);
  }
};

/** On the page's own thread, with a pause for the page after every report. */
const estimateHere: EstimateInWorker = async (triangles, profile, onProgress) => {
  const [{ estimatePrint }, { solidLibrary }] = await Promise.all([
    import("./print-estimate.ts"),
    import("../../core/platform/solid-library.ts"),
  ]);
  return estimatePrint(await solidLibrary(), triangles, profile, {
    onProgress(share) {
      onProgress?.(share);
      return new Promise((resolve) => setTimeout(resolve));
    },
  });
};
