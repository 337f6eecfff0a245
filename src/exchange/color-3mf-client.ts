/*
 * Has a module worker write the coloured 3MF, and gives up after two minutes.
 */
import { createWorkerClient } from "../core/platform/worker-requests.ts";
import type { Color3mfRequest } from "./color-3mf-worker.ts";
import type { FileWriters } from "./exchange-interface.ts";

const LIMIT = { ms: 120_000, text: "Export překročil časový limit. Zkus menší model." };

const writer = createWorkerClient<Color3mfRequest, Uint8Array<ArrayBuffer>>(
  () => new Worker(new URL("./color-3mf-worker.ts", import.meta.url), { type: "module", name: "3mf" }),
  "Barevný export se nepodařilo dokončit.",
  { rest: 0 },
);

/**
 * The position buffers are transferred, not copied: the caller's arrays are empty afterwards, and
 * two parts must not share a buffer.
 */
export const export3MF: FileWriters["export3MF"] = (parts, name) =>
  writer.ask({ parts, name }, { transfer: parts.map(({ positions }) => positions.buffer), limit: LIMIT });
