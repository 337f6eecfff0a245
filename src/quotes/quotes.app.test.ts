import type { Page } from "@playwright/test";
import { add, expect, goTo, makeProject, test } from "../../tests/app.ts";

/** A spool of 1 kg for 499 Kč; its card leads to the calculator. */
async function openCalculator(page: Page) {
  await page.locator("[data-nav=stock]").click();
  await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
  await page.getByRole("button", { name: "Uložit do skladu" }).click();
  await page.locator("#dash-spools").getByRole("button", { name: "Cena" }).click();
}

test("a print is priced and saved, and its order takes the filament off the spool once", async ({ page }) => {
  await openCalculator(page);
  const form = page.locator("#print-form");
  const fill = async (fields: Record<string, string>) => {
    for (const [name, value] of Object.entries(fields)) await form.locator(`[name=${name}]`).fill(value);
  };
  await expect(page.locator("#print-totals")).toHaveText("Zadej spotřebu na kus a platné číselné hodnoty.");
  await fill({ job: "Držák", client: "Jana", amount: "20", qty: "2", hours: "1.5" });
  await page.getByText("Sazby, elektřina, opotřebení a sleva").click();
  await fill({ watts: "120", kwh: "6.501", wear: "2.5", labor: "50", markup: "20", discount: "5" });
  await expect(page.locator("#print-totals")).toHaveText(
    "Spotřeba 40 g (4 % cívky) · materiál 19,96 Kč · opotřebení 7,50 Kč · sleva −4,79 Kč · celkem 90,97 Kč. " +
      "Po tisku zbude cca 96 %.",
  );
  await page.getByRole("button", { name: "Uložit", exact: true }).click();

  const quote = page.locator("#quotes-list .quote-card");
  await expect(quote).toContainText("90,97 Kč");
  const status = quote.getByLabel("Stav nabídky Držák");
  // Keys only lead through the list, until Enter takes an entry.
  const papers = quote.getByLabel("Vytvořit doklad k zakázce Držák");
  for (const [keys, state] of [
    ["ArrowDown ArrowDown Escape", "draft"],
    ["Space End Tab", "draft"],
    ["End Home ArrowDown Enter", "sent"],
    ["n Enter", "draft"],
  ] as const) {
    for (const key of keys.split(" ")) await status.press(key);
    await expect(status).toHaveValue(state);
    await papers.press("ArrowDown");
    await papers.press("Escape");
    await expect(quote, "no document is made").toBeVisible();
  }
  await status.selectOption("Hotovo");
  await page.keyboard.press("Escape");
  await expect(status).toHaveValue("draft");
  await status.selectOption("Hotovo");
  await page.getByRole("button", { name: "Zakázka je hotová" }).click();
  await expect(status).toHaveValue("done");
  // The estimate that stood in the dialog is no measured time, from which the printer would learn.
  expect(await page.evaluate(actualHours)).toEqual([null]);
  await status.selectOption("Zaplaceno");
  await expect(status).toHaveValue("paid");
  await status.selectOption("Hotovo");
  await page.getByRole("button", { name: "Nepřišly" }).click();
  await expect(status).toHaveValue("done");
  await expect(page.locator("#print-log-list")).toContainText("Držák");
  await expect(page.locator("#quote-spool-chip")).toContainText("96 % na cívce");

  // What was typed stays until other rates are saved here, also when another window saves its own meanwhile.
  await goTo(page, "settings");
  const other = await page.context().newPage();
  await other.goto("/#settings");
  await other.locator("#profile-form [name=kwh]").fill("7");
  await other.getByRole("button", { name: "Uložit moji kartu" }).click();
  await expect(page.locator("#profile-form [name=kwh]")).toHaveValue("7");
  await other.close();
  await page.locator("#profile-form [name=markup]").fill("45");
  await page.getByRole("button", { name: "Uložit moji kartu" }).click();
  await page.locator("[data-nav=stock]").first().click();
  await expect(form.locator("[name=markup]")).toHaveValue("45");
  await expect(form.locator("[name=kwh]")).toHaveValue("6.501");

  await page.evaluate(() => {
    window.open = () => null;
  });
  const download = page.waitForEvent("download");
  await page.getByRole("button", { name: "📄 Tisk / PDF" }).click();
  expect((await download).suggestedFilename()).toBe("Nabidka-Držák.html");
  await expect(page.locator("#print-status")).toHaveText("Nabídka stažena a uložena do přehledu.");
  await expect(page.locator("#quotes-list .quote-card")).toHaveCount(2);
  // What hasn't changed stays one quote.
  await page.getByRole("button", { name: "Uložit", exact: true }).click();
  await expect(page.locator("#print-status")).toHaveText("Nabídka uložena do přehledu.");
  // The next job isn't the last customer's.
  await expect(form.locator("[name=client]")).toHaveValue("Jana");
  await fill({ job: "Víko" });
  await page.keyboard.press("Tab");
  await expect(form.locator("[name=client]")).toHaveValue("");
  await expect(page.locator("#quotes-list .quote-card")).toHaveCount(2);
});

