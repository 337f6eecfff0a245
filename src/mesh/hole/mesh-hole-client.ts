import type { MeshBody } from "../../core/model/types.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { ModellingTools } from "../../editor/tools-interface.ts";
import type { MeshHoleRequest } from "./mesh-hole.ts";

const worker = createWorkerClient<MeshHoleRequest, MeshBody>(
  () => new Worker(new URL("./mesh-hole-worker.ts", import.meta.url), { type: "module", name: "hole" }),
  "Nástroj pro díru v síti se nepodařilo načíst.",
  { rest: 0 },
);

export const cutMeshHole: ModellingTools["cutMeshHole"] = (part, hole, signal) =>
  worker.ask({ part, hole }, { signal });
