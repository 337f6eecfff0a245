import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { SliceInWorker, SliceResult } from "../printing-interface.ts";
import type { SliceRequest } from "./slicer-worker.ts";

/** Each slice has a worker of its own, which takes its memory along when the slice is done or stopped. */
export const sliceInWorker: SliceInWorker = async (triangles, options, { onProgress, signal } = {}) => {
  const slicer = createWorkerClient<SliceRequest, SliceResult>(
    () => new Worker(new URL("./slicer-worker.ts", import.meta.url), { type: "module", name: "slicer" }),
    "Slicování se nepodařilo.",
  );
  const stop = () => slicer.stop("Slicování bylo zastaveno.");
  const answer = slicer.ask(
    { triangles, options },
    { transfer: [triangles.buffer], onProgress: (share) => onProgress?.(share as number) },
  );
  signal?.addEventListener("abort", stop);
  if (signal?.aborted) stop();
  try {
    return await answer;
  } finally {
    signal?.removeEventListener("abort", stop);
    stop();
  }
};
