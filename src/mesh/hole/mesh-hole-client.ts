import type { Body } from "../../core/model/types.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { ModellingTools } from "../../editor/tools-interface.ts";
import type { MeshHoleRequest } from "./mesh-hole.ts";

/** Drills in a worker of its own, which never outlives the answer. */
export const cutMeshHole: NonNullable<ModellingTools["cutMeshHole"]> = async (body, hole, signal) => {
  const worker = createWorkerClient<MeshHoleRequest, Body>(
    () => new Worker(new URL("./mesh-hole-worker.ts", import.meta.url), { type: "module", name: "hole" }),
    "Nástroj pro díru v síti se nepodařilo načíst.",
  );
  signal?.addEventListener("abort", () => worker.stop(""));
  try {
    return await worker.ask({ body, hole });
  } finally {
    worker.stop("");
  }
};
