import type { Page } from "@playwright/test";
import { expect, goTo, test } from "../../../tests/app.ts";

/** The preview gets its size in the frame after its tab was opened, and then fills a narrow window. */
async function expectFitted(page: Page): Promise<void> {
  const unused = () =>
    page.locator("#studio-stage").evaluate((stage) => {
      const preview = stage.querySelector("#studio-sheet")?.getBoundingClientRect().width ?? 0;
      return Math.round(stage.clientWidth - 16 - preview);
    });
  await expect.poll(unused).toBe(0);
}

test("an invoice is written on its paper, and printed as it stands there", async ({ page }) => {
  await goTo(page, "settings");
  await page.locator("[data-settings-tab=quotes]").click();
  await page.getByRole("button", { name: "Faktura / Vyúčtování" }).click();
  const sheet = page.locator("#studio-sheet");
  const number = sheet.getByPlaceholder("Číslo dokladu");
  const form = page.waitForEvent("popup");
  await page.getByRole("button", { name: "🖨 Tisk / PDF" }).click();
  await expect((await form).locator("h1")).toHaveText("Faktura");
  await expect((await form).locator("body")).not.toContainText("FA-");
  await page.getByRole("button", { name: "Upravit texty" }).click();
  await page.locator("#studio-reset").click();
  await expect(number, "an empty form takes none").toHaveValue(/-001$/);
  await page.getByRole("button", { name: "Náhled A4" }).click();
  const count = sheet.getByLabel("Počet");
  // The preview itself takes the press.
  await count.click({ force: true });
  await page.keyboard.type("3");
  await expect(count).toHaveValue("3");
  await count.fill("1");

  await sheet.getByLabel("Název tvé dílny / jméno").fill("Dílna U Vrtačky");
  await expect(sheet.getByLabel("Název dílny / firmy")).toHaveValue("Dílna U Vrtačky");
  await number.fill("FA-2026-015");
  await expect(sheet.getByLabel("Variabilní symbol")).toHaveValue("2026015");
  await sheet.getByLabel("Popis položky nebo výtisku").fill("Držák");
  await sheet.getByLabel("Cena / j.").fill("100000");
  await sheet.getByLabel("Sleva v procentech").click();
  await page.keyboard.type("12");
  await page.getByLabel("Sazba DPH").selectOption("DPH 21 %");
  // 88 000 and 21 % of it.
  await expect(sheet.locator("#sheet-closing")).toContainText("106 480,00 Kč");
  await sheet.getByLabel("IBAN pro QR Platbu").fill("CZ65 0800 0000 1920 0014 5399");
  await expect(sheet.getByRole("img", { name: "QR Platba" })).toBeVisible();
  await page.getByRole("button", { name: "+ Přidat položku" }).click();
  await sheet.getByRole("button", { name: "Smazat položku" }).nth(1).click();

  const opening = page.waitForEvent("popup");
  await page.getByRole("button", { name: "🖨 Tisk / PDF" }).click();
  const paper = await opening;
  await expect(paper.locator("tbody tr")).toHaveText("1.Držák1 ks100 000,00 Kč100 000,00 Kč");
  await expect(paper.locator("body")).toContainText("106 480,00 Kč");
  // A customer may open it on a phone.
  await paper.setViewportSize({ width: 360, height: 800 });
  await expect.poll(() => paper.evaluate(() => document.documentElement.scrollWidth)).toBe(360);

  await page.evaluate(() => {
    window.open = () => null;
  });
  const download = page.waitForEvent("download");
  await page.getByRole("button", { name: "🖨 Tisk / PDF" }).click();
  expect((await download).suggestedFilename()).toMatch(/^Faktura-.*\.html$/);
  await expect(page.locator("#toast")).toContainText("dokument je stažený");
  await expect(page.locator("#studio-status")).toBeEmpty();

  await page.reload();
  await page.locator("[data-settings-tab=quotes]").click();
  await expect(sheet.locator("[data-item=name]")).toHaveValue("Držák");
});

