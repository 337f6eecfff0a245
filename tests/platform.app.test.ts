import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { KEY_STORAGE } from "../src/cloud/account/account-store.ts";
import { expect, goTo, makeProject, test } from "./app.ts";

/** Drops a file on the window and returns the event that a tool got, or the message that the person reads. */
const drop = (page: Page, name: string, type: string) =>
  page.evaluate(
    ([name, type]) => {
      // The tool that got the last file shows its dialog.
      for (const dialog of document.querySelectorAll<HTMLDialogElement>("dialog[open]")) dialog.close();
      const raised: string[] = [];
      const listen = (event: Event) => {
        const { file, ...detail } = (event as CustomEvent).detail;
        raised.push([event.type, file.name, ...Object.values(detail)].join(" "));
      };
      const events = ["underlay-file", "import-file", "outline-file"].map((event) => `trelmo:${event}`);
      for (const event of events) document.addEventListener(event, listen);
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File(["x"], name, { type }));
      const fire = (kind: string) =>
        document.body.dispatchEvent(new DragEvent(kind, { dataTransfer, bubbles: true, cancelable: true }));
      const overlay = document.getElementById("file-drop-overlay");
      fire("dragenter");
      if (overlay?.hidden) raised.push("no overlay");
      fire("drop");
      if (!overlay?.hidden) raised.push("overlay stays");
      for (const event of events) document.removeEventListener(event, listen);
      return raised.join() || document.getElementById("toast")?.textContent;
    },
    [name, type] as const,
  );

test("a dropped file reaches the tool that reads it", async ({ page }) => {
  await expect(page.locator("#app")).toBeVisible();
  expect(await drop(page, "díl.STL", "")).toBe("trelmo:import-file díl.STL true");
  expect(await drop(page, "foto.jpg", "image/jpeg")).toMatch(/^Podklad vložíš v otevřeném projektu/);
  expect(await drop(page, "balík.zip", "application/zip")).toMatch(/^Soubor „balík.zip“ neumím přetáhnout/);
  await makeProject(page, "Držák");
  expect(await drop(page, "díl.step", "")).toBe("trelmo:import-file díl.step false");
  expect(await drop(page, "foto", "image/webp")).toBe("trelmo:underlay-file foto");
  expect(await drop(page, "plán.svg", "image/svg+xml")).toBe("trelmo:outline-file plán.svg");
  expect(await drop(page, "a.dxf", "image/vnd.dxf")).toBe("trelmo:outline-file a.dxf");
});

test("on an iPhone no field names endings, which would keep its user from choosing a model", async ({ page }) => {
  const named = () =>
    page
      .locator("input[type=file][accept]")
      .evaluateAll((fields) => [...new Set(fields.map((each) => each.getAttribute("accept")))]);
  expect(await named()).toContain(".gcode,.gco,.gc");
  await page.addInitScript(() => {
    const { supports } = CSS;
    CSS.supports = (...asked: string[]) =>
      asked[0] === "-webkit-touch-callout" || supports.apply(CSS, asked as [string]);
  });
  await page.reload();
  await expect(page.locator("#app")).toBeVisible();
  expect(await named()).toEqual(["image/*"]);
});