test("an order whose print was logged by hand doesn't take its filament again, unless somebody says so", async ({
  page,
}) => {
  await openCalculator(page);
  await page.locator("#print-form [name=job]").fill("Víko");
  await page.locator("#print-form [name=amount]").fill("100");
  await expect(page.locator("#print-totals")).toContainText("Chybí čas tisku");
  await page.getByRole("button", { name: "Uložit", exact: true }).click();
  const quote = page.locator("#quotes-list .quote-card");
  await quote.getByRole("button", { name: "Zapsat tisk" }).click();
  await page.getByRole("button", { name: "Uložit záznam tisku" }).click();
  const left = page.locator("#quote-spool-chip");
  await expect(left).toContainText("90 % na cívce");

  await quote.getByLabel("Stav nabídky Víko").selectOption("Hotovo");
  await expect(page.locator("#finish-dialog")).toContainText("Tisk této zakázky už v deníku je.");
  await page.getByRole("button", { name: "Zakázka je hotová" }).click();
  await expect(quote.getByLabel("Stav nabídky Víko")).toHaveValue("done");
  await expect(left).toContainText("90 % na cívce");
  await expect(page.locator("#print-log-list article")).toHaveCount(1);
});

test("the end of an order shows the filament that it leaves, and nothing is called taken that isn't", async ({
  page,
}) => {
  const spools = ["Černá", "Bílá"].map((label, id) => ({ id, label, material: "PLA", net: 1000, left: 900, qty: 1 }));
  const parts = [87.6, 21.9, 5.8].map((grams, at) => ({ grams, spool: { id: at === 2 ? 1 : 0 } }));
  const quotes = [{ id: 5, createdAt: "", job: { job: "Krabička", qty: 1 }, cost: { used: 115.3, total: 1 }, parts }];
  const prints = [{ id: 6, quoteId: 5, status: "ok", isDeducted: true, spoolId: 0, pct: 9, grams: 87.6 }];
  const backup = { format: "trelmo-print-workshop", spools, quotes, prints, printers: [] };
  const buffer = Buffer.from(JSON.stringify(backup));
  await goTo(page, "settings");
  await page.locator("#workshop-restore-file").setInputFiles({ name: "a.json", mimeType: "application/json", buffer });
  await page.locator("#confirm-submit").click();
  await expect(page.locator("#toast")).toContainText("Obnoveno ze zálohy");
  await goTo(page, "stock");
  const order = page.locator("#dash-quotes .quote-card");
  await order.getByLabel("Stav nabídky Krabička").selectOption("Hotovo");
  await expect(page.getByLabel("Odečíst ze skladu: Bílá 6 g")).toBeChecked();
  await expect(page.getByLabel("co se tisklo a v deníku chybí: Černá 22 g")).not.toBeChecked();
  await page.getByRole("button", { name: "Zakázka je hotová" }).click();
  await expect(page.locator("#toast")).toContainText("je hotová – ze skladu odečteno: Bílá 6 g.");
  await order.getByRole("button", { name: "Zapsat tisk" }).click();
  await expect(page.locator("#log-dialog")).toContainText("Za tuhle zakázku se už filament odečítal.");
  await expect(page.getByLabel("Odečíst % ze zůstatku cívky")).not.toBeChecked();
});

