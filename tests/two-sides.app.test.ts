/** Two devices of one account, and two windows of one device: what either side enters, both keep. */
import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { add, chooseInMenu, expect, makeProject, test } from "./app.ts";
import { linkedDevice } from "./linked-device.ts";

const goTo = (page: Page, screen: string) =>
  page.getByRole("navigation", { name: "Obrazovky" }).getByRole("button", { name: screen }).click();

async function openStock(page: Page) {
  await goTo(page, "Tisk");
  await expect(page.locator("#stock-screen:not([aria-busy])")).toBeVisible();
}

/** Syncs until the page shows what only the other device can have told it. */
async function syncUntil(page: Page, arrived: () => Promise<void>) {
  await expect(async () => {
    await goTo(page, "Nastavení");
    await page.locator("[data-settings-tab=sync]").click();
    await page.locator("#sync-now").click();
    await expect(page.locator("#sync-status")).not.toHaveText("Synchronizuji…");
    await arrived();
  }).toPass({ timeout: 60_000 });
}

async function editSpool(page: Page, values: Record<string, string>) {
  await openStock(page);
  await page.locator("#dash-spools .spool-card").getByRole("button", { name: "Detail" }).click();
  const form = page.locator("#spool-detail-form");
  for (const [name, value] of Object.entries(values)) await form.locator(`[name=${name}]`).fill(value);
  await form.getByRole("button", { name: "Uložit změny" }).click();
  await expect(form).toBeHidden();
}

test("bought and calibrated on one device, noted on the other: both have all of it, and a note that gave way is named", async ({
  openDevice,
}) => {
  const storageState = await linkedDevice(inject("app"));
  const [pc, phone] = [await openDevice({ storageState }), await openDevice({ storageState })];
  await openStock(pc);
  await pc.getByRole("button", { name: "＋ Přidat cívku" }).click();
  await pc.locator("#add-spool-form").getByRole("button", { name: "Uložit do skladu" }).click();
  const card = (page: Page) => page.locator("#dash-spools .spool-card");
  await expect(card(pc)).toContainText("1 ks");
  const showsPieces = (page: Page, pieces: string) => async () => {
    await openStock(page);
    await expect(card(page)).toContainText(pieces, { timeout: 2000 });
  };
  await syncUntil(pc, async () => {});
  await syncUntil(phone, showsPieces(phone, "1 ks"));

  await phone.context().setOffline(true);
  await editSpool(phone, { note: "z telefonu", nozzle: "215" });
  await editSpool(pc, { note: "z počítače", qty: "12" });
  await syncUntil(pc, async () => {});
  await phone.context().setOffline(false);
  await syncUntil(phone, showsPieces(phone, "12 ks"));
  await expect(phone.locator("#merge-notes-list")).toHaveText(
    /poznámka: platí „z počítače“, na druhém místě bylo „z telefonu“/,
  );
  await phone.locator("#merge-notes-done").click();
  await expect(phone.locator("#merge-notes")).toBeHidden();
  // The computer was the last to change the spool, so what comes from the phone doesn't look newer there.
  await syncUntil(pc, async () => {});
  for (const page of [phone, pc]) {
    await openStock(page);
    await card(page).getByRole("button", { name: "Detail" }).click();
    await expect(page.locator("#spool-detail-form [name=nozzle]")).toHaveValue("215");
  }
});

const returnTo = (page: Page) => page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));

test("whoever opens a project, comes back to it or prints it has the last state that another device has sent", async ({
  openDevice,
}) => {
  const storageState = await linkedDevice(inject("app"));
  const [pc, phone] = [await openDevice({ storageState }), await openDevice({ storageState })];
  const send = async (part: string) => {
    await add(pc, part);
    await expect(pc.locator("[data-save-status]").first()).toHaveText("Uloženo v zařízení");
    const sent = pc.waitForResponse((answer) => /records/.test(answer.url()) && answer.request().method() === "POST");
    await returnTo(pc);
    await sent;
  };
  await makeProject(pc, "Držák");
  await send("Kvádr");
  const card = phone.getByRole("button", { name: "Otevřít Držák" });
  await syncUntil(phone, async () => {
    await goTo(phone, "Projekty");
    await expect(card).toBeVisible({ timeout: 2000 });
  });
  await send("Válec");
  await card.click();
  const parts = phone.locator("#pc-outliner");
  await expect(parts).toContainText("Válec");

  // It falls asleep with the server's answer on its way.
  let wake = () => {};
  const isAwake = new Promise<void>((go) => {
    wake = go;
  });
  const hasLooked = new Promise<void>((look) => {
    void phone.route(/records/, async (route) => {
      const response = await route.fetch();
      look();
      await isAwake;
      await route.fulfill({ response });
    });
  });
  await returnTo(phone);
  await hasLooked;
  await send("Koule");
  await returnTo(phone);
  wake();
  await expect(parts).toContainText("Koule");

  await send("Kužel");
  await phone.locator("#header-print").click();
  await expect(phone.locator("#print-dialog")).toBeVisible();
  await expect(parts).toContainText("Kužel");
});