test("news of a release lead to a web address and to nothing else", async ({ page }) => {
  const manifest = { version: "9.1.0", apkUrl: "javascript:alert(1)" };
  await page.route("**/latest.json*", (route) => route.fulfill({ json: manifest }));
  await page.click("#app-nav [data-nav=settings]");
  await page.click("[data-settings-tab=about]");
  await page.click("#check-update-btn");
  await expect(page.locator("#update-banner-text")).toHaveText("Nová verze Zelvorn 9.1.0 je k dispozici");
  const [site] = await Promise.all([page.waitForEvent("popup"), page.click("#update-banner-download")]);
  // The app that opens there soon adds the name of its screen.
  expect(site.url().replace(/#.*/, "")).toBe(inject("app"));
});

const ANDROID = "https://appassets.androidplatform.net";

/** The app as its Android host shows it, with a host that only takes notes. */
async function openInAndroid(page: Page): Promise<void> {
  const context = page.context();
  await context.route(`${ANDROID}/**`, async (route) => {
    const { pathname } = new URL(route.request().url());
    if (pathname === "/__native/recovered-photo.jpg")
      return route.fulfill({ body: "photo", contentType: "image/jpeg" });
    return route.fulfill({ response: await route.fetch({ url: new URL(pathname, inject("app")).href }) });
  });
  const key = await page.evaluate((name) => localStorage.getItem(name) ?? "", KEY_STORAGE);
  await context.addInitScript(
    ([name, key]) => {
      localStorage.setItem(name, key);
      localStorage.setItem("trelmo-capture-input", "camera");
      const calls: string[] = [];
      addEventListener("DOMContentLoaded", () => {
        const camera = Object.assign(document.createElement("input"), { id: "camera", type: "file" });
        camera.onchange = () => calls.push(`photo ${camera.files?.[0]?.name}`);
        document.querySelector("[data-screen=photo]")?.append(camera);
      });
      const note =
        (method: string, answer?: unknown) =>
        (...given: unknown[]) => {
          calls.push([method, ...given].join(" "));
          return answer;
        };
      Object.assign(window, {
        calls,
        TrelmoNative: {
          hasRecoveredPhoto: note("hasRecoveredPhoto", true),
          clearRecoveredPhoto: note("clearRecoveredPhoto"),
          beginDownload: note("beginDownload", true),
          writeDownloadChunk: (chunk: string) => calls.push(atob(chunk)),
          finishDownload: note("finishDownload"),
          cancelDownload: note("cancelDownload"),
        },
      });
    },
    [KEY_STORAGE, key] as const,
  );
  await page.goto(ANDROID);
}

test("inside the Android app files go through the host, and a photo survives a restart", async ({ page }) => {
  await openInAndroid(page);
  await expect(page.locator("#toast")).toHaveText("Fotka z fotoaparátu byla obnovena.");
  await expect(page.locator("[data-screen=photo]"), "where the photo is").toBeVisible();
  expect(await page.evaluate(() => document.documentElement.className)).not.toContain("pc");

  await makeProject(page, "Můj box 2/3");
  await page.evaluate(() => document.getElementById("save")?.click());
  const status = page.locator("#android-export-status");
  await expect(status).toHaveText("Vyber místo pro uložení souboru.");
  const calls = await page.evaluate(() => (window as unknown as { calls: string[] }).calls);
  expect(calls.slice(0, 3)).toEqual(["hasRecoveredPhoto", "photo fotka.jpg", "clearRecoveredPhoto"]);
  const [begin, text = "", finish] = calls.slice(-3);
  expect([begin, finish]).toEqual(["beginDownload Můj-box-2-3.zelvorn.json application/json", "finishDownload"]);
  expect(JSON.parse(text)).toMatchObject({ format: "nubrix", bodies: [] });

  await page.evaluate(() => document.getElementById("save")?.click());
  await expect(status).toHaveText("Nejprve dokonči předchozí export souboru.");
  await page.evaluate(() =>
    window.dispatchEvent(new CustomEvent("trelmo-download", { detail: { ok: true, shared: false, name: "box.json" } })),
  );
  await expect(status).toHaveText("Uloženo: box.json");

  await page.evaluate(() => document.querySelector<HTMLElement>("[data-add=sphere]")?.click());
  await page.evaluate(() => document.getElementById("export-slice")?.click());
  await expect(page.locator("#slicer-checks")).toContainText("skoro nemá na čem stát");
  /** What is told of the file that the host has saved now. */
  const toldOfSaved = () =>
    page.evaluate(() => {
      const toast = document.getElementById("toast");
      if (toast) toast.textContent = "";
      window.dispatchEvent(new CustomEvent("trelmo-download", { detail: { ok: true } }));
      return toast?.textContent;
    });
  await page.click("#slicer-download");
  expect(await toldOfSaved()).toContain("skoro nemá na čem stát");
  await page.keyboard.press("Escape");

  // Nothing is called saved before the person has chosen its place. What saves the workshop comes with this screen.
  await goTo(page, "settings");
  await page.evaluate(() => document.getElementById("workshop-export")?.click());
  await expect(status).toHaveText("Vyber místo pro uložení souboru.");
  await expect(page.locator("#print-status")).toBeEmpty();
  expect(await toldOfSaved()).toBe("");

  // What has left as a file has told its price.
  await goTo(page, "stock");
  await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
  await page.getByRole("button", { name: "Uložit do skladu" }).click();
  await page.locator("#dash-spools").getByRole("button", { name: "Cena" }).click();
  await page.locator("#print-form [name=job]").fill("Víko");
  await page.locator("#print-form [name=amount]").fill("100");
  await page.getByRole("button", { name: "Stáhnout HTML" }).click();
  await page.getByLabel("Vytvořit doklad k zakázce Víko").selectOption("quote");
  await page.getByRole("button", { name: "Upravit texty" }).click();
  await page.locator("#studio-sheet").getByLabel("Cena / j.").fill("999");
  await page.getByRole("button", { name: "Náhled A4" }).click();
  await page.locator("#studio-html").click();
  await expect(page.getByRole("dialog", { name: "Je to nová cena zakázky?" })).toBeVisible();
});
