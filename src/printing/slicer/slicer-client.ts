/*
 * Slices in a worker, through one client that all requests share.
 */
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { SliceInWorker, SliceResult } from "../printing-interface.ts";
import type { SliceRequest } from "./slicer-worker.ts";

const slicer = createWorkerClient<SliceRequest, SliceResult>(
  () => new Worker(new URL("./slicer-worker.ts", import.meta.url), { type: "module", name: "slicer" }),
  "Slicování se nepodařilo.",
  { rest: 0 },
);

/**
 * The triangles' buffer is handed over instead of copied, so the caller can't use `triangles`
 * afterwards.
 */
export const sliceInWorker: SliceInWorker = (triangles, options, { onProgress, signal } = {}) =>
  slicer.ask(
    { triangles, options },
    { transfer: [triangles.buffer], onProgress: (share) => onProgress?.(share as number), signal },
  );
