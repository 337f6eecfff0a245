import { prepareSTLBody } from "../../core/model/mesh-data.ts";
import { firstAnswer } from "./first-answer.ts";
import type { ModelFormat } from "./model-format.ts";
import type { ParsedStl } from "./stl.ts";

export const STL: ModelFormat = {
  title: "Import STL",
  unnamed: "Import STL",
  tooLarge: "Vyber soubor .stl do 25 MB.",
  opening: "Čtu a kontroluji STL…",
  reading: "Čtu a kontroluji STL…",
  hasQuality: false,
  async read(file, _, signal) {
    const worker = new Worker(new URL("./stl-worker.ts", import.meta.url), { type: "module", name: "stl" });
    const parsed = await firstAnswer<ParsedStl>(worker, {
      message: file,
      transfer: [file],
      limit: { ms: 30_000, text: "Čtení trvalo příliš dlouho. Zkus menší STL." },
      failure: "STL nelze načíst. Zkus soubor otevřít znovu.",
      signal,
    });
    return {
      rawSize: parsed.rawSize,
      triangles: parsed.mesh.triangles,
      parts: 1,
      remark: parsed.discarded ? `Vynecháno degenerovaných trojúhelníků: ${parsed.discarded}.` : "",
      bodies: (options) => prepareSTLBody(parsed, options),
      done: "STL vloženo. Model můžeš kopírovat a měnit jeho rozměry.",
    };
  },
};
