import { createWorkerClient } from "../../../core/platform/worker-requests.ts";
import type { ContourRequest, ContourResult } from "./contour-request.ts";

export type ContourStatus = "loading" | "working" | "ready" | "error" | "idle";

const TIME_LIMIT = 90_000;

/** One outline at a time, searched in a worker. It stays with its large library loaded until it is cancelled. */
export function createContourClient({ status = (_: ContourStatus): void => {} } = {}) {
  const finder = createWorkerClient<ContourRequest, ContourResult>(
    () => new Worker(new URL("./contour-worker.ts", import.meta.url), { type: "module", name: "contour" }),
    "Místní rozpoznávání se nepodařilo spustit. Zkus ruční obkreslení.",
  );
  let running = false;

  async function analyze(request: ContourRequest): Promise<ContourResult> {
    if (running) throw new Error("Nejdřív dokonči nebo zastav běžící rozpoznávání.");
    running = true;
    status("loading");
    const tooLong = "Rozpoznávání trvalo příliš dlouho a bylo zastaveno.";
    const limit = setTimeout(() => finder.stop(tooLong), TIME_LIMIT);
    try {
      const onProgress = () => status("working");
      const result = await finder.ask(request, { transfer: [request.pixels.buffer], onProgress });
      status("ready");
      return result;
    } catch (error) {
      status("error");
      throw error;
    } finally {
      clearTimeout(limit);
      running = false;
    }
  }

  return {
    analyze,
    /** Ends the worker, running or not. */
    cancel(message = "Rozpoznávání bylo zrušeno.") {
      finder.stop(message);
      status("idle");
    },
  };
}
