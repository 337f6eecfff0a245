import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium, type Page } from "@playwright/test";
import { build, preview } from "vite";
import { afterAll } from "vitest";
import { KEY_STORAGE } from "../src/cloud/account/account-store.ts";

/** The built app in a real browser, logged in, with what `fill` puts into its databases. */
export async function openBuiltApp<Given = void>(fill: (given: Given) => Promise<void>, given?: Given): Promise<Page> {
  const configFile = join(import.meta.dirname, "../vite.config.ts");
  const outDir = mkdtempSync(join(tmpdir(), "zelvorn-bench-"));
  await build({ configFile, logLevel: "error", build: { outDir } });
  const server = await preview({ configFile, build: { outDir }, preview: { port: 0 } });
  // Without a folder of its own the browser would keep the databases in its memory.
  const browser = await chromium.launchPersistentContext(join(outDir, "profile"), {
    executablePath: process.env.CHROMIUM ?? "/usr/bin/chromium",
    locale: "cs-CZ",
    viewport: { width: 1280, height: 800 },
  });
  afterAll(async () => {
    await browser.close();
    await server.close();
    rmSync(outDir, { recursive: true, force: true });
  });
  const page = await browser.newPage();
  await page.goto(server.resolvedUrls?.local[0] ?? "");
  await page.locator("[data-screen=login]").waitFor();
  await page.evaluate((name) => {
    localStorage.setItem(name, "KX-000000-000000-000000-000000");
    // Its card would lie over what is measured.
    localStorage.setItem("trelmo-pc-tour", "1");
  }, KEY_STORAGE);
  await page.evaluate(fill as (given: unknown) => Promise<void>, given);
  await page.reload();
  await page.locator("[data-screen=projects]:not([aria-busy])").waitFor();
  return page;
}
