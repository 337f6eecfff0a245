import type { Page } from "@playwright/test";
import { expect, goTo, test } from "../../tests/app.ts";

const stock = (page: Page) => page.locator("#stock-screen");

async function openStock(page: Page) {
  await page.locator("[data-nav=stock]").click();
  await expect(page.locator("#stock-screen:not([aria-busy])")).toBeVisible();
}

async function addSpool(page: Page, fields: Record<string, string>) {
  await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
  const form = page.locator("#add-spool-form");
  for (const [name, value] of Object.entries(fields)) await form.locator(`[name=${name}]`).fill(value);
  await form.getByRole("button", { name: "Uložit do skladu" }).click();
}

test("a spool goes on the shelf, is stepped down, printed from and taken off", async ({ page }) => {
  await openStock(page);
  await addSpool(page, { color: "cervena", brand: "sunlu", qty: "3" });
  const card = page.locator("#dash-spools .spool-card");
  await expect(card).toContainText("PETG · Červená · SUNLU");
  const colour = await card.locator(".ring").evaluate((ring) => getComputedStyle(ring).backgroundColor);
  await page.emulateMedia({ forcedColors: "active" });
  await expect(card.locator(".ring"), "high contrast leaves it").toHaveCSS("background-color", colour);
  await page.emulateMedia({ forcedColors: "none" });

  // Two quick presses count twice.
  await card.getByRole("button", { name: "−1 ks" }).evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await expect(card).toContainText("1 ks · 100 %");

  await page.locator("[data-print-panel=overview] [data-log-print]").click();
  const log = page.locator("#log-form");
  await log.locator("[name=job]").fill("Držák");
  await log.locator("[name=pct]").fill("13");
  await log.getByRole("button", { name: "Uložit záznam tisku" }).click();
  await expect(card).toContainText("1 ks · 87 %");
  await expect(page.locator("#kpi-prints")).toHaveText("Podařené: 1 z 1");

  // A note doesn't change what is left, though 87 % lies between the slider's steps.
  await card.getByRole("button", { name: "Detail" }).click();
  const detail = page.locator("#spool-detail-form");
  await detail.locator("[name=note]").fill("Vlhne");
  await detail.getByRole("button", { name: "☀ Usušeno dnes" }).click();
  await expect(page.locator("#detail-dried")).toContainText("Naposledy usušeno");
  await detail.getByRole("button", { name: "Uložit změny" }).click();
  await expect(card).toContainText("1 ks · 87 %");
  await card.getByRole("button", { name: "Detail" }).click();
  await expect(detail.locator("[name=note]")).toHaveValue("Vlhne");

  // Two that come for a used-up one are full, whichever way they are counted in.
  await page.getByRole("button", { name: "Zavřít" }).click();
  await card.getByRole("button", { name: "−1 ks" }).click();
  await expect(card).toContainText("0 ks · 0 %");
  await card.getByRole("button", { name: "Detail" }).click();
  await detail.locator("[name=qty]").fill("2");
  await detail.getByRole("button", { name: "Uložit změny" }).click();
  await expect(card).toContainText("2 ks · 100 %");
  await card.getByRole("button", { name: "Detail" }).click();

  await detail.getByRole("button", { name: "Odebrat cívku ze skladu" }).click();
  await page.locator("#confirm-submit").click();
  await expect(page.locator("#kpi-spools")).toHaveText("0 ks");
  await page.locator("[data-print-tab=quotes]").click();
  await expect(page.locator("#print-log-list")).toContainText("PETG · Červená · SUNLU · 13 % cívky");
});

test("whoever says how much is left on a spool has seen the shelf: the next piece that goes is a real one", async ({
  page,
}) => {
  await openStock(page);
  await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
  await page.locator("#add-spool-form [name=qty]").fill("2");
  await page.locator("#add-spool-pct").fill("0");
  await page.getByRole("button", { name: "Uložit do skladu" }).click();
  const card = page.locator("#dash-spools .spool-card");
  await expect(card).toContainText("2 ks · 0 %");
  // It goes on to the next spool, and leaves an empty reel.
  await card.getByRole("button", { name: "−10 %" }).click();
  await expect(card).toContainText("1 ks · 90 %");
  await card.getByRole("button", { name: "Detail" }).click();
  await page.locator("#detail-pct").fill("50");
  await page.getByRole("button", { name: "Uložit změny" }).click();
  await expect(card).toContainText("1 ks · 50 %");
  await card.getByRole("button", { name: "−1 ks" }).click();
  await expect(card).toContainText("0 ks");
});

