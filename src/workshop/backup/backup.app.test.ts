import { inject } from "vitest";
import { expect, goTo, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

test("the workshop is saved into a file and comes back from it, on another device too", async ({
  page,
  openDevice,
}) => {
  await goTo(page, "stock");
  await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
  await page.locator("#add-spool-form [name=color]").fill("Černá");
  await page.getByRole("button", { name: "Uložit do skladu" }).click();
  await expect(page.locator("#dash-spools .spool-card")).toContainText("PETG · Černá");
  await page.locator("[data-print-tab=spools]").click();
  await page.locator("#extras-form [name=name]").fill("Magnet");
  await page.locator("#extras-form [name=name]").press("Enter");
  await page.locator("#app-nav [data-nav=settings]").click();
  await page.locator("#profile-form [name=shopName]").fill("U tří cívek");
  await page.getByRole("button", { name: "Uložit moji kartu" }).click();
  await page.locator("[data-settings-tab=sync]").click();
  const saving = page.waitForEvent("download");
  await page.getByRole("button", { name: "↓ Záloha dílny" }).click();
  const file = await saving;
  expect(file.suggestedFilename()).toMatch(/^Zelvorn-dilna-zaloha-\d{4}-\d\d-\d\d\.json$/);

  const other = await openDevice({ storageState: await linkedDevice(inject("app")) });
  // An order that the backup replaces; its invoice has left the house.
  const series = `FA-${new Date().getFullYear()}`;
  await goTo(other, "stock");
  await other.evaluate(putOrder, `${series}-011`);
  await other.reload();
  await goTo(other, "settings");
  await other.locator("[data-settings-tab=sync]").click();
  await other.locator("#workshop-restore-file").setInputFiles({
    name: "jina.json",
    mimeType: "application/json",
    buffer: Buffer.from('{"format": "trelmo-print-workshop", "spools": [1], "printers": []}'),
  });
  await expect(other.locator("#toast")).toHaveText("Soubor není platná záloha dílny Zelvorn.");
  await other.locator("#workshop-restore-file").setInputFiles(await file.path());
  await expect(other.locator("#confirm-description")).toContainText("(cívky: 1, tiskárny: 0)");
  await other.locator("#confirm-submit").click();
  await expect(other.locator("#toast")).toHaveText("Obnoveno ze zálohy (cívky: 1, tiskárny: 0).");
  await other.locator("[data-settings-tab=printers]").click();
  await expect(other.locator("#profile-form [name=shopName]")).toHaveValue("U tří cívek");
  await other.locator("[data-settings-tab=quotes]").click();
  await other.getByRole("button", { name: "Faktura / Vyúčtování" }).click();
  await expect(other.getByPlaceholder("Číslo dokladu")).toHaveValue(`${series}-012`);
  await other.locator("#app-nav [data-nav=stock]").click();
  await expect(other.locator("#dash-spools .spool-card")).toContainText("PETG · Černá");
  await expect(other.locator("#extras-list")).toContainText("Magnet");
});

async function putOrder(number: string): Promise<void> {
  const opening = indexedDB.open("trelmo-filament");
  await new Promise((done) => opening.addEventListener("success", done));
  const order = { id: 1, createdAt: "", job: { job: "Hák" }, cost: { total: 1 }, documents: [{ number }] };
  const writing = opening.result.transaction("quotes", "readwrite");
  writing.objectStore("quotes").put(order);
  await new Promise((done) => writing.addEventListener("complete", done));
  opening.result.close();
}
