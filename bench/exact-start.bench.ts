/** How long a person waits for the first exact solid: a browser fetches, compiles and starts the kernel before it. */
import { chromium } from "@playwright/test";
import { createServer } from "vite";
import { afterAll, bench } from "vitest";

const server = await createServer({ logLevel: "error", server: { port: 0, host: "127.0.0.1" } });
await server.listen();
const address = server.resolvedUrls?.local[0];
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || "/usr/bin/chromium" });
afterAll(async () => {
  await browser.close();
  await server.close();
});

bench(
  "the first exact solid in a new browser profile (under 2 s)",
  async () => {
    const page = await browser.newPage();
    // Any address of the server that doesn't start the app.
    await page.goto(`${address}assets/icon.svg`);
    await page.evaluate(`import("/cad/cad-client.ts").then(async ({ createCADClient }) => {
      await createCADClient().analyze({ kind: "primitive", type: "box", size: [40, 40, 40] });
    })`);
    await page.close();
  },
  { time: 0, iterations: 5, warmupTime: 0, warmupIterations: 1 },
);