test("the stock is filtered by words, quality and colour, and a new spool shows in spite of the filter", async ({
  page,
}) => {
  await openStock(page);
  await addSpool(page, { color: "Černá" });
  await addSpool(page, { color: "Modrá" });
  await page.locator("[data-print-tab=spools]").click();
  const cards = page.locator("#stock-spools .spool-card");
  await expect(cards).toHaveCount(2);
  // The keyboard stays on a button whose card has changed.
  await cards.first().getByRole("button", { name: "−10 %" }).press("Enter");
  await expect(cards.first()).toContainText("90 %");
  await page.keyboard.press("Enter");
  await expect(cards.first()).toContainText("80 %");
  await page.locator("#spool-find").fill("petg modra");
  await expect(cards).toHaveCount(1);
  await page.locator("#spool-find").fill("");
  await page.locator("#spool-color-btn").click();
  await page.locator("#color-filter-list").getByRole("button", { name: "Černá" }).click();
  await expect(cards).toHaveText(/Černá/);
  await page.getByRole("button", { name: "Špatná" }).first().click();
  await expect(stock(page).getByText("Žádná cívka neodpovídá filtru.")).toBeVisible();

  await page.locator("[data-print-tab=overview]").click();
  await addSpool(page, { color: "duhova" });
  await page.locator("[data-print-tab=spools]").click();
  await expect(cards).toHaveCount(3);
  const added = page.locator("#stock-spools .selected");
  await expect(added).toContainText("Duhová");
  // One plain colour can't show it.
  await expect(added).toHaveAttribute("style", /gradient/);

  // Nor does a search in the stock decide whose price is asked for elsewhere.
  await page.locator("#spool-find").fill("cerna");
  await expect(cards).toHaveCount(1);
  await page.locator("[data-print-tab=overview]").click();
  const blue = page.locator("#dash-spools .spool-card", { hasText: "Modrá" });
  await blue.getByRole("button", { name: "Cena" }).click();
  await expect(page.locator("#quote-spool-chip")).toContainText("Modrá");
});

test("in English the catalogue's colours are typed, found and read in English, and somebody's own stay", async ({
  page,
}) => {
  const speak = async (language: string) => {
    await goTo(page, "settings");
    await page.locator("[data-settings-tab=about]").click();
    await page.locator("#setting-language").selectOption(language);
    await expect(page.locator("[data-nav=stock]")).toHaveText(language === "en" ? "Print" : "Tisk");
    await openStock(page);
  };
  const names = page.locator("#stock-spools .spool-card .spool-head > b");
  await openStock(page);
  await addSpool(page, { color: "Red" });
  await addSpool(page, { color: "cervena", label: "Lesk" });

  await speak("en");
  await page.locator("[data-print-tab=spools]").click();
  await page.locator("#stock-screen [data-add-spool]:visible").click();
  await page.locator("#add-spool-form [name=color]").fill("red");
  await expect(page.locator("#add-spool-form [name=hex]")).toHaveValue("#e04b53");
  await page.locator("#add-spool-save").click();
  await expect(names).toHaveText(["PETG · Red", "Lesk", "PETG · Red"]);
  await page.locator("#spool-find").fill("red");
  await expect(names).toHaveCount(3);
  await page.locator("#spool-color-btn").click();
  await expect(page.locator("#color-filter-list button")).toHaveText([/^All colours/, /^Red3 pcs/]);
  await page.keyboard.press("Escape");

  await speak("cs");
  await page.locator("#spool-find").fill("");
  await expect(names).toHaveText(["PETG · Red", "Lesk", "PETG · Červená"]);
});

test("what was changed while the stock was hidden is there with the screen, and doesn't wait for the reading", async ({
  page,
}) => {
  await goTo(page, "stock");
  await expect(page.locator("#kpi-value")).toContainText("Kč");
  await goTo(page, "settings");
  await page.locator("#profile-form [name=currency]").selectOption("EUR");
  await page.getByRole("button", { name: "Uložit moji kartu" }).click();
  await page.evaluate(holdRecords);
  await page.locator("#app-nav [data-nav=stock]").click();
  await expect(page.locator("#kpi-value")).toContainText("€");
  await expect(page.locator("#stock-screen")).toHaveAttribute("aria-busy");
});

