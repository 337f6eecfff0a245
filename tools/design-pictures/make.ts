/** Makes the pictures on the tiles of the designer screen and of the samples from the templates themselves: node tools/run.mjs design-pictures/make */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "@playwright/test";
import { createServer } from "vite";
import { findBrowser } from "../../tests/serve.ts";

declare global {
  /** Stands in the page once it is ready. */
  var pictures: () => Promise<Record<string, string>>;
}

const root = join(import.meta.dirname, "../..");
const folder = join(root, "src/designers/pictures");
mkdirSync(folder, { recursive: true });

const server = await createServer({
  configFile: join(root, "vite.config.ts"),
  server: { port: 0, fs: { allow: [root] } },
});
await server.listen();
const browser = await chromium.launch({ executablePath: findBrowser() ?? "chromium" });
try {
  const page = await browser.newPage();
  // The app's page, with a script that draws in place of the app.
  await page.route(/\/app\.ts/, (route) =>
    route.fulfill({
      contentType: "text/javascript",
      body: `import { pictures } from "/@fs${root}/tools/design-pictures/pictures.ts"; window.pictures = pictures;`,
    }),
  );
  await page.goto(server.resolvedUrls?.local[0] ?? "");
  await page.waitForFunction(() => Boolean(globalThis.pictures));
  for (const [name, address] of Object.entries(await page.evaluate(() => globalThis.pictures()))) {
    writeFileSync(join(folder, `${name}.webp`), Buffer.from(address.split(",")[1] ?? "", "base64"));
  }
} finally {
  await browser.close();
  await server.close();
}
