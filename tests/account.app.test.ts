import type { Page, Route } from "@playwright/test";
import { inject } from "vitest";
import { add, chooseInMenu, expect, goTo, makePatient, makeProject, silence, test } from "./app.ts";
import { linkedDevice } from "./linked-device.ts";

const PASSWORD = "tři dlouhá slova";
let people = 0;
/** Every test run has its own server, so a name is new when no other test has used it. */
const newName = () => `Dílna ${process.pid} ${++people}`;

async function register(page: Page, name: string, password = PASSWORD): Promise<void> {
  await page.click("#login-mode");
  await page.fill("#login-username", name);
  await page.fill("#login-password", password);
  await page.fill("#login-password2", password);
  await page.click("#login-submit");
}

async function login(page: Page, name: string, password = PASSWORD): Promise<void> {
  await page.fill("#login-username", name);
  await page.fill("#login-password", password);
  await page.click("#login-submit");
}

test("nothing opens without an account; a new one shows its rescue key, which opens it on another device", async ({
  openDevice,
}) => {
  const name = newName();
  const phone = await openDevice();
  await expect(phone.locator("#login-screen")).toBeVisible();
  await phone.evaluate(() => location.assign("#settings"));
  await expect(phone).toHaveURL(/#login$/);
  await expect(phone.locator("#settings-screen")).toBeHidden();

  await register(phone, name, "heslo123");
  await expect(phone.locator("#login-status")).toHaveText(/moc snadné/);
  // Refused again: the question to the server must not have founded the account.
  await phone.click("#login-submit");
  await expect(phone.locator("#login-status")).toHaveText(/moc snadné/);
  await phone.fill("#login-password", PASSWORD);
  await phone.click("#login-submit");
  await expect(phone.locator("#login-status")).toHaveText("Hesla se neshodují.");
  await phone.fill("#login-password2", PASSWORD);
  await phone.click("#login-submit");
  await expect(phone.locator("#recovery-key")).toHaveText(/^KX-/);
  const key = await phone.locator("#recovery-key").innerText();
  await phone.getByText("Mám ho uložený").click();
  await expect(phone.locator("#projects-screen")).toBeVisible();

  const pc = await openDevice();
  await pc.locator("#login-screen").getByText("Zapomenuté heslo?").click();
  await pc.fill("#login-key", "KX-123");
  await pc.click("#login-key-submit");
  await expect(pc.locator("#login-key-status")).toHaveText("Klíč má tvar KX-XXXXXX-XXXXXX-XXXXXX-XXXXXX.");
  await pc.fill("#login-key", "KX-777777-777777-777777-777777");
  await pc.click("#login-key-submit");
  await expect(pc.locator("#login-key-status")).toHaveText(/klíčem neexistuje/);
  await pc.fill("#login-key", key.toLowerCase().replaceAll("-", " "));
  const speak = await silence(pc, "**/api/records**");
  await pc.click("#login-key-submit");
  // Until the records are there, nobody knows that there are none.
  const none = pc.getByText("Zatím nemáš žádný projekt.");
  const coming = pc.locator("#screens > .records-awaited");
  await expect(coming).toBeVisible();
  await expect(none).toBeHidden();
  await goTo(pc, "settings");
  await pc.getByRole("tab", { name: "Tiskárny" }).click();
  await expect(pc.getByText("Zatím nemáš přidanou žádnou tiskárnu.")).toBeHidden();
  await goTo(pc, "projects");
  await pc.reload();
  await expect(coming).toBeVisible();
  await speak();
  await pc.reload();
  await expect(none).toBeVisible();
  await expect(coming).toBeHidden();
});

test("the masked key is masked for a screen reader and in high contrast, too", async ({ page }) => {
  await page.emulateMedia({ forcedColors: "active" });
  await openAccount(page);
  const key = page.locator("#sync-key-value");
  await expect(key).toHaveText(/^KX-/);
  await expect(key).toHaveCSS("color", "rgba(0, 0, 0, 0)");
  const panel = page.locator("#sync-linked");
  expect(await panel.ariaSnapshot()).not.toContain("KX-");
  // Each sync that ends masks it again.
  await expect(async () => {
    await page.click("#sync-key-toggle");
    expect(await panel.ariaSnapshot()).toContain("KX-");
  }).toPass();
});

test("an address that isn't encrypted lets nobody in, and says why", async ({ openDevice }) => {
  const phone = await openDevice();
  await phone.addInitScript(() => Object.defineProperty(window, "isSecureContext", { value: false }));
  await phone.reload();
  await expect(phone.locator("#login-status")).toHaveText(/Otevři Zelvorn přes adresu, která začíná https/);
  await expect(phone.locator("#login-screen").locator("input:enabled, button:enabled")).toHaveCount(0);
});

test("a mistyped password asks before it founds another account", async ({ openDevice }) => {
  const name = newName();
  const phone = await openDevice();
  await register(phone, name);
  await expect(phone.locator("#rescue-key-dialog")).toBeVisible();
  const pc = await openDevice();
  await login(pc, name, "tři dlouhá slovo");
  await expect(pc.locator("#confirm-title")).toHaveText("Založit nový účet?");
  await pc.getByRole("button", { name: "Zrušit" }).click();
  await expect(pc.locator("#login-status")).toHaveText(/neexistuje\. Zkontroluj překlepy/);
  await login(pc, ` ${name.toUpperCase()} `);
  await expect(pc.locator("#projects-screen")).toBeVisible();
  await expect(pc.locator("#rescue-key-dialog")).toBeHidden();
  const tablet = await openDevice();
  await register(tablet, name);
  await expect(tablet.locator("#merge-notes-list")).toContainText(`Účet „${name}“ už existoval.`);
});

async function createProject(page: Page, name: string): Promise<void> {
  await makeProject(page, name);
  await page.click("#workspace-back");
  await expect(projects(page)).toContainText(name);
}

async function openAccount(page: Page): Promise<void> {
  await goTo(page, "settings");
  await page.click("[data-settings-tab=sync]");
}

async function sync(page: Page): Promise<void> {
  await openAccount(page);
  await page.click("#sync-now");
  await expect(page.locator("#sync-status")).toHaveText(/^Poslední synchronizace: \d/);
}

/** The page begins anew then. If the server is slow, it shows the login screen before that, where nothing that is typed would stay. */
async function logOut(page: Page): Promise<void> {
  await page.click("#sync-unlink");
  const anew = page.waitForEvent("load");
  await page.click("#confirm-submit");
  await anew;
  await expect(page.locator("#login-screen")).toBeVisible();
}

/** Settles when the device has sent its changes. */
const nextPush = (page: Page) =>
  page.waitForResponse((answer) => answer.request().method() === "POST" && answer.url().endsWith("/records"));

const projects = (page: Page) => page.locator("#project-list");

test("what is made on two devices without a connection meets on both when it is back", async ({ openDevice }) => {
  const storageState = await linkedDevice(inject("app"));
  const phone = await openDevice({ storageState, viewport: { width: 390, height: 844 } });
  const pc = await openDevice({ storageState });
  // Settings come when the app rests, or with their first visit; the rest is there with the first screen.
  await openAccount(phone);
  await goTo(pc, "projects");
  for (const device of [phone, pc]) await device.context().setOffline(true);
  await createProject(phone, "Z telefonu");
  await createProject(pc, "Z počítače");
  await openAccount(phone);
  await phone.click("#sync-now");
  await expect(phone.locator("#sync-status")).toHaveText("⚠ Bez připojení k internetu nebo k serveru.");

  await phone.context().setOffline(false);
  await sync(phone);
  await pc.context().setOffline(false);
  await expect(projects(pc)).toContainText("Z telefonu");
  await sync(phone);
  await phone.locator("#app-nav [data-nav=projects]").click();
  for (const page of [phone, pc]) {
    await expect(projects(page)).toContainText("Z telefonu");
    await expect(projects(page)).toContainText("Z počítače");
  }
});

test("what two devices add to one project without a connection is there on both, and each takes back only its own", async ({
  openDevice,
}) => {
  const storageState = await linkedDevice(inject("app"));
  const phone = await openDevice({ storageState });
  const pc = await openDevice({ storageState });
  const reconnect = async (page: Page) => {
    await page.context().setOffline(true);
    await page.context().setOffline(false);
  };
  const addBox = async (page: Page) => {
    await add(page);
    await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  };
  const hasBodies = (page: Page, count: number) => expect(page.locator("#count")).toHaveText(String(count));

  await makeProject(phone, "Krabička");
  // Without a connection the app couldn't begin.
  await goTo(pc, "projects");
  await expect(async () => {
    for (const page of [phone, pc]) await reconnect(page);
    await expect(projects(pc)).toContainText("Krabička", { timeout: 2000 });
  }, "whichever pass brings it").toPass();
  await projects(pc).getByText("Krabička").click();
  await hasBodies(pc, 0);
  for (const page of [phone, pc]) await page.context().setOffline(true);
  await addBox(phone);
  await addBox(pc);
  await addBox(pc);

  const sent = nextPush(phone);
  await phone.context().setOffline(false);
  await sent;
  await pc.context().setOffline(false);
  await expect(pc.locator("#toast")).toHaveText("Projekt aktualizován z druhého zařízení.");
  await reconnect(phone);
  await expect(phone.locator("#toast")).toHaveText("Projekt aktualizován z druhého zařízení.");
  for (const page of [phone, pc]) await hasBodies(page, 3);
  // The way back takes away what was added here, and nothing that came from there.
  await phone.keyboard.press("Control+z");
  await hasBodies(phone, 2);
  await phone.keyboard.press("Control+z");
  await hasBodies(phone, 2);
  await chooseInMenu(pc, "Soubor", "Uložené verze");
  await expect(pc.locator(".recovery-item").first()).toContainText("· 2 těles");
});

test("what is changed while a sync runs is sent as soon as that one is done", async ({ page }) => {
  await page.clock.install();
  const asked = new Promise<Route>((ask) => void page.route("**/api/records?**", ask, { times: 1 }));
  await openAccount(page);
  await page.click("#sync-now");
  const answer = await asked;
  await createProject(page, "Pozdní krabička");
  await page.clock.fastForward(10_000);
  const sent = nextPush(page);
  await answer.continue();
  await sent;
});

test("whoever works without a pause has it sent within half a minute, and at once when they look away", async ({
  page,
}) => {
  await page.clock.install({ time: 0 });
  await makeProject(page, "Krabička");
  await page.clock.pauseAt(600_000);
  const addBox = async () => {
    await add(page);
    await page.clock.runFor(5_000);
    await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  };
  const sent = nextPush(page);
  for (let part = 0; part < 8; part++) await addBox();
  await sent;

  await addBox();
  const sentAgain = nextPush(page);
  await page.evaluate(() => {
    Object.defineProperty(document, "visibilityState", { value: "hidden" });
    document.dispatchEvent(new Event("visibilitychange"));
  });
  await sentAgain;
});

test("logging out keeps the data and works at once, even while the server is silent; a new account gets them also at the second question", async ({
  page,
}) => {
  await createProject(page, "Moje krabička");
  const speak = await silence(page, "**/api/records**");
  await openAccount(page);
  await page.click("#sync-now");
  await expect(page.locator("#sync-status")).toHaveText("Synchronizuji…");
  await logOut(page);
  await expect(page.locator("#login-notice")).toHaveText(/^Odhlášeno\. .* Poslední změny možná ještě nejsou/);

  await speak();
  const name = newName();
  await register(page, name);
  await page.getByRole("button", { name: "Odložit" }).click();
  await page.getByText("Mám ho uložený").click();
  await expect(page.getByText("odhlas se a přihlas se znovu")).toBeVisible();
  await openAccount(page);
  await logOut(page);
  await login(page, name);
  await page.getByRole("button", { name: "Spojit" }).click();
  await expect(projects(page)).toContainText("Moje krabička");
});

test("a deleted account is gone from the server, the projects stay on the devices, which say where to log in again", async ({
  openDevice,
}) => {
  const storageState = await linkedDevice(inject("app"));
  const phone = await openDevice({ storageState });
  const pc = await openDevice({ storageState });
  await createProject(pc, "Držák");
  await sync(pc);
  await sync(phone);
  // The server is silent: the deletion can be called off, and doesn't happen later.
  const speak = await silence(pc, "**/api/account");
  await pc.click("#sync-delete-account");
  await pc.click("#confirm-submit");
  await pc.locator("#under-way li", { hasText: "Mažu účet" }).getByRole("button", { name: "Zastavit" }).click();
  await speak();
  await sync(pc);
  await pc.click("#sync-delete-account");
  await pc.click("#confirm-submit");
  await expect(pc.locator("#login-screen")).toBeVisible();
  await phone.click("#sync-now");
  await expect(phone.locator("#sync-status")).toHaveText(/^⚠ Synchronizační klíč na serveru neexistuje/);
  await phone.locator("#app-nav [data-nav=projects]").click();
  await expect(projects(phone)).toContainText("Držák");

  // Without a press of the button it is said once, on whatever screen.
  const reconnect = async () => {
    await phone.context().setOffline(true);
    await phone.context().setOffline(false);
  };
  await reconnect();
  await expect(phone.locator("#confirm-title")).toHaveText("Synchronizace stojí");
  await phone.getByRole("button", { name: "Zrušit" }).click();
  const asked = phone.waitForResponse(/records/);
  await reconnect();
  await asked;
  await openAccount(phone);
  await expect(phone.locator("#confirm-dialog")).toBeHidden();
  await phone.click("#sync-again");
  await expect(phone.locator("#sync-status")).toHaveText(/^Poslední synchronizace: \d/);
  await expect(phone.locator("#sync-again")).toBeHidden();
});

/** All that somebody could come upon on this page: what it shows or hides, what is typed in it, and what lies on the device. */
const everything = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    const fields = [...document.querySelectorAll<HTMLInputElement>("input, textarea")].map(({ value }) => value);
    const found: unknown[] = [document.body.innerHTML, fields, { ...localStorage }, { ...sessionStorage }];
    for (const { name = "" } of await indexedDB.databases()) {
      if (/^zelvorn-(put|set)-aside$/.test(name)) continue;
      const db = await done(indexedDB.open(name));
      for (const store of db.objectStoreNames)
        found.push(await done(db.transaction(store).objectStore(store).getAll()));
      db.close();
    }
    return JSON.stringify(found);
  });