test("a long text on a phone's sheet stays in view while it is written", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 400 });
  await goTo(page, "settings");
  await page.locator("[data-settings-tab=quotes]").click();
  await expectFitted(page);
  const note = page.locator("#studio-sheet [data-field=note]");
  // The preview itself takes the tap.
  await note.click({ force: true });
  await expect(note).toBeFocused();
  await note.fill("Dodací podmínky. ".repeat(40));
  await note.press("End");
  await note.evaluate((field) => field.scrollIntoView({ block: "end", behavior: "instant" }));
  await note.pressSequentially("Děkujeme.");
  // The sheet is fitted in the next frame, and the page follows in the one after it.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
  await expect(note).toBeInViewport();
});

test("the narrowest paper shows every digit of what is typed", async ({ page }) => {
  await goTo(page, "settings");
  await page.locator("[data-settings-tab=quotes]").click();
  await page.getByRole("button", { name: "Kompaktní" }).click();
  await page.getByRole("button", { name: "Upravit texty" }).click();
  for (const [name, amount] of [
    ["Počet", "1000"],
    ["Cena / j.", "12850.5"],
  ] as const) {
    const field = page.locator("#studio-sheet").getByLabel(name);
    await field.fill(amount);
    const hidden = await field.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth);
    expect(hidden, name).toBe(0);
  }
});

test("the preview shows the sheet in its whole width, and never larger than the cards beside it need", async ({
  page,
}) => {
  await goTo(page, "settings");
  await page.locator("[data-settings-tab=quotes]").click();
  const sheet = page.locator("#studio-sheet");
  const width = () => sheet.evaluate((element) => Math.round(element.getBoundingClientRect().width));
  await expect.poll(width).toBe(480);
  await page.setViewportSize({ width: 390, height: 800 });
  await expectFitted(page);
  expect(await width()).toBeLessThan(390);
});

