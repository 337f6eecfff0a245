import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
  type Route,
  expect as waitFor,
} from "@playwright/test";
import { test as base, inject } from "vitest";
import { linkedDevice } from "./linked-device.ts";

const PATIENCE_MS = 60_000;

/** Waits for a state, never for a time: a busy machine may need long. */
export const expect = waitFor.configure({ timeout: PATIENCE_MS });

type OpenDevice = (options?: BrowserContextOptions) => Promise<Page>;

/** By its own language a browser writes the decimal sign into number fields, whatever the page's one is. */
const browserIn =
  (LANGUAGE: "cs" | "en") =>
  // biome-ignore lint/correctness/noEmptyPattern: Vitest reads the fixtures used from this pattern.
  async ({}, { onCleanup }: { onCleanup(end: () => Promise<void>): void }) => {
    const browser = await chromium.launch({
      executablePath: inject("browser"),
      env: { ...process.env, LANGUAGE },
      // Windows takes the language from there.
      args: [`--lang=${LANGUAGE}`, "--host-resolver-rules=MAP * ^NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost"],
    });
    onCleanup(() => browser.close());
    return browser;
  };

/**
 * A test whose `page` shows the built app in a fresh browser profile, logged in to an account of its own; an error raised
 * in the page fails it.
 */
export const test = base
  .extend<"browser", Browser>("browser", { scope: "worker" }, browserIn("cs"))
  /** Opens the app on one more device: in a browser profile of its own, where nobody is logged in. */
  .extend<"openDevice", OpenDevice>("openDevice", async ({ browser }, { onCleanup }) => {
    const contexts: BrowserContext[] = [];
    const errors: Error[] = [];
    onCleanup(async () => {
      // An answer that is still on its way finds no page any more, which is no fault.
      const pages = contexts.flatMap((context) => [context, ...context.pages()]);
      await Promise.all(pages.map((page) => page.unrouteAll({ behavior: "ignoreErrors" })));
      await Promise.all(contexts.map((context) => context.close()));
      if (errors[0]) throw errors[0];
    });
    return async (options = {}) => {
      const context = await browser.newContext({
        baseURL: inject("app"),
        locale: "cs-CZ",
        viewport: { width: 1280, height: 800 },
        ...options,
      });
      contexts.push(context);
      context.setDefaultTimeout(PATIENCE_MS);
      const page = await context.newPage();
      page.on("pageerror", (error) => errors.push(error));
      await page.goto("/");
      return page;
    };
  })
  .extend<"page", Page>("page", async ({ openDevice }) =>
    openDevice({ storageState: await linkedDevice(inject("app")) }),
  );

/** The same in a browser that speaks English. */
export const testInEnglishBrowser: typeof test = test.extend<"browser", Browser>(
  "browser",
  { scope: "worker" },
  browserIn("en"),
);

/** Opens a screen; the address names it then, also for a page that is loaded again. */
export async function goTo(page: Page, screen: string): Promise<void> {
  await page.evaluate((name) => location.assign(`#${name}`), screen);
  await expect(page.locator(`[data-screen="${screen}"]:not([aria-busy])`)).toBeVisible();
}

/** The app waits for the server only as long as a person would, which is too short for a busy machine. Ends with the page. */
export const makePatient = (page: Page): Promise<unknown> =>
  page.evaluate(() => {
    const { setTimeout } = window;
    const { timeout } = AbortSignal;
    const longer = (ms?: number) => (ms === 3000 ? 60_000 : ms);
    Object.assign(AbortSignal, { timeout: (ms: number) => timeout.call(AbortSignal, 20 * ms) });
    Object.assign(window, {
      setTimeout: (act: TimerHandler, ms?: number, ...given: unknown[]) => setTimeout(act, longer(ms), ...given),
    });
  });

/**
 * The server says nothing to these requests until the returned function is called. It drops them: let go, they would still
 * do there what the person has called off.
 */
export async function silence(page: Page, url: string): Promise<() => Promise<void>> {
  const held: Route[] = [];
  await page.route(url, (route) => void held.push(route));
  return async () => {
    await Promise.all(held.map((route) => route.abort().catch(() => {})));
    await page.unroute(url);
  };
}

/** Makes a project as a person does; it is open in the editor then. */
export async function makeProject(page: Page, name: string): Promise<void> {
  await goTo(page, "projects");
  await page.locator("[data-new-project]").first().click();
  await page.locator("#project-name-input").fill(name);
  await page.locator("#name-submit").click();
  await expect(page.locator("#project-title")).toHaveText(name);
  // Its name is there before its screen.
  await expect(page.locator("[data-screen=editor]:not([aria-busy])")).toBeVisible();
}

/** Presses a button of the panel that adds parts to the open project, in a PC's window. */
export async function add(page: Page, name = "Kvádr"): Promise<void> {
  await page.locator("#pc-add-toggle").click();
  await page.locator("#pc-add").getByRole("button", { name, exact: true }).click();
}

/** Chooses an entry of a PC's menus. */
export async function chooseInMenu(page: Page, menu: string, entry: string): Promise<void> {
  await page.locator("#pc-menubar").getByText(menu, { exact: true }).click();
  await page.locator("#pc-dropdown").getByText(entry, { exact: true }).click();
}
