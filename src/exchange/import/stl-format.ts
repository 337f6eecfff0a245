/*
 * Sends the bytes of an STL file to a worker and describes the mesh that comes back as an import
 * of a single part. The parsed mesh stays in the closure of bodies, so each call with other
 * options builds from it without reading the file again.
 */
import { prepareSTLBody } from "../../core/model/mesh-data.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { ModelFormat } from "./model-format.ts";
import type { ParsedStl } from "./stl.ts";

const reader = createWorkerClient<ArrayBuffer, ParsedStl>(
  () => new Worker(new URL("./stl-worker.ts", import.meta.url), { type: "module", name: "stl" }),
  "STL nelze načíst. Zkus soubor otevřít znovu.",
  { rest: 0 },
);
const LIMIT = { ms: 30_000, text: "Čtení trvalo příliš dlouho. Zkus menší STL." };

export const STL: ModelFormat = {
  title: "Import STL",
  unnamed: "Import STL",
  tooLarge: "Vyber soubor .stl do 25 MB.",
  opening: "Čtu a kontroluji STL…",
  reading: "Čtu a kontroluji STL…",
  hasQuality: false,
  async read(file, _, signal) {
    // The transfer moves the buffer instead of copying it, so file is detached here and can't be
    // read again.
    const parsed = await reader.ask(file, { transfer: [file], limit: LIMIT, signal });
    return {
      rawSize: parsed.rawSize,
      triangles: parsed.coordinates.length / 9,
      parts: 1,
      remarks: parsed.discarded ? [`Vynecháno degenerovaných trojúhelníků: ${parsed.discarded}.`] : [],
      bodies: (options) => prepareSTLBody(parsed, options),
      done: "STL vloženo. Model můžeš kopírovat a měnit jeho rozměry.",
    };
  },
};