test("the same piece that is saved again is another order, and each print counts once, with what it took", async ({
  page,
}) => {
  await openCalculator(page);
  await page.locator("#print-form [name=job]").fill("Víko");
  await page.locator("#print-form [name=amount]").fill("100");
  const quotes = page.locator("#quotes-list .quote-card");
  const save = page.getByRole("button", { name: "Uložit", exact: true });
  await save.click();
  await expect(quotes).toHaveCount(1);
  // The second half of a double click comes after the first has saved it.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await save.click();
  await expect(quotes).toHaveCount(2);

  const logPrint = quotes.first().getByRole("button", { name: "Zapsat tisk" });
  const deduct = page.getByLabel("Odečíst % ze zůstatku cívky");
  const left = page.locator("#quote-spool-chip");
  await logPrint.click();
  await page.getByLabel("Spotřeba z cívky (%)").fill("8");
  await page.getByRole("button", { name: "Uložit záznam tisku" }).click();
  await expect(left).toContainText("92 % na cívce");
  for (const order of [quotes.first(), quotes.last()]) {
    await order.getByLabel("Stav nabídky Víko").selectOption("Hotovo");
    await page.getByRole("button", { name: "Zakázka je hotová" }).click();
    await expect(order.getByLabel("Stav nabídky Víko")).toHaveValue("done");
  }
  await expect(left).toContainText("82 % na cívce");
  await expect(page.locator("#print-log-list article")).toHaveCount(2);

  // What fails after the end of an order takes filament, too, unless somebody says otherwise.
  await quotes.last().getByRole("button", { name: "Zapsat tisk" }).click();
  await expect(deduct).not.toBeChecked();
  await page.getByLabel("Výsledek tisku").selectOption("Neúspěšný");
  await expect(deduct).toBeChecked();
  await deduct.uncheck();
  await page.getByLabel("Vybrat hotové z aplikace").selectOption("— Zadat ručně —");
  await expect(deduct).not.toBeChecked();
  await expect(quotes).toHaveCount(2);
});

test("a print that is logged in one window isn't logged again by what is open in another", async ({ page }) => {
  await openCalculator(page);
  await page.locator("#print-form [name=job]").fill("Víko");
  await page.locator("#print-form [name=amount]").fill("100");
  const other = await page.context().newPage();
  await other.goto("/#stock");
  await other.locator("[data-print-tab=quotes]").click();
  const newest = (window: Page) => window.locator("#quotes-list .quote-card").first();
  const finish = page.getByRole("button", { name: "Zakázka je hotová" });
  const log = other.getByRole("button", { name: "Uložit záznam tisku" });
  const prints = page.locator("#print-log-list article");
  const left = page.locator("#quote-spool-chip");
  async function openBoth(orders: number) {
    await page.getByRole("button", { name: "Uložit", exact: true }).click();
    for (const window of [page, other]) await expect(window.locator("#quotes-list .quote-card")).toHaveCount(orders);
    await newest(page).getByLabel("Stav nabídky Víko").selectOption("Hotovo");
    await newest(other).getByRole("button", { name: "Zapsat tisk" }).click();
    await expect(log).toBeVisible();
  }

  await openBoth(1);
  await log.click();
  await expect(prints).toHaveCount(1);
  await finish.click();
  await expect(page.locator("#toast")).toContainText("mezitím změnila");
  await expect(page.locator("#finish-dialog")).toContainText("Filament už je ze skladu odečtený");
  await finish.click();
  await expect(newest(page).getByLabel("Stav nabídky Víko")).toHaveValue("done");
  await expect(left).toContainText("90 % na cívce");
  await expect(prints).toHaveCount(1);

  await openBoth(2);
  await finish.click();
  await expect(prints).toHaveCount(2);
  await page.locator("#quotes-list .quote-card").last().getByRole("button", { name: "Zapsat tisk" }).click();
  await page.getByRole("button", { name: "Uložit záznam tisku" }).click();
  await expect(prints).toHaveCount(3);
  await log.click();
  await expect(other.locator("#toast")).toContainText("mezitím změnila");
  await expect(other.getByLabel("Odečíst % ze zůstatku cívky")).not.toBeChecked();
  // Who was asked about one order is asked about the other, too. A message that is gone still holds its words.
  await other.locator("#toast").evaluate((said) => said.replaceChildren());
  await other.locator("#log-source").selectOption({ index: 2 });
  await log.click();
  await expect(other.locator("#toast")).toContainText("mezitím změnila");
  await expect(left).toContainText("80 % na cívce");
  await expect(prints).toHaveCount(3);
});

