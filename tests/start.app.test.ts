import type { Page } from "@playwright/test";
import { expect, goTo, makeProject, test } from "./app.ts";

test("the app opens on the screen that the address names", async ({ page }) => {
  await expect(page.locator("#boot")).toBeHidden();
  await expect(page.locator("[data-screen=projects]")).toBeVisible();
  await page.goto("/#library");
  await expect(page.locator("[data-screen=library]")).toBeVisible();
  await page.goto("/#nowhere");
  await expect(page.locator("[data-screen=projects]")).toBeVisible();
  await expect(page).toHaveURL(/#projects$/);
});

test("a browser that is too old says so, also when it can't read the app's code", async ({ openDevice }) => {
  const page = await openDevice();
  await page.addInitScript(() => {
    delete (HTMLElement.prototype as Partial<HTMLElement>).popover;
  });
  const message = page.locator("#boot-message");
  await page.route(/index-.*js/, (route) => route.fulfill({ contentType: "text/javascript", body: "" }));
  await page.reload();
  await expect(message).toHaveText(/^Tento prohlížeč je na Zelvorn příliš starý\./);
});

test("when a file of the app doesn't arrive, the page says so and offers to load it again", async ({ page }) => {
  const files = await page.evaluate(() =>
    performance.getEntriesByType("resource").flatMap(({ name }) => (name.endsWith(".js") ? name : [])),
  );
  const main = files.find((name) => /\/index-/.test(name));
  const imported = files.find((name) => /\/assets\//.test(name) && name !== main);
  for (const file of [main, imported]) {
    await page.route(file!, (route) => route.abort());
    await page.reload();
    await expect(page.locator("#boot-message")).toHaveText(/^Část aplikace se nenačetla\./);
    await page.unroute(file!);
    await page.getByRole("button", { name: "Načíst znovu" }).click();
    await expect(page.locator("#projects-screen")).toBeVisible();
  }
});

test("a stylesheet that is lost is asked for again, and nobody sees the app without it", async ({ page }) => {
  await page.route(/index-.*css/, (route) => route.abort());
  await page.reload();
  await expect(page.getByRole("button", { name: "Načíst znovu" })).toBeVisible();
  // The app has started meanwhile.
  await expect(page.locator("#app")).toHaveJSProperty("hidden", false);
  await expect(page.locator("#app")).toBeHidden();
  await page.unroute(/index-.*css/);
  await expect(page.locator("#projects-screen")).toBeVisible();
  await expect(page.locator("#boot")).toBeHidden();
  // What the app has measured in the meantime holds, such as the browser's own decimal sign.
  await goTo(page, "designer");
  await page.locator("#tolerance-open").click();
  await page.locator("#tolerance-diameter").click();
  await page.keyboard.type("12.500,-");
  await expect(page.locator("#tolerance-diameter")).toHaveValue("12500");
});

test("what an extension adds, and the page refuses, keeps nobody out and alarms nobody", async ({ page }) => {
  await page.route("/", async (route) => {
    const answer = await route.fetch();
    const foreign = '<head><link rel="stylesheet" href="https://extension.example/look.css">';
    await route.fulfill({ response: answer, body: (await answer.text()).replace("<head>", foreign) });
  });
  await page.addInitScript(() => {
    const script = Object.assign(document.createElement("script"), { src: "https://extension.example/look.js" });
    document.addEventListener("DOMContentLoaded", () => document.head.append(script));
  });
  await page.reload();
  await expect(page.locator("#projects-screen")).toBeVisible();
  await expect(page.locator("#boot-retry")).toHaveAttribute("hidden");
});

test("a screen that is long on its way keeps nobody from the others", async ({ page }) => {
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  await page.route(/quote-room.*js/, async (route) => {
    await arrival;
    await route.continue();
  });
  await page.reload();
  await expect(page.locator("#projects-screen")).toBeVisible();
  await page.evaluate(() => location.assign("#stock"));
  await expect(page.locator("#under-way")).toContainText("Načítám…");
  await page.evaluate(() => location.assign("#library"));
  await expect(page.locator("#library-screen")).toBeVisible();
  arrive();
  await page.evaluate(() => location.assign("#stock"));
  await expect(page.locator("#stock-screen")).toBeVisible();
});

test("a database that cannot be opened is named, and the app offers to try again", async ({ page }) => {
  await expect(page.locator("#app")).toBeVisible();
  // A newer version of the app has been here.
  await page.evaluate(
    () =>
      new Promise<void>((resolve, reject) => {
        const request = indexedDB.open("nubrix", 2);
        request.onsuccess = () => resolve();
        request.onerror = reject;
      }),
  );
  await page.reload();
  await expect(page.locator("#boot-message")).toHaveText(/^Úložiště není dostupné/);
  await expect(page.locator("#app")).toBeHidden();
  await expect(page.locator("#boot-retry")).toBeVisible();
});

test("whoever lets the page store nothing reads what helps, in their language", async ({ openDevice }) => {
  function refuseSettings() {
    const get = () => {
      throw new DOMException("", "SecurityError");
    };
    Object.defineProperty(window, "localStorage", { get });
  }
  const refuseDatabases = () => void Object.defineProperty(window, "indexedDB", { value: undefined });
  for (const [locale, refuse, text] of [
    ["cs-CZ", refuseSettings, /Povol jí cookies a data stránek/],
    ["en-US", refuseDatabases, /Allow cookies and site data for it/],
  ] as const) {
    const page = await openDevice({ locale });
    await page.addInitScript(refuse);
    await page.reload();
    await expect(page.locator("#boot-message")).toHaveText(text);
  }
});

test("every window that a browser opens again has its own project, and each new one the last", async ({ page }) => {
  const title = (window: Page) => window.locator("#project-title");
  const open = async () => {
    const window = await page.context().newPage();
    await window.goto("/");
    return window;
  };
  await makeProject(page, "Víko");
  await makeProject(await open(), "Dno");
  await page.reload();
  await expect(title(page)).toHaveText("Víko");
  // None finds that another one is just about to draw it, and so has taken its name away.
  const windows = await Promise.all(Array.from({ length: 5 }, open));
  for (const window of windows) await expect(title(window)).toHaveText("Víko");
});

test("a damaged project doesn't lock the person out", async ({ page }) => {
  await expect(page.locator("#app")).toBeVisible();
  await page.evaluate(async () => {
    const request = indexedDB.open("nubrix");
    await new Promise((resolve) => {
      request.onsuccess = resolve;
    });
    const projects = request.result.transaction("projects", "readwrite").objectStore("projects");
    const recovery = [{ savedAt: "2026-01-02T03:04:05.000Z", document: { bodies: [] } }];
    const document = { bodies: [null] };
    const put = projects.put({ id: "bad", name: "Rozbitý", revision: 1, updatedAt: "", document, recovery });
    await new Promise((resolve) => {
      put.onsuccess = resolve;
    });
    request.result.close();
    localStorage.setItem("nubrix-active", "bad");
  });
  await page.reload();
  await expect(page.locator("#projects-screen")).toBeVisible();
  await expect(page.locator("#project-title")).toHaveText("Zelvorn");
  await page.click("[data-new-project]");
  await page.click("#name-submit");
  await expect(page.locator("#project-title")).toHaveText("Nový projekt");

  // Its newest usable version can be had.
  await page.click("#workspace-back");
  await page.getByLabel("Otevřít Rozbitý").click();
  await expect(page.locator("#confirm-description")).toContainText("Poslední použitelná verze je z 2. 1. 2026");
  await page.click("#confirm-submit");
  await expect(page.locator("#project-title")).toHaveText("Rozbitý");
});
