import { createWorkerClient } from "../core/platform/worker-requests.ts";
import type { Color3mfRequest } from "./color-3mf-worker.ts";
import type { FileWriters } from "./exchange-interface.ts";

const TIME_LIMIT = 120_000;

/** Writes the package in a worker of its own, which never outlives the answer. */
export const export3MF: FileWriters["export3MF"] = async (parts, name) => {
  const writer = createWorkerClient<Color3mfRequest, Uint8Array<ArrayBuffer>>(
    () => new Worker(new URL("./color-3mf-worker.ts", import.meta.url), { type: "module", name: "3mf" }),
    "Barevný export se nepodařilo dokončit.",
  );
  const tooLong = "Export překročil časový limit. Zkus menší model.";
  const limit = setTimeout(() => writer.stop(tooLong), TIME_LIMIT);
  try {
    return await writer.ask({ parts, name }, { transfer: parts.map(({ positions }) => positions.buffer) });
  } finally {
    clearTimeout(limit);
    writer.stop("");
  }
};