test("of a long list of quotes only the cards near the window have fields, and a changed one keeps the keyboard", async ({
  page,
}) => {
  await goTo(page, "stock");
  await page.evaluate(putQuotes, 200);
  await page.reload();
  await page.locator("[data-print-tab=quotes]").click();
  const cards = page.locator("#quotes-list .quote-card");
  await expect(cards).toHaveCount(200);
  const status = (job: string) => page.locator("#quotes-list").getByLabel(`Stav nabídky ${job}`, { exact: true });
  const last = status("Hák 1");
  await expect(last).toHaveCount(0);

  await cards.last().scrollIntoViewIfNeeded();
  await last.focus();
  await last.selectOption("Odesláno");
  await expect(last).toHaveValue("sent");
  await expect(last).toBeFocused();
  expect(await page.locator("#quotes-list select").count()).toBeLessThan(100);

  await page.locator("#quote-find").fill("hák 200");
  await expect(status("Hák 200")).toBeVisible();
});

test("a model is priced by its parts or by a slicer's file, and the customer is remembered", async ({ page }) => {
  const wizard = page.locator("#quote-wizard");
  const total = page.locator("#wizard-price .total dd");
  await page.locator("[data-nav=stock]").click();
  await page.locator("[data-print-tab=quotes]").click();
  await page.getByRole("button", { name: "💰 Nová nabídka z projektu" }).click();
  await expect(page.locator("#toast")).toContainText("Otevři projekt");

  await makeProject(page, "Krabička");
  await page.locator("#header-quote").click();
  await expect(page.locator("#toast")).toHaveText("V projektu není žádný díl k tisku.");
  await add(page);
  await page.locator("#header-quote").click();
  await expect(total).toContainText("Kč");
  const estimated = await total.textContent();
  await wizard.getByLabel("Výplň").selectOption("100 %");
  await expect(total).not.toHaveText(estimated ?? "");
  await expect(total).toContainText("Kč");

  await wizard.getByRole("button", { name: "＋ Přidat položku" }).click();
  await page.keyboard.type("Magnet");
  await wizard.getByLabel("Cena za kus (Kč)").fill("3.5");
  await wizard.getByText("⚙ Sazby").click();
  await wizard.getByLabel("Přirážka / zisk (%)").fill("50");
  const gcode = "; estimated printing time (normal mode) = 2h\n; filament used [g] = 40\n; filament_type = PETG\n";
  const file = { name: "krabicka.gcode", mimeType: "text/plain", buffer: Buffer.from(gcode) };
  await page.locator("#wizard-file").setInputFiles(file);
  // By hand: 40 g at 0.55 Kč, 2 h at 3 Kč, a magnet; and half of that on top.
  await expect(total).toHaveText("47,25 Kč");
  await wizard.getByLabel("Zákazník").fill("Jana Malá");
  await wizard.getByLabel("Telefon").fill("777 123 456");
  await wizard.getByRole("button", { name: "Uložit nabídku" }).click();
  await expect(wizard).toBeHidden();

  await page.locator("#header-quote").click();
  await expect(wizard).toBeVisible();
  await expect(wizard.getByLabel("Přirážka / zisk (%)")).toHaveValue("50");
  await wizard.getByLabel("Zákazník").fill("jana malá");
  await page.keyboard.press("Tab");
  await expect(wizard.getByLabel("Telefon")).toHaveValue("777 123 456");
  await wizard.getByLabel("Zákazník").fill("Petr");
  await page.keyboard.press("Tab");
  await expect(wizard.getByLabel("Telefon")).toHaveValue("");
  await page.keyboard.press("Escape");
  await goTo(page, "stock");
  await expect(page.locator("#quotes-list .quote-card")).toContainText("Jana Malá · 1 ks · PETG (obecné)");
  await expect(page.locator("#quotes-list .quote-card")).toContainText("47,25 Kč");

  await page
    .locator("#quotes-list")
    .getByLabel(/^Vytvořit doklad/)
    .selectOption("🧾 Faktura");
  const invoice = page.locator("#studio-sheet");
  await expect(invoice).toBeInViewport();
  await expect(invoice.getByPlaceholder("Číslo dokladu")).toHaveValue(/^FA-\d{4}-001$/);
  await expect(invoice.getByPlaceholder("Jméno nebo firma")).toHaveValue("Jana Malá");
  await expect(invoice.locator("#sheet-closing")).toContainText("47,25 Kč");
});