test("the next order gets a paper of its own, and a deposit is taken off once somebody has said that it came", async ({
  page,
}) => {
  await page.locator("[data-nav=stock]").click();
  await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
  await page.getByRole("button", { name: "Uložit do skladu" }).click();
  await page.locator("#dash-spools").getByRole("button", { name: "Cena" }).click();
  for (const [job, client] of [
    ["Hák", "Anna"],
    ["Víko", "Bedřich"],
  ] as const) {
    const fields = { job, client, amount: "20", hours: "1" };
    for (const [name, value] of Object.entries(fields)) await page.locator(`#print-form [name=${name}]`).fill(value);
    await page.getByRole("button", { name: "Uložit", exact: true }).click();
    await expect(page.getByLabel(`Stav nabídky ${job}`).last()).toBeAttached();
  }

  await page.evaluate(() => location.assign("#settings"));
  await page.locator("[data-settings-tab=quotes]").click();
  const sheet = page.locator("#studio-sheet");
  const field = (name: string) => sheet.locator(`[data-field=${name}]`);
  const orders = page.getByLabel("Načíst data z uložené nabídky 3D tisku");
  await page.getByRole("button", { name: "Faktura / Vyúčtování" }).click();
  await orders.selectOption("Hák (Anna)");
  await page.locator("#studio-frame").press("Enter");
  await field("customerAddress").fill("Dlouhá 1");
  await orders.selectOption("Víko (Bedřich)");
  // What somebody has written isn't replaced in silence.
  await page.keyboard.press("Escape");
  await expect(field("customerAddress")).toHaveValue("Dlouhá 1");
  await orders.selectOption("Víko (Bedřich)");
  await page.getByRole("button", { name: "Nahradit" }).click();
  await expect(field("customerName")).toHaveValue("Bedřich");
  await expect(field("customerAddress")).toHaveValue("");
  await expect(field("vs")).toHaveValue(/002$/);
  await page.getByLabel("Sazba DPH").selectOption("DPH 21 %");
  // 20 g of a spool that costs 499 Kč.
  await expect(page.locator("#sheet-closing")).toContainText("9,98 Kč");

  await page.getByRole("button", { name: "Zálohová výzva" }).click();
  await orders.selectOption("Víko (Bedřich)");
  await expect(page.locator("#sheet-to-pay")).toContainText("4,99 Kč");
  await page.getByLabel("Procento zálohy").fill("25");
  await page.locator("[data-nav=stock]").first().click();
  await page.getByLabel("Stav nabídky Víko").last().selectOption("Tiskne se");
  const invoice = async () => {
    await page.locator("[data-nav=stock]").first().click();
    await page.getByLabel("Vytvořit doklad k zakázce Víko").last().selectOption("🧾 Faktura");
  };
  // Nobody has got the request yet.
  await invoice();
  await expect(page.locator("#sheet-closing")).toHaveText(/Celkem k úhradě\s*9,98/);
  await page.getByRole("button", { name: "Zálohová výzva" }).click();
  const opening = page.waitForEvent("popup");
  await page.locator("#studio-print").click();
  await expect((await opening).locator("body")).toContainText("2,50 Kč");
  // What hasn't come when an offer is sent may come before the invoice.
  await page.locator("[data-nav=stock]").first().click();
  await page.locator("#quotes-list .quote-card", { hasText: "Víko" }).getByRole("button", { name: "📄 PDF" }).click();
  const offer = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Nepřišla" }).click();
  await expect((await offer).locator("body")).toContainText("9,98 Kč");
  await page.setViewportSize({ width: 390, height: 800 });
  await invoice();
  await expect(page.locator("#confirm-title")).toHaveText(/Přišla záloha 2,50\sKč\?/);
  await page.getByRole("button", { name: "Přišla", exact: true }).click();
  await expect(page.locator("#sheet-closing")).toHaveText(/Zbývá uhradit\s*7,48/);
  // On a phone it lies far below the templates.
  await expect(sheet).toBeInViewport();

  await page.locator("#studio-deposit-change").click();
  await expect(page.locator("#sheet-closing")).toHaveText(/Celkem k úhradě\s*9,98/);
  await page.locator("#studio-frame").press("Enter");
  await sheet.getByLabel("Cena / j.").fill("9");
  const sums = /Dosud platila cena 9,98\sKč, tenhle doklad uvádí 9,00\sKč/;
  await expect(page.locator("#studio-price")).toHaveText(sums);
  await page.locator("#studio-deposit-change").click();
  await expect(page.locator("#sheet-closing")).toHaveText(/Zbývá uhradit\s*6,50/);
  await page.locator("#studio-print").click();
  await expect(page.locator("#confirm-description")).toHaveText(sums);
  const printing = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Nová cena" }).click();
  await expect((await printing).locator("body")).toContainText("6,50 Kč");

  // One answer is enough, also where it changes the price.
  await invoice();
  await sheet.getByLabel("Cena / j.").fill("8");
  await page.locator("#studio-print").click();
  await expect(page.locator("#confirm-title")).toHaveText("Nahrazuje tahle faktura tu předchozí?");
  const replacing = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Nahrazuje" }).click();
  await expect((await replacing).locator("body")).toContainText("5,50 Kč");

  // What an order costs above what was paid is left to pay, and the order isn't paid any more.
  const state = page.getByLabel("Stav nabídky Víko").last();
  await page.locator("[data-nav=stock]").first().click();
  await state.selectOption("Zaplaceno");
  await invoice();
  await expect(page.locator("#sheet-closing")).toHaveText(/Zbývá uhradit\s*0,00/);
  await page.locator("#studio-print").click();
  const whole = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Nahrazuje" }).click();
  await expect((await whole).locator("body")).toContainText("už uhrazena");
  await sheet.getByLabel("Cena / j.").fill("12");
  await page.locator("#studio-print").click();
  await page.getByRole("button", { name: "Oprava" }).click();
  const raised = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Nová cena" }).click();
  await expect((await raised).locator("body")).toContainText(/Uhrazeno\s*−8,00\sKč\s*Zbývá uhradit\s*4,00/);
  await page.locator("[data-nav=stock]").first().click();
  await expect(state).toHaveValue("approved");

  // What is about something besides is asked for in full, without another question, whenever the order is paid.
  await invoice();
  await page.locator("#studio-print").click();
  const besides = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Něco jiného" }).click();
  await expect((await besides).locator("body")).toContainText(/Celkem k úhradě\s*12,00/);
  await page.locator("[data-nav=stock]").first().click();
  await state.selectOption("Zaplaceno");
  await page.evaluate(() => location.assign("#settings"));
  const reminder = page.waitForEvent("popup");
  await page.locator("#studio-print").click();
  await expect((await reminder).locator("body")).toContainText(/Celkem k úhradě\s*12,00/);

  // Whoever goes on with a paid order is asked whether the money has come.
  await page.locator("[data-nav=stock]").first().click();
  await state.selectOption("Tiskne se");
  await page.getByRole("button", { name: "Přišly", exact: true }).click();
  await expect(state).toHaveValue("printing");
  await invoice();
  await expect(page.locator("#sheet-closing")).toHaveText(/Zbývá uhradit\s*0,00/);

  // When it costs less than has come, somebody has to say whether the rest was given back.
  await sheet.getByLabel("Cena / j.").fill("5");
  await page.locator("#studio-print").click();
  const lowered = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Nahrazuje" }).click();
  await expect((await lowered).locator("body")).toContainText("Přeplatek");
  await page.locator("[data-nav=stock]").first().click();
  await state.selectOption("Zaplaceno");
  await expect(state).toHaveValue("paid");
  await state.selectOption("Tiskne se");
  await expect(page.locator("#confirm-title")).toHaveText(/Je přeplatek \d,\d\d\sKč vrácený\?/);
  await page.getByRole("button", { name: "Nevrácený" }).click();
  await expect(state).toHaveValue("printing");
  const order = page.locator("#quotes-list .quote-card", { hasText: "Víko" });
  await order.getByRole("button", { name: "📦 Karta" }).click();
  await expect(page.locator("#order-card-price")).toContainText("Přeplatek");
});