test("a workshop in euros reads them, too, while the browser translates the page", async ({ page }) => {
  await goTo(page, "settings");
  await page.evaluate(() => document.documentElement.setAttribute("lang", "en"));
  await page.locator("#profile-form [name=currency]").selectOption("EUR");
  await page.getByRole("button", { name: "Uložit moji kartu" }).click();
  await goTo(page, "stock");
  await expect(page.locator("#add-spool-form")).toContainText("Cena cívky (€)");
});

test("the first printer becomes the active one, and resin printers of the catalogue can be added too", async ({
  page,
}) => {
  await page.locator("#app-nav [data-nav=settings]").click();
  await page.locator("#printer-find").fill("halot x1");
  await page.locator("#printer-catalog button").click();
  await page.locator("#printer-submit-btn").click();
  const cards = page.locator("#printers-list .printer-card");
  await expect(cards).toContainText("Halot-X1 ★");
  const active = () => page.evaluate(() => JSON.parse(localStorage.getItem("trelmo-active-printer") ?? "null")?.name);
  expect(await active()).toContain("Halot-X1");

  await page.locator("#printer-add summary").click();
  await page.locator("#printer-form [name=name]").fill("Dílna");
  await page.locator("#printer-submit-btn").click();
  await expect(cards).toHaveCount(2);
  await cards.last().getByRole("button", { name: "Výchozí" }).click();
  await expect(cards.last()).toContainText("Dílna ★");
  expect(await active()).toBe("Dílna");
});

test("the workshop's logo is scaled to fit a quote, stays after a reload, and a broken file changes nothing", async ({
  page,
}) => {
  await page.locator("#app-nav [data-nav=settings]").click();
  // The reload opens the screen that the address names.
  await expect(page).toHaveURL(/#settings$/);
  const logo = page.locator("#profile-form [data-logo]");
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="1000" height="100"><circle r="50" /></svg>';
  const upload = (mimeType: string, text: string) =>
    page.locator("#profile-logo-input").setInputFiles({ name: "logo", mimeType, buffer: Buffer.from(text) });
  await upload("image/svg+xml", picture);
  await expect(page.locator("#profile-inline-status")).toContainText("Logo dílny uloženo");
  await upload("image/png", "nothing");
  await expect(page.locator("#profile-inline-status")).toHaveText("Obrázek loga se nepodařilo načíst.");
  await page.reload();
  await expect(logo).toBeVisible();
  await expect
    .poll(() => logo.evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight]))
    .toEqual([240, 24]);
});

test("the workshop's card keeps what is being typed, and what an invoice has taught it", async ({ page }) => {
  await goTo(page, "settings");
  const card = page.locator("#profile-form");
  await card.locator("[name=contact]").fill("777 123 456");
  await goTo(page, "wiki");
  await goTo(page, "settings");
  await expect(card.locator("[name=contact]")).toHaveValue("777 123 456");

  const address = "Dlouhá 1, Brno";
  await page.locator("[data-settings-tab=quotes]").click();
  await page.locator("#studio-mode").click();
  await page.locator("#studio-sheet [data-field=shopAddress]").fill(address);
  await page.keyboard.press("Tab");
  await page.locator("[data-settings-tab=printers]").click();
  await expect(card.locator("[name=shopAddress]")).toHaveValue(address);
  await page.getByRole("button", { name: "Uložit moji kartu" }).click();
  await page.reload();
  await expect(card.locator("[name=shopAddress]")).toHaveValue(address);
  await expect(card.locator("[name=contact]")).toHaveValue("777 123 456");
});

/** The records can't be read as long as this goes on writing. */
async function holdRecords(): Promise<void> {
  const opening = indexedDB.open("trelmo-filament");
  await new Promise((done) => opening.addEventListener("success", done));
  const spools = opening.result.transaction(opening.result.objectStoreNames, "readwrite").objectStore("spools");
  const goOn = () => spools.count().addEventListener("success", goOn);
  goOn();
}
