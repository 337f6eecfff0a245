import type { Page } from "@playwright/test";
import { add, chooseInMenu, expect, goTo, makeProject, test } from "./app.ts";

const saved = (page: Page) => expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
const hasBodies = (page: Page, count: number) => expect(page.locator("#count")).toHaveText(String(count));

test("an edit is saved by itself and found again, and so is the state before it", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page);
  await saved(page);
  await add(page);
  await saved(page);
  await page.reload();
  await expect(page.locator("#project-title")).toHaveText("Krabička");
  await hasBodies(page, 2);

  await chooseInMenu(page, "Soubor", "Uložené verze");
  await expect(page.locator(".recovery-item")).toHaveText([/· 1 těleso$/, /· 0 těles$/]);
  await page.locator(".recovery-item").first().click();
  await expect(page.locator("#toast")).toHaveText("Starší verze obnovena. Předchozí stav je uložený ve verzích.");
  await hasBodies(page, 1);
  await page.reload();
  await hasBodies(page, 1);
});

/** Adds a part to the only project, or deletes it, as a window with an earlier version of the app does, which tells nobody. */
const changeSilently = (page: Page, change: "add" | "delete") =>
  page.evaluate(async (change) => {
    const request = indexedDB.open("nubrix");
    await new Promise((resolve) => {
      request.onsuccess = resolve;
    });
    const projects = request.result.transaction("projects", "readwrite").objectStore("projects");
    await new Promise((resolve) => {
      projects.getAll().onsuccess = ({ target }) => {
        const [{ id, revision, document, ...project }] = (target as IDBRequest).result;
        const bodies = [...document.bodies, { ...document.bodies[0], id: "added" }];
        if (change === "delete") projects.delete(id);
        else projects.put({ ...project, id, revision: revision + 1, document: { ...document, bodies } });
        projects.count().onsuccess = resolve;
      };
    });
    request.result.close();
  }, change);

test("a window takes over what another one has stored, and keeps its own edits until the person decides", async ({
  page,
}) => {
  await makeProject(page, "Držák");
  const other = await page.context().newPage();
  await other.goto("/#editor");
  await hasBodies(other, 0);
  for (const count of [1, 2]) {
    await add(other);
    // What is saved at once comes as one step.
    await hasBodies(page, count);
  }
  await other.close();
  // The way back leads over one's own steps, and not over those of the other window.
  await add(page);
  await hasBodies(page, 3);
  await page.keyboard.press("Control+z");
  await hasBodies(page, 2);
  await expect(page.locator("#undo")).toBeDisabled();
  await saved(page);

  await changeSilently(page, "add");
  await add(page);
  await hasBodies(page, 4);

  await changeSilently(page, "delete");
  await add(page);
  const panel = page.locator("#save-error");
  await expect(panel).toContainText("Projekt byl změněn v jiné kartě.");
  await expect(page.locator("#saved")).toHaveText("Neuloženo · stáhni zálohu");

  await page.click("#workspace-back");
  await expect(page.locator("#toast")).toContainText("Projekt byl změněn v jiné kartě.");
  await expect(page.locator("#editor-screen")).toBeVisible();
  await expect(page).toHaveURL(/#editor$/);

  const [backup] = await Promise.all([page.waitForEvent("download"), page.click("#error-backup")]);
  expect(backup.suggestedFilename()).toBe("Držák.zelvorn.json");
  const file = await backup.path();

  await page.click("#save-reload");
  await page.click("#confirm-submit");
  await expect(panel).toBeHidden();
  await expect(page.locator("#project-title")).toHaveText("Zelvorn");

  await page.evaluate(() => location.assign("#projects"));
  await page.setInputFiles("#file", file);
  await expect(page.locator("#project-title")).toHaveText("Držák");
  await hasBodies(page, 5);
});

/**
 * Lets documents and their workers lose all databases at the word "sleep", as WebKit does while a phone sleeps: those that are open
 * close, and no new one opens. Documents that begin afterwards get them.
 */
function loseAtSleep(isLost = false) {
  const opened: IDBDatabase[] = [];
  new BroadcastChannel("trial").onmessage = () => {
    isLost = true;
    for (const db of opened.splice(0)) {
      db.close();
      db.dispatchEvent(new Event("close"));
    }
  };
  const { open } = IDBFactory.prototype;
  IDBFactory.prototype.open = function (...given) {
    if (!isLost) {
      const request = open.apply(this, given);
      request.addEventListener("success", () => opened.push(request.result));
      return request;
    }
    const request = open.call(this, crypto.randomUUID());
    request.addEventListener("upgradeneeded", (event) => {
      event.stopImmediatePropagation();
      request.transaction?.abort();
    });
    return Object.defineProperty(request, "error", { value: new DOMException("", "UnknownError") });
  };
  if (!("Worker" in globalThis) || !("document" in globalThis)) return;
  globalThis.Worker = class extends Worker {
    constructor(url: string | URL, options?: WorkerOptions) {
      super(`${url}?lost=${isLost}`, options);
    }
  };
}

test("after a phone has slept, the app goes on with new databases", async ({ page }) => {
  await page.addInitScript(loseAtSleep);
  await page.route(/\?lost=/, async (route) => {
    const response = await route.fetch();
    const isLost = route.request().url().endsWith("true");
    await route.fulfill({ response, body: `(${loseAtSleep})(${isLost});${await response.text()}` });
  });
  await page.reload();
  await makeProject(page, "Krabička");
  await add(page);
  await saved(page);
  for (const count of [2, 3]) {
    await page.evaluate(() => new BroadcastChannel("trial").postMessage("sleep"));
    await add(page);
    await hasBodies(page, count);
    await saved(page);
    await goTo(page, "stock");
    await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
    await page.locator("#add-spool-form [name=color]").fill(`Barva ${count}`);
    await page.getByRole("button", { name: "Uložit do skladu" }).click();
    await expect(page.locator("#dash-spools")).toContainText(`Barva ${count}`);
    await goTo(page, "editor");
  }
  // Its memory is still that of the same page.
  await page.keyboard.press("Control+z");
  await hasBodies(page, 2);
  await saved(page);
  await page.reload();
  await hasBodies(page, 2);
  await goTo(page, "stock");
  await expect(page.locator("#dash-spools .spool-card")).toHaveCount(2);
});
