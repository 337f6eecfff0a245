import type { Page } from "@playwright/test";
import { expect, test } from "../../tests/app.ts";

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
  await fill({ job: "Držák", amount: "20", qty: "2", hours: "1.5" });
  await page.getByText("Sazby, elektřina, opotřebení a sleva").click();
  await fill({ watts: "120", kwh: "6.5", wear: "2.5", labor: "50", markup: "20", discount: "5" });
  await expect(page.locator("#print-totals")).toHaveText(
    "Spotřeba 40 g (4 % cívky) · materiál 19,96 Kč · opotřebení 7,50 Kč · sleva −4,79 Kč · celkem 90,97 Kč. " +
      "Po tisku zbude cca 96 %.",
  );
  await page.getByRole("button", { name: "Uložit", exact: true }).click();

  const quote = page.locator("#quotes-list .quote-card");
  await expect(quote).toContainText("90,97 Kč");
  const status = quote.getByLabel("Stav nabídky Držák");
  await status.selectOption("Hotovo");
  await page.keyboard.press("Escape");
  await expect(status).toHaveValue("draft");
  await status.selectOption("Hotovo");
  await page.getByRole("button", { name: "Zakázka je hotová" }).click();
  await expect(status).toHaveValue("done");
  await status.selectOption("Zaplaceno");
  await expect(status).toHaveValue("paid");
  await status.selectOption("Hotovo");
  await expect(status).toHaveValue("done");
  await expect(page.locator("#print-log-list")).toContainText("Držák");
  await expect(page.locator("#quote-spool-chip")).toContainText("96 % na cívce");

  // What was typed stays until other rates are saved here.
  await page.evaluate(() => location.assign("#settings"));
  await page.locator("#profile-form [name=markup]").fill("45");
  await page.getByRole("button", { name: "Uložit moji kartu" }).click();
  await page.locator("[data-nav=stock]").first().click();
  await expect(form.locator("[name=markup]")).toHaveValue("45");
  await expect(form.locator("[name=kwh]")).toHaveValue("6.5");
});
