// Ships the data that the readers of documents load by name: languages for text recognition, and what PDF files refer to.
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Plugin } from "vite";

const packages = join(import.meta.dirname, "../node_modules");

/** Each folder that the app asks for, with those whose files lie in it. */
const FOLDERS = new Map([
  ["reading/languages", ["@tesseract.js-data/ces/4.0.0_best_int", "@tesseract.js-data/eng/4.0.0_best_int"]],
  ...["cmaps", "standard_fonts", "wasm", "iccs"].map((name): [string, string[]] => [
    `reading/pdf/${name}`,
    [`pdfjs-dist/${name}`],
  ]),
]);

const files = () =>
  [...FOLDERS].flatMap(([folder, sources]) =>
    sources.flatMap((source) =>
      readdirSync(join(packages, source)).map((name) => ({
        fileName: `${folder}/${name}`,
        source: join(packages, source, name),
      })),
    ),
  );

export function readingData(): Plugin {
  return {
    name: "reading-data",
    generateBundle() {
      for (const { fileName, source } of files())
        this.emitFile({ type: "asset", fileName, source: readFileSync(source) });
    },
    configureServer(server) {
      server.middlewares.use((request, answer, next) => {
        const found = files().find(({ fileName }) => request.url === `/${fileName}`);
        if (found) answer.end(readFileSync(found.source));
        else next();
      });
    },
  };
}
