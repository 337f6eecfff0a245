import { Refusal } from "../../../core/model/refusal.ts";
import { fetchAhead, loadedOnce } from "../../../core/platform/loaded-once.ts";
import { unlessAborted } from "../../../core/platform/waiting.ts";
import { createWorkerClient } from "../../../core/platform/worker-requests.ts";
import type { ContourRequest, ContourResult } from "./contour-request.ts";
import workerFile from "./contour-worker.ts?worker&url";

type ContourStatus = "loading" | "working" | "ready" | "error" | "idle";

/** With its library the worker's file has 3 MB. */
const loadWorker = loadedOnce((arrival) => fetchAhead([workerFile], arrival), { limit: 120_000 });
const LIMIT = { ms: 90_000, text: "Rozpoznávání trvalo příliš dlouho a bylo zastaveno." };

/** One outline at a time, searched in a worker. It stays with its large library loaded until it is stopped. */
export function createContourClient({ status = (_: ContourStatus): void => {} } = {}) {
  const finder = createWorkerClient<ContourRequest, ContourResult>(
    () => new Worker(workerFile, { type: "module", name: "contour" }),
    "Místní rozpoznávání se nepodařilo spustit. Zkus ruční obkreslení.",
  );
  let running = false;
  let stopping = new AbortController();

  async function analyze(request: ContourRequest): Promise<ContourResult> {
    if (running) throw new Refusal("Nejdřív dokonči nebo zastav běžící rozpoznávání.");
    running = true;
    status("loading");
    try {
      await unlessAborted(loadWorker(), stopping.signal);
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
    prepare() {
      unlessAborted(loadWorker(), stopping.signal).then(finder.prepare, () => {});
    },
    /** Ends the worker, running or not. */
    cancel(message = "Rozpoznávání bylo zrušeno.") {
      stopping.abort(new Refusal(message));
      stopping = new AbortController();
      finder.stop(message);
      status("idle");
    },
  };
}
