import type { Page } from "@playwright/test";
import { expect, test } from "../../../tests/app.ts";

const INVOICE = `<!doctype html><meta charset="utf-8">
  <style>body { font: 12pt Arial, sans-serif } td, th { padding: 4pt 8pt; text-align: right } td:first-child { text-align: left }</style>
  <h1>Faktura 2026014</h1>
  <p>Dodavatel: Struny s.r.o., IČO: 12345678</p>
  <table>
    <tr><th>Položka</th><th>Množství</th><th>Cena/ks</th><th>DPH</th><th>Celkem s DPH</th></tr>
    <tr><td>Prusament PETG Jet Black 1 kg</td><td>2 ks</td><td>536,36</td><td>21 %</td><td>1 298,00</td></tr>
    <tr><td>Fiberlogy Easy PLA modrá 0,85 kg</td><td>1 ks</td><td>412,40</td><td>21 %</td><td>499,00</td></tr>
    <tr><td>Doprava PPL</td><td>1 ks</td><td>73,55</td><td>21 %</td><td>89,00</td></tr>
  </table>
  <p>Celkem k úhradě: 1 886,00 Kč</p>`;

const READ = [
  "PETG · Černá · PrusamentPETG · Lesk · Prusament · 1000 g · 2 ks · 649,00 Kč",
  "PLA · Modrá · FiberlogyPLA · Lesk · Fiberlogy · 850 g · 1 ks · 499,00 Kč",
];

async function openInbox(page: Page) {
  await page.locator("#app-nav [data-nav=inbox]").click();
  await expect(page.locator("#inbox-screen:not([aria-busy])")).toBeVisible();
}

test("a PDF invoice goes into the stock, without the line that isn't wanted", async ({ page }) => {
  const paper = await page.context().newPage();
  await paper.setContent(INVOICE);
  const buffer = await paper.pdf();
  await openInbox(page);
  await page.locator("#inbox-file").setInputFiles({ name: "faktura.pdf", mimeType: "application/pdf", buffer });
  await expect(page.locator("#inbox-status")).toHaveText("✓ Automaticky rozpoznáno: Faktura filamentů.");
  const rows = page.locator("#inbox-result-body .read-item");
  await expect(rows).toHaveText(READ);
  await rows.last().click();
  await page.getByRole("button", { name: "＋ Naskladnit vybrané cívky" }).click();
  await expect(page.locator("#inbox-status")).toHaveText("Hotovo — uloženo 1 filament do Skladu.");
  await page.locator("#app-nav [data-nav=stock]").click();
  await expect(page.locator("#dash-spools .spool-card")).toContainText("2 ks · 100 %649,00 Kč");
});

test("the picture of an invoice is read on the device", async ({ page }) => {
  const paper = await page.context().newPage();
  await paper.setViewportSize({ width: 900, height: 420 });
  await paper.setContent(INVOICE);
  const buffer = await paper.screenshot();
  await openInbox(page);
  await page.locator("#inbox-file").setInputFiles({ name: "foto.png", mimeType: "image/png", buffer });
  await expect(page.locator("#inbox-status")).toHaveText("✓ Automaticky rozpoznáno: Faktura filamentů.");
  await expect(page.locator("#inbox-result-body .read-item")).toHaveText(READ);
});
