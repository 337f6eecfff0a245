// Merges the English dictionaries that stand beside the features into the two files that the app loads.
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Plugin } from "vite";
import { typeset } from "./typesetting.ts";

const source = join(import.meta.dirname, "../src");

/** File of the app → ending of the files that make it up. */
const DICTIONARIES = { "i18n-en.json": ".en.json", "i18n-wiki-en.json": ".wiki-en.json" };

export interface Entry {
  file: string;
  czech: string;
  english: string;
}

export function entriesOf(dictionary: keyof typeof DICTIONARIES): Entry[] {
  return readdirSync(source, { recursive: true, encoding: "utf8" })
    .filter((file) => file.endsWith(DICTIONARIES[dictionary]))
    .sort()
    .flatMap((file) =>
      Object.entries<string>(JSON.parse(readFileSync(join(source, file), "utf8"))).map(([czech, english]) => ({
        file,
        czech,
        english,
      })),
    );
}

const merged = (dictionary: keyof typeof DICTIONARIES) =>
  typeset(JSON.stringify(Object.fromEntries(entriesOf(dictionary).map(({ czech, english }) => [czech, english]))));

export function dictionaries(): Plugin {
  const files = Object.keys(DICTIONARIES) as (keyof typeof DICTIONARIES)[];
  return {
    name: "dictionaries",
    generateBundle() {
      for (const fileName of files) this.emitFile({ type: "asset", fileName, source: merged(fileName) });
    },
    configureServer(server) {
      for (const file of files) {
        server.middlewares.use(`/${file}`, (_, answer) => {
          answer.setHeader("content-type", "application/json").end(merged(file));
        });
      }
    },
  };
}