test("the next person on a device doesn't get the last person's data, which are there again when that one comes back", async ({
  openDevice,
}) => {
  const [anna, boris] = [newName(), newName()];
  const pc = await openDevice();
  await register(pc, anna);
  await pc.getByText("Mám ho uložený").click();
  await makeProject(pc, "Její krabička");
  await add(pc);
  const otherWindow = await pc.context().newPage();
  await otherWindow.goto("/#editor");
  await expect(otherWindow.locator("#project-title")).toHaveText("Její krabička");
  await otherWindow.click("#header-quote");
  await otherWindow.locator("#quote-wizard").getByLabel("Zákazník").fill("Její zákazník");
  // So much work is asked about when its page is left, but not on this way.
  await otherWindow.locator("#quote-wizard").getByLabel("Telefon").fill("777 123 456");
  await pc.bringToFront();
  await pc.locator("#comments-open").dispatchEvent("click");
  await pc.click("#comment-add");
  await pc.locator("#viewport canvas").click();
  await pc.fill("#comment-text", "Její zákazník");
  await pc.keyboard.press("Escape");
  await openAccount(pc);
  await makePatient(pc);
  await logOut(pc);
  await expect(pc.locator("#login-notice")).toHaveText("Odhlášeno. Data v tomto zařízení zůstala.");
  await expect(otherWindow.locator("#login-screen")).toBeVisible();
  const tablet = await openDevice();
  await login(tablet, anna);
  await expect(projects(tablet), "what was made a moment before was sent").toContainText("Její krabička");

  await register(pc, boris);
  await expect(pc.locator("#confirm-description")).toContainText(`z účtu „${anna}“`);
  await pc.locator("#confirm-dialog .primary").click();
  await pc.getByText("Mám ho uložený").click();
  await expect(pc.locator("#projects-screen")).toBeVisible();
  await expect(otherWindow.locator("#projects-screen"), "it begins anew, too").toBeVisible();
  for (const page of [pc, otherWindow]) expect(await everything(page)).not.toMatch(/Její (krabička|zákazník)/);
  const wayBack = pc.getByText("odhlas se a přihlas se znovu");
  await expect(wayBack).toBeVisible();
  await goTo(pc, "stock");
  await pc.click("[data-print-tab=spools]");
  await pc.fill("#extras-form [name=name]", "Magnet");
  await pc.press("#extras-form [name=name]", "Enter");
  await goTo(pc, "projects");
  await expect(wayBack, "it closes with the first thing made here").toBeHidden();
  await createProject(pc, "Jeho držák");
  await expect(projects(otherWindow)).toContainText("Jeho držák");
  await otherWindow.close();
  await sync(pc);
  const phone = await openDevice();
  await login(phone, boris);
  await expect(projects(phone)).toContainText("Jeho držák");
  await expect(projects(phone)).not.toContainText("Její krabička");

  await openAccount(pc);
  await logOut(pc);
  await login(pc, anna);
  await pc.getByRole("button", { name: "Odložit" }).click();
  await expect(projects(pc)).toContainText("Její krabička");
  await expect(projects(pc)).not.toContainText("Jeho držák");
  await projects(pc).getByText("Její krabička").click();
  await pc.click("#header-quote");
  const customer = pc.locator("#quote-wizard").getByLabel("Zákazník");
  await expect(customer, "what another window held was stored").toHaveValue("Její zákazník");
});
