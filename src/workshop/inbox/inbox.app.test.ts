import type { Page } from "@playwright/test";
import { expect, goTo, makeProject, test } from "../../../tests/app.ts";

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
  // Read once more, it offers only what isn't in the stock.
  await page.locator("#inbox-file").setInputFiles({ name: "faktura.pdf", mimeType: "application/pdf", buffer });
  await expect(rows).toHaveText([/stejná dodávka už ve skladu je$/, READ[1]!]);
  await expect(rows.getByRole("checkbox", { checked: true })).toHaveCount(1);
  await page.locator("#app-nav [data-nav=stock]").click();
  await expect(page.locator("#dash-spools .spool-card")).toContainText("2 ks · 100 %649,00 Kč");
});

test("goods that came into the stock with another document are offered, with a word about it", async ({ page }) => {
  await openInbox(page);
  await page.getByText("Vložit text ručně").click();
  const row = page.locator("#inbox-result-body .read-item");
  const read = async (head: string) => {
    await page.locator("#inbox-text").fill(`${head}\nPrusament PETG modrá 1 kg 2 ks 898 Kč`);
    await page.locator("#inbox-classify").click();
  };
  await read("Zálohová faktura č. 2261104871\nDatum vystavení: 3. 11. 2026");
  await page.getByRole("button", { name: "＋ Naskladnit vybrané cívky" }).click();
  await expect(page.locator("#inbox-status")).toHaveText("Hotovo — uloženo 1 filament do Skladu.");
  await read("Faktura č. 1261109932\nDatum vystavení: 5. 11. 2026");
  await expect(row).toContainText("stejné zboží už jednou přišlo");
  await expect(row.getByRole("checkbox")).toBeChecked();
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

test("a picture whose reader never comes can be given up", async ({ page }) => {
  await page.route(/traineddata/, () => {});
  await openInbox(page);
  const buffer = await page.screenshot();
  await page.locator("#inbox-file").setInputFiles({ name: "foto.png", mimeType: "image/png", buffer });
  await page.locator("#under-way li", { hasText: "Čtu dokument" }).getByRole("button", { name: "Zastavit" }).click();
  await expect(page.locator("#inbox-status")).toHaveText("Čtení je zastavené.");
  await expect(page.locator("#inbox-pick")).toBeEnabled();
});

test("a message leaves the button that stores the spools free on a phone", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 780 });
  await openInbox(page);
  await page.getByText("Vložit text ručně").click();
  await page.locator("#inbox-text").fill(Array(8).fill("Prusament PETG modrá 1 kg 2 ks 898 Kč").join("\n"));
  await page.locator("#inbox-classify").click();
  const rows = page.locator("#inbox-result-body .read-item");
  await expect(rows).toHaveCount(8);
  for (const row of await rows.all()) await row.click();
  const store = page.getByRole("button", { name: "＋ Naskladnit vybrané cívky" });
  // The message goes by itself, maybe before it was measured.
  await expect(async () => {
    await store.click();
    await expect(page.locator("#toast")).toHaveText("Vyber alespoň jednu cívku.");
    const message = await page.locator("#toast").boundingBox();
    const pressed = await store.boundingBox();
    expect(message!.y + message!.height).toBeLessThan(pressed!.y);
  }).toPass({ timeout: 60_000 });
});

test("a sliced file that is dropped on the window is priced and logged", async ({ page }) => {
  await openInbox(page);
  await page.evaluate(() => {
    const files = new DataTransfer();
    const lines = ["; filament used [g] = 120.5", "; estimated printing time (normal mode) = 45m 12s"];
    files.items.add(new File([lines.join("\n")], "Kryt_zadni.gcode"));
    window.dispatchEvent(new DragEvent("drop", { dataTransfer: files }));
  });
  await expect(page.locator("#inbox-result-body")).toHaveText("Kryt zadni120,5 g · 0,8 h");
  await page.getByRole("button", { name: "🖨 Zapsat tisk" }).click();
  await expect(page.locator("#log-form [name=pct]")).toHaveValue("12");

  const screen = { name: "screen.txt", mimeType: "text/plain", buffer: Buffer.from("Tisk selhal · 2 h 30 min · 45 g") };
  await page.locator("#log-import-file").setInputFiles(screen);
  await expect(page.locator("#log-import-status")).toHaveText("✓ Načteno: 45 g (5 %) · 2,5 h");
  await expect(page.locator("#log-form [name=job]")).toHaveValue("Kryt zadni");
  await expect(page.locator("#log-form [name=status]")).toHaveValue("fail");
  await page.keyboard.press("Escape");

  await page.getByRole("button", { name: "💰 Spočítat cenu" }).click();
  await expect(page.locator("#print-form [name=amount]")).toHaveValue("120.5");
});

test("an automatic backup gives back what is missing and leaves the rest", async ({ page }) => {
  const time = "2026-01-01T10:00:00.000Z";
  const project = { id: "a", name: "Držák", parentId: null, createdAt: time, updatedAt: time };
  const records = {
    "p:a": { ...project, document: { bodies: [], photoDraft: null } },
    "s:spools:5": { id: 5, label: "PLA · Bílá", material: "PLA", net: 1000, left: 500, qty: 1, priceCents: 49_900 },
    "s:spools:6": "damaged",
  };
  const text = JSON.stringify({ format: "trelmo-full-backup", version: 1, records });
  await makeProject(page, "Box");
  await goTo(page, "inbox");
  const file = { name: "zaloha.json", mimeType: "application/json", buffer: Buffer.from(text) };
  // Whichever door it comes in by.
  for (const door of ["#file", "#workshop-restore-file", "#inbox-file"]) {
    await page.locator(door).setInputFiles(file);
    const title = page.locator("#inbox-screen:not([aria-busy]) #inbox-result-title", { hasText: "Automatická záloha" });
    await expect(title).toBeVisible();
    // There the next one must lead back to the inbox.
    await goTo(page, "settings");
  }
  await page.locator("#app-nav [data-nav=inbox]").click();
  await expect(page.locator("#inbox-result-body")).toContainText(
    "neznámé datum · projekty: 1 · díly v knihovně: 0 · cívky: 2 · nabídky: 0",
  );
  await expect(page.locator("#inbox-result-body")).toContainText("Poškozené záznamy, které se neobnoví: 1.");
  await page.getByRole("button", { name: "💾 Obnovit ze zálohy" }).click();
  const reloaded = page.waitForEvent("load");
  await page.locator("#confirm-submit").click();
  await reloaded;
  await page.locator("#app-nav [data-nav=stock]").click();
  await expect(page.locator("#dash-spools .spool-card")).toContainText("1 ks · 50 %");
  await page.locator("#app-nav [data-nav=projects]").click();
  await expect(page.locator(".project-card")).toHaveText([/Box/, /Držák/]);
});
