// Builds the page and the two servers into dist/. With "companion" it builds the page that the desktop companion serves.
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants } from "node:zlib";
import { build } from "vite";

const forCompanion = process.argv[2] === "companion";
// On its own computer the app is not where its account is. Without a service, that is what `npm start` runs.
if (forCompanion) process.env.VITE_SITE_URL ||= "http://127.0.0.1:4180";
const outDir = resolve(forCompanion ? "dist/companion-app" : "dist/app");

await build({ logLevel: "warn", build: { outDir } });
await build({ logLevel: "warn", configFile: "server/vite.config.ts" });
if (!forCompanion) await compress(outDir);

/** The server sends these copies to whoever understands them. */
async function compress(folder) {
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" }).filter((file) =>
    /\.(html|js|mjs|css|json|svg|wasm|ttf)$/.test(file),
  );
  const options = { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } };
  await Promise.all(
    files.map(async (file) => {
      const path = join(folder, file);
      const content = readFileSync(path);
      if (content.length > 10_000) writeFileSync(`${path}.br`, await promisify(brotliCompress)(content, options));
    }),
  );
}
