import { Refusal } from "../../../core/model/refusal.ts";
import { createWorkerClient } from "../../../core/platform/worker-requests.ts";
import type { ContourRequest, ContourResult } from "./contour-request.ts";

type ContourStatus = "loading" | "working" | "ready" | "error" | "idle";

/** For the 3 MB of its library on a slow line. */
const LOADING_MS = 600_000;
const LIMIT = { ms: 90_000, text: "Rozpoznávání trvalo příliš dlouho a bylo zastaveno." };

/** One outline at a time, searched in a worker. It stays with its large library loaded until it is stopped. */
export function createContourClient({ status = (_: ContourStatus): void => {} } = {}) {
  const finder = createWorkerClient<ContourRequest, ContourResult>(
    () => new Worker(new URL("./contour-worker.ts", import.meta.url), { type: "module", name: "contour" }),
    "Místní rozpoznávání se nepodařilo spustit. Zkus ruční obkreslení.",
    { loading: LOADING_MS },
  );
  let running = false;

  async function analyze(request: ContourRequest): Promise<ContourResult> {
    if (running) throw new Refusal("Nejdřív dokonči nebo zastav běžící rozpoznávání.");
    running = true;
    status("loading");
    try {
      const onProgress = () => status("working");
      const result = await finder.ask(request, { transfer: [request.pixels.buffer], onProgress, limit: LIMIT });
      status("ready");
      return result;
    } catch (error) {
      status("error");
      throw error;
    } finally {
      running = false;
    }
  }

  return {
    analyze,
    prepare: finder.prepare,
    /** Ends the worker, running or not. */
    cancel(message = "Rozpoznávání bylo zrušeno.") {
      finder.stop(message);
      status("idle");
    },
  };
}