test("with a resin printer as the usual one, only its own prices come another way", async ({ page }) => {
  await goTo(page, "settings");
  await page.locator("#printer-find").fill("halot x1");
  await page.locator("#printer-catalog button").click();
  await page.locator("#printer-submit-btn").click();
  await expect(page.locator("#printers-list")).toContainText("Halot-X1 ★");
  await page.locator("#printer-add summary").click();
  await page.locator("#printer-form [name=name]").fill("Dílna");
  await page.locator("#printer-submit-btn").click();
  await expect(page.locator("#printers-list")).toContainText("Dílna");

  await makeProject(page, "Krabička");
  await add(page);
  await page.locator("#header-quote").click();
  const price = page.locator("#wizard-price");
  await expect(price).toContainText("zadej do kalkulačky");
  await expect(page.locator("#wizard-parts")).toContainText("bez odhadu");
  await expect(page.locator("#wizard-save")).toBeDisabled();
  await page.locator("#wizard-printer").selectOption({ index: 1 });
  await expect(price).toContainText("Celkem");
  await expect(page.locator("#wizard-status")).toContainText("profil Dílna");
  await expect(page.locator("#wizard-warnings")).toBeEmpty();
});

async function actualHours(): Promise<unknown[]> {
  const done = <Result>(request: IDBRequest<Result>) =>
    new Promise<Result>((resolve) => request.addEventListener("success", () => resolve(request.result)));
  const db = await done(indexedDB.open("trelmo-filament"));
  const quotes = await done(db.transaction("quotes").objectStore("quotes").getAll());
  db.close();
  return quotes.map((quote) => quote.actualHours);
}

async function putQuotes(count: number): Promise<void> {
  const opening = indexedDB.open("trelmo-filament");
  await new Promise((done) => opening.addEventListener("success", done));
  const writing = opening.result.transaction("quotes", "readwrite");
  for (let id = 1; id <= count; id++) {
    const createdAt = new Date(id * 1e9).toISOString();
    writing
      .objectStore("quotes")
      .put({ id, createdAt, status: "draft", job: { job: `Hák ${id}` }, cost: { total: 1 } });
  }
  await new Promise((done) => writing.addEventListener("complete", done));
  opening.result.close();
}
