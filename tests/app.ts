import { type Browser, chromium, type Page } from "@playwright/test";
import { test as base, inject } from "vitest";

export { expect } from "@playwright/test";

/** A test whose `page` shows the built app in a fresh browser profile; an error raised in the page fails it. */
export const test = base
  // biome-ignore lint/correctness/noEmptyPattern: Vitest reads the fixtures used from this pattern.
  .extend<"browser", Browser>("browser", { scope: "worker" }, async ({}, { onCleanup }) => {
    const browser = await chromium.launch({
      executablePath: inject("browser"),
      args: ["--host-resolver-rules=MAP * ^NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost"],
    });
    onCleanup(() => browser.close());
    return browser;
  })
  .extend<"page", Page>("page", async ({ browser }, { onCleanup }) => {
    const context = await browser.newContext({
      baseURL: inject("app"),
      locale: "cs-CZ",
      viewport: { width: 1280, height: 800 },
    });
    const page = await context.newPage();
    const errors: Error[] = [];
    page.on("pageerror", (error) => errors.push(error));
    onCleanup(async () => {
      await context.close();
      if (errors[0]) throw errors[0];
    });
    await page.goto("/");
    return page;
  });
