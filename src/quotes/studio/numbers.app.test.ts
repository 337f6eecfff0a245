import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { expect, makePatient, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

const number = (page: Page) => page.locator("#studio-sheet [data-field=docNumber]");
const series = `FA-${new Date().getFullYear()}`;

async function openInvoice(page: Page): Promise<void> {
  await page.evaluate(() => location.assign("#settings"));
  await page.locator("[data-settings-tab=quotes]").click();
  await page.getByRole("button", { name: "Faktura / Vyúčtování" }).click();
  await page.locator("#studio-frame").press("Enter");
}

const customer = (page: Page) => page.locator("#studio-sheet [data-field=customerName]");

async function print(page: Page): Promise<void> {
  const opening = page.waitForEvent("popup");
  await page.locator("#studio-print").click();
  const paper = await opening;
  // Whoever closes it earlier has called the document off.
  await expect(paper.locator("tbody tr")).toBeVisible();
  await paper.close();
}

test("two devices that write invoices at the same time give out two numbers, and know one supplier", async ({
  openDevice,
}) => {
  const storageState = await linkedDevice(inject("app"));
  const [phone, pc] = [await openDevice({ storageState }), await openDevice({ storageState })];
  for (const page of [phone, pc]) {
    await openInvoice(page);
    await makePatient(page);
  }
  await customer(phone).fill("Anna");
  await customer(pc).fill("Bedřich");
  await phone.locator("#studio-sheet [data-field=shopAddress]").fill("Dlouhá 1, Brno");
  await print(phone);
  await print(pc);
  await expect(number(phone)).toHaveValue(`${series}-001`);
  await expect(number(pc)).toHaveValue(`${series}-002`);
  await pc.locator("#studio-reset").click();
  await expect(pc.locator("#studio-sheet [data-field=shopAddress]")).toHaveValue("Dlouhá 1, Brno");
});

test("a number that two devices without a connection gave out is named on both, and the next customer typed over an invoice gets one of his own", async ({
  openDevice,
}) => {
  const storageState = await linkedDevice(inject("app"));
  const [phone, pc] = [await openDevice({ storageState }), await openDevice({ storageState })];
  for (const [page, name] of [
    [phone, "Anna"],
    [pc, "Bedřich"],
  ] as const) {
    await openInvoice(page);
    await page.context().setOffline(true);
    await customer(page).fill(name);
    await print(page);
    await expect(number(page)).toHaveValue(`${series}-001`);
  }
  const notes = (page: Page) => page.locator("#merge-notes-list").innerText();
  await expect(async () => {
    for (const page of [phone, pc]) {
      await page.context().setOffline(true);
      await page.context().setOffline(false);
    }
    for (const page of [phone, pc]) expect(await notes(page)).toContain(`Číslo ${series}-001 mají dva doklady`);
  }).toPass({ timeout: 60_000 });

  await phone.locator("#merge-notes-done").click();
  await customer(phone).fill("Cyril");
  await expect(phone.locator("#studio-issued")).toContainText(`Číslo ${series}-001 už má vydaný doklad pro „Anna“.`);
  const printing = phone.locator("#studio-print");
  await printing.click();
  await expect(phone.getByRole("button", { name: "Oprava" })).toBeVisible();
  await phone.keyboard.press("Escape");
  await expect(phone.locator("#studio-issued")).toBeVisible();
  await printing.click();
  const opening = phone.waitForEvent("popup");
  await phone.getByRole("button", { name: "Nový doklad" }).click();
  await expect((await opening).locator("body")).toContainText(`${series}-002`);
  await expect(phone.locator("#studio-issued")).toBeHidden();
});