test("a page printed from the list is an offer, and the next one changes the price only when somebody says so", async ({
  page,
}) => {
  await page.locator("[data-nav=stock]").click();
  await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
  await page.getByRole("button", { name: "Uložit do skladu" }).click();
  await page.locator("#dash-spools").getByRole("button", { name: "Cena" }).click();
  await page.locator("#print-form [name=job]").fill("Hák");
  await page.locator("#print-form [name=amount]").fill("20");
  await page.getByRole("button", { name: "Uložit", exact: true }).click();
  const order = page.locator("#quotes-list .quote-card");
  const offer = page.waitForEvent("popup");
  await order.getByRole("button", { name: "📄 PDF" }).click();
  await expect((await offer).locator("body")).toContainText("9,98 Kč");
  await page.getByLabel("Vytvořit doklad k zakázce Hák").selectOption("💰 Cenová nabídka");
  await expect(page.locator("#studio-frame")).toBeVisible();
  await page.locator("#studio-frame").press("Enter");
  await page.locator("#studio-sheet").getByLabel("Cena / j.").fill("20");
  await page.locator("#studio-print").click();
  const other = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Něco jiného" }).click();
  await expect((await other).locator("body")).toContainText("20,00 Kč");
  await page.locator("[data-nav=stock]").first().click();
  await expect(order.locator(".price")).toHaveText(/9,98/);

  // What has come for one part of the price is taken off no other one, and whoever notes it has written nothing that could be lost.
  for (const _ of ["first part", "second part"]) {
    await page.getByLabel("Vytvořit doklad k zakázce Hák").selectOption("🧾 Faktura");
    await page.locator("#studio-sheet").getByLabel("Cena / j.").fill("4");
    await page.locator("#studio-print").click();
    const part = page.waitForEvent("popup");
    await page.getByRole("button", { name: "Část ceny" }).click();
    await expect((await part).locator("body")).toContainText(/Celkem k úhradě\s*4,00/);
    await page.locator("[data-field=paidDeposit]").fill("4");
    await page.locator("[data-field=paidDeposit]").press("Tab");
    await expect(page.locator("#sheet-closing")).toHaveText(/Zbývá uhradit\s*0,00/);
    await page.locator("[data-nav=stock]").first().click();
  }
  await order.getByRole("button", { name: "📦 Karta" }).click();
  await expect(page.locator("#order-card-price")).toContainText(/Zbývá uhradit 1,98/);
  await page.keyboard.press("Escape");

  // Nor is it the deposit that was asked for meanwhile.
  await page.getByLabel("Vytvořit doklad k zakázce Hák").selectOption("⚡ Zálohová výzva");
  const request = page.waitForEvent("popup");
  await page.locator("#studio-print").click();
  await expect((await request).locator("body")).toContainText(/Záloha k úhradě\D*1,98/);
  await page.getByRole("button", { name: "Faktura / Vyúčtování" }).click();
  await page.locator("[data-field=paidDeposit]").fill("3");
  await page.locator("[data-field=paidDeposit]").press("Tab");
  await expect(page.locator("#sheet-closing")).toHaveText(/Zbývá uhradit\s*1,00/);
  await page.locator("[data-nav=stock]").first().click();
  await page.getByLabel("Vytvořit doklad k zakázce Hák").selectOption("🧾 Faktura");
  await page.getByRole("button", { name: "Přišla", exact: true }).click();
  await expect(page.locator("#studio-deposit")).toContainText(/Záloha 1,98\sKč přišla/);
  await expect(page.locator("#sheet-closing")).toHaveText(/Zbývá uhradit\s*1,00/);
});