test("two windows keep each other's rates, notes and parts, also those that come from a dialog", async ({ page }) => {
  const other = await page.context().newPage();
  await other.goto("/");
  const card = (one: Page) => one.locator("#profile-form");
  for (const one of [page, other]) {
    await goTo(one, "Nastavení");
    await one.locator("[data-settings-tab=printers]").click();
  }
  await card(other).locator("[name=note]").fill("Platí 14 dní");
  await card(page).locator("[name=labor]").fill("300");
  await card(page).getByRole("button", { name: "Uložit moji kartu" }).click();
  await expect(card(other).locator("[name=labor]")).toHaveValue("300");
  await card(other).getByRole("button", { name: "Uložit moji kartu" }).click();
  await expect(card(page).locator("[name=note]")).toHaveValue("Platí 14 dní");
  await card(other).locator("[name=contact]").fill("777 111 222");
  await card(other).locator("[name=markup]").fill("20");
  await card(page).locator("[name=contact]").fill("777 333 444");
  await card(other).getByRole("button", { name: "Uložit moji kartu" }).click();
  await expect(card(page).locator("[name=markup]"), "it has heard of the other number").toHaveValue("20");
  await card(page).getByRole("button", { name: "Uložit moji kartu" }).click();
  await expect(card(other).locator("[name=contact]")).toHaveValue("777 333 444");
  await expect(page.locator("#merge-notes-list")).toContainText(
    "kontakt: platí „777 333 444“, na druhém místě bylo „777 111 222“",
  );

  await makeProject(page, "Krabička");
  await add(page);
  await expect(page.locator("[data-save-status]").first()).toHaveText("Uloženo v zařízení");
  await other.goto("/#editor");
  await other.reload();
  const parts = (one: Page) => one.locator("#pc-outliner");
  await expect(parts(other)).toContainText("Kvádr");
  await chooseInMenu(page, "Vložit", "Další tvary a parametry…");
  await add(other, "Válec");
  await expect(parts(other)).toContainText("Válec");
  await expect(other.locator("[data-save-status]").first()).toHaveText("Uloženo v zařízení");
  await page.getByRole("button", { name: "Vložit tvar" }).click();
  for (const one of [page, other]) await expect(parts(one)).toHaveText(/Kvádr.*(Válec.*Srdce|Srdce.*Válec)/);
});

test("an invoice that is open in two windows is one document", async ({ page }) => {
  const other = await page.context().newPage();
  await other.goto("/");
  for (const one of [page, other]) {
    await goTo(one, "Nastavení");
    await one.locator("[data-settings-tab=quotes]").click();
    await one.locator("#studio-gallery").getByRole("button", { name: "Faktura" }).click();
    await one.locator("#studio-mode").click();
  }
  const field = (one: Page, name: string) => one.locator(`#studio-sheet [data-field=${name}]`);
  await field(page, "customerName").fill("Anna");
  await expect(field(other, "customerName")).toHaveValue("Anna");
  await expect(other.locator("#studio-status"), "nobody has taken its number").not.toContainText("FA-");
  const price = page.locator("#sheet-items [data-item=unitPrice]");
  await price.click();
  await page.keyboard.type("12.");
  // A browser under test has the focus in all its windows.
  await page.evaluate(() => Object.assign(document, { hasFocus: () => false }));
  await field(other, "customerAddress").fill("Dlouhá 1");
  await expect(field(page, "customerAddress")).toHaveValue("Dlouhá 1");
  await page.keyboard.type("5");
  await expect(price, "whoever looks into the other window goes on typing").toHaveValue("12.5");
  await expect(other.locator("#sheet-items [data-item=unitPrice]")).toHaveValue("12.5");
});
