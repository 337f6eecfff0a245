// Ships the licence of every package that reaches the browser, and lists them where the page says <licences></licences>.
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Plugin } from "vite";

const root = join(import.meta.dirname, "..");
const readJson = (file: string) => JSON.parse(readFileSync(join(root, file), "utf8"));

const SERVER_ONLY = ["@electric-sql/pglite", "pg"];

/** Data packages without a licence text: the data are under the licence of the engine that they belong to. */
const LICENSED_LIKE = new Map([
  ["@tesseract.js-data/ces", "tesseract.js-core"],
  ["@tesseract.js-data/eng", "tesseract.js-core"],
]);

interface Licence {
  name: string;
  licence: string;
  file: string;
  source: string;
}

function licences(): Licence[] {
  const packages = Object.keys(readJson("package.json").dependencies).filter((name) => !SERVER_ONLY.includes(name));
  const shipped = packages.map((name) => {
    const folder = join("node_modules", LICENSED_LIKE.get(name) ?? name);
    // A font's own licence stands beside that of its package.
    const source = ["LICENSE_FONT", "LICENSE", "LICENSE.md"].map((file) => join(root, folder, file)).find(existsSync);
    if (!source) throw new Error(`${name} has no licence file to ship.`);
    return { name, licence: readJson(join(folder, "package.json")).license, source };
  });
  const symbols = { name: "Tabler Icons", licence: "MIT", source: join(root, "tools/symbols/LICENSE") };
  return [...shipped, symbols].map((entry) => ({
    ...entry,
    file: `licences/${entry.name
      .toLowerCase()
      .replace(/^@/, "")
      .replace(/[^a-z0-9]+/g, "-")}.txt`,
  }));
}

export function licenceNotices(): Plugin {
  const list = () =>
    licences().map(
      ({ name, licence, file }) => `<li><a href="./${file}" target="_blank">${name}</a><span>${licence}</span></li>`,
    );
  return {
    name: "licences",
    transformIndexHtml: {
      order: "pre",
      handler: (html) =>
        html.replace("<licences></licences>", () => `<ul class="licences" translate="no">${list().join("")}</ul>`),
    },
    generateBundle() {
      for (const { file, source } of licences())
        this.emitFile({ type: "asset", fileName: file, source: readFileSync(source) });
    },
    configureServer(server) {
      server.middlewares.use((request, answer, next) => {
        const found = licences().find(({ file }) => request.url === `/${file}`);
        if (found) answer.setHeader("content-type", "text/plain; charset=utf-8").end(readFileSync(found.source));
        else next();
      });
    },
  };
}
