import type { Zippable } from "fflate";
import { createWorkerClient } from "../../../core/platform/worker-requests.ts";

const packer = createWorkerClient<Zippable, Uint8Array<ArrayBuffer>>(
  () => new Worker(new URL("./zip-worker.ts", import.meta.url), { type: "module", name: "zip" }),
  "ZIP balíček se nepodařilo vytvořit.",
  { rest: 0 },
);

/** Packs in a worker: a detailed model would hold the page up for seconds. */
export const zipFiles = (files: Zippable): Promise<Uint8Array<ArrayBuffer>> => packer.ask(files);
