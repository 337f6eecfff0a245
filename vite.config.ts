import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Plugin } from "vite";
import { defineConfig } from "vitest/config";
import { dictionaries } from "./tools/dictionaries.ts";
import { kernelBytes, kernelLoader } from "./tools/kernel-loader.ts";
import { licenceNotices } from "./tools/licences.ts";
import { readingData } from "./tools/reading-data.ts";
import { releaseManifest } from "./tools/release-manifest.ts";
import { typeset, typesetting } from "./tools/typesetting.ts";

const source = join(import.meta.dirname, "src");

/**
 * Puts a feature's markup where the page says `<include src="editor/editor.html"></include>`. The formatter breaks long
 * texts into lines; they become one line again, because the translation looks up whole texts.
 */
function includes(): Plugin {
  const expand = (html: string): string =>
    html
      .replace(/<include src="([^"]+)"\s*><\/include>/g, (_, file: string) =>
        expand(readFileSync(join(source, file), "utf8")),
      )
      .replace(/\s*\n\s*/g, " ");
  return {
    name: "includes",
    transformIndexHtml: { order: "pre", handler: (html) => typeset(expand(html)) },
    handleHotUpdate({ file, server }) {
      if (file.endsWith(".html")) server.ws.send({ type: "full-reload" });
    },
  };
}

/** The look of everything comes before the features' own styles, which bundling would turn round. */
const generalStylesFirst: Plugin = {
  name: "general-styles-first",
  transformIndexHtml: {
    order: "post",
    handler(html) {
      const look = html.match(/<link rel="stylesheet"[^>]*\/look-[^>]*>/)?.[0];
      return look && html.replace(look, "").replace('<link rel="stylesheet"', `${look}$&`);
    },
  },
};

export default defineConfig({
  root: source,
  publicDir: join(source, "assets/public"),
  plugins: [
    includes(),
    generalStylesFirst,
    typesetting,
    dictionaries(),
    licenceNotices(),
    readingData(),
    releaseManifest(),
    kernelLoader(),
  ],
  define: { "import.meta.env.KERNEL_BYTES": kernelBytes() },
  worker: {
    format: "es",
    plugins: () => [typesetting, kernelLoader()],
    rolldownOptions: { checks: { pluginTimings: false } },
  },
  // Packages that only workers import must be found too, or the first use of a worker reloads the page.
  optimizeDeps: { entries: ["index.html", "**/*-worker.ts"] },
  build: {
    target: "es2023",
    outDir: join(import.meta.dirname, "dist/app"),
    emptyOutDir: true,
    chunkSizeWarningLimit: 5000,
    rolldownOptions: {
      input: ["index.html", "prihlasit.html", "sprava.html"].map((page) => join(source, page)),
      checks: { pluginTimings: false },
    },
  },
  server: { host: "127.0.0.1" },
  test: {
    root: import.meta.dirname,
    projects: [
      {
        test: {
          name: "node",
          root: import.meta.dirname,
          include: ["{src,server,tools}/**/*.test.ts"],
          exclude: ["**/*.app.test.ts"],
          benchmark: { include: ["bench/**/*.bench.ts"] },
          // Loading every module anew for each file cost more than the tests themselves.
          isolate: false,
          setupFiles: "tests/clean-globals.ts",
          // A busy machine is no fault of the code.
          testTimeout: 60_000,
        },
      },
      {
        test: {
          name: "app",
          root: import.meta.dirname,
          include: ["{src,tests}/**/*.app.test.ts"],
          globalSetup: "tests/serve.ts",
          isolate: false,
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
          testTimeout: 240_000,
        },
      },
    ],
  },
});