test("what is typed as paid belongs to what the invoice bills, whatever was typed first", async ({ page }) => {
  const orders = { Hák: "paid", Víko: "paid", Kryt: "paid", Rám: "approved" };
  const quotes = Object.entries(orders).map(([job, status], id) => {
    return { id, createdAt: "", status, job: { job }, cost: { total: 50_000 } };
  });
  const backup = { format: "trelmo-print-workshop", spools: [], quotes };
  const buffer = Buffer.from(JSON.stringify(backup));
  await goTo(page, "settings");
  await page.locator("#workshop-restore-file").setInputFiles({ name: "a.json", mimeType: "application/json", buffer });
  await page.locator("#confirm-submit").click();
  await expect(page.locator("#toast")).toContainText("Obnoveno ze zálohy");
  const sheet = page.locator("#studio-sheet");
  const type = async (field: string, text: string) => {
    await sheet.locator(field).fill(text);
    await sheet.locator(field).press("Tab");
  };
  const [price, paid] = [
    ["[data-item=unitPrice]", "100"],
    ["[data-field=paidDeposit]", "40"],
  ] as const;
  const write = async (job: string, typed: readonly (readonly [string, string])[]) => {
    await goTo(page, "stock");
    await page.getByLabel(`Vytvořit doklad k zakázce ${job}`).last().selectOption("🧾 Faktura");
    await expect(sheet.locator("[data-field=subject]")).toHaveValue(job);
    await page.locator("#studio-frame").press("Enter");
    for (const [field, text] of typed) await type(field, text);
  };
  for (const [job, typed, answer] of [
    ["Hák", [price, paid], "Něco jiného"],
    ["Víko", [paid, price], "Něco jiného"],
    ["Kryt", [paid, price], "Část ceny"],
  ] as const) {
    await write(job, typed);
    // It waits for the answer, also on a page that is loaded again.
    await page.locator("#studio-print").click();
    await expect(page.locator("#confirm-title")).toHaveText("Je to nová cena zakázky?");
    await page.keyboard.press("Escape");
    await page.reload();
    await page.locator("[data-settings-tab=quotes]").click();
    await page.locator("#studio-print").click();
    const printing = page.waitForEvent("popup");
    await page.getByRole("button", { name: answer }).click();
    await expect((await printing).locator("body")).toContainText(/Uhrazeno\s*−40,00\sKč\s*Zbývá uhradit\s*60,00/);
    await goTo(page, "stock");
    await expect(page.getByLabel(`Stav nabídky ${job}`).last()).toHaveValue("paid");
  }

  // Whoever says that all has come counts in what waits for the answer.
  await write("Rám", [price, paid]);
  await goTo(page, "stock");
  await page.getByLabel("Stav nabídky Rám").last().selectOption("Zaplaceno");
  await expect(page.getByLabel("Stav nabídky Rám").last()).toHaveValue("paid");
  await goTo(page, "settings");
  await page.locator("#studio-print").click();
  const printing = page.waitForEvent("popup");
  await page.getByRole("button", { name: "Nová cena" }).click();
  await expect((await printing).locator("body")).toContainText(/Uhrazeno\s*−500,00\sKč\s*Přeplatek\s*400,00/);
});
