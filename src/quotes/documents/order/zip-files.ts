import type { Zippable } from "fflate";
import { createWorkerClient } from "../../../core/platform/worker-requests.ts";

/** Packs in a worker of its own, which never outlives the answer: a detailed model would hold the page up for seconds. */
export async function zipFiles(files: Zippable): Promise<Uint8Array<ArrayBuffer>> {
  const packer = createWorkerClient<Zippable, Uint8Array<ArrayBuffer>>(
    () => new Worker(new URL("./zip-worker.ts", import.meta.url), { type: "module", name: "zip" }),
    "ZIP balíček se nepodařilo vytvořit.",
  );
  try {
    return await packer.ask(files);
  } finally {
    packer.stop("");
  }
}
