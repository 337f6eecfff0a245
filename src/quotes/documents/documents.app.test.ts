import { readFileSync } from "node:fs";
import type { Page } from "@playwright/test";
import { strFromU8, unzipSync } from "fflate";
import { add, expect, goTo, makeProject, test } from "../../../tests/app.ts";

async function saveQuote(page: Page, job: string) {
  await goTo(page, "stock");
  await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
  await page.getByRole("button", { name: "Uložit do skladu" }).click();
  await page.locator("#dash-spools").getByRole("button", { name: "Cena" }).click();
  const fields = { job, amount: "20", qty: "2", hours: "1" };
  for (const [name, value] of Object.entries(fields)) await page.locator(`#print-form [name=${name}]`).fill(value);
  await page.getByRole("button", { name: "Uložit", exact: true }).click();
}

/** The window that the press opens; its print dialog is only counted. */
async function printed(page: Page, press: () => Promise<void>): Promise<Page> {
  await page.context().addInitScript(() => {
    window.print = () => document.documentElement.setAttribute("data-printed", "");
  });
  const [opened] = await Promise.all([page.waitForEvent("popup"), press()]);
  await expect(opened.locator("html[data-printed]")).toBeAttached();
  return opened;
}

test("the look of quotes is tried out, kept, and worn by every quote", async ({ page }) => {
  await saveQuote(page, "Držák");
  await goTo(page, "settings");
  await page.locator("[data-settings-tab=quotes]").click();
  const form = page.locator("#quote-design-form");
  const account = form.getByLabel("Účet / IBAN pro QR Platbu");
  await account.fill("CZ66 0800 0000 1920 0014 5399");
  await form.getByRole("button", { name: "Uložit vzhled nabídek a ZIPu" }).click();
  await expect(account).toBeFocused();
  await account.fill("19-2000145399/0800");
  await form.getByLabel("Přidat QR Platbu (SPD) do nabídky").check();
  const preview = await printed(page, () => form.getByRole("button", { name: "👁 Náhled nabídky" }).click());
  await expect(preview.getByText("Částka: 151,20 Kč")).toBeVisible();
  await expect(preview.getByRole("img", { name: "QR Platba" })).toBeVisible();
  await form.getByRole("button", { name: "Uložit vzhled nabídek a ZIPu" }).click();
  await expect(page.locator("#qd-inline-status")).toContainText("uložen");

  await goTo(page, "stock");
  const quote = page.locator("#quotes-list .quote-card");
  const [file] = await Promise.all([
    page.waitForEvent("download"),
    quote.getByRole("button", { name: "HTML" }).click(),
  ]);
  expect(file.suggestedFilename()).toBe("Nabidka-Držák.html");
  const saved = await page.context().newPage();
  await saved.setContent(readFileSync(await file.path(), "utf8"));
  await expect(saved.getByText("Částka: 19,96 Kč")).toBeVisible();
  await saved.getByRole("button", { name: "Tisk / Uložit jako PDF" }).click();
  await expect(saved.locator("html[data-printed]")).toBeAttached();
});

test("the customer gets a package, with the model only when it is theirs", async ({ page }) => {
  await makeProject(page, "Držák");
  await add(page);
  await saveQuote(page, "držák");
  const quote = page.locator("#quotes-list .quote-card");
  await quote.getByRole("button", { name: "📦 Karta" }).click();
  const card = page.locator("#order-card-dialog");
  await expect(card.getByLabel("Přiřazený 3D projekt z Dílny")).toContainText("Držák (1 díl)");
  await expect(card.locator("#order-card-files li")).not.toContainText([/stl/]);

  const packed = async () => {
    const [file] = await Promise.all([
      page.waitForEvent("download"),
      card.getByRole("button", { name: "📦 Stáhnout ZIP" }).click(),
    ]);
    return unzipSync(readFileSync(await file.path()));
  };
  // Nobody has seen the project's card yet, which draws its picture.
  expect(Object.keys(await packed())).toEqual([
    "Zakazka-drzak/Karta-zakazky-drzak.html",
    "Zakazka-drzak/nahled-modelu.jpg",
    "Zakazka-drzak/Pece-o-3D-vytisk.txt",
  ]);
  await card.getByLabel("Model patří zákazníkovi").check();
  await card.getByLabel("Barevný 3MF").check();
  const files = await packed();
  await expect(card.locator("#order-card-files li")).toHaveCount(Object.keys(files).length);
  expect(Object.keys(files)).toEqual(
    expect.arrayContaining(["Zakazka-drzak/model-Drzak.stl", "Zakazka-drzak/model-Drzak.3mf"]),
  );
  expect(strFromU8(files["Zakazka-drzak/Karta-zakazky-drzak.html"]!)).toContain("zákazníkův 3D model");

  await card.getByRole("button", { name: "✅ Označit jako dokončenou" }).click();
  await page.getByRole("button", { name: "Zakázka je hotová" }).click();
  await quote.getByRole("button", { name: "📦 Karta" }).click();
  await expect(card.locator("#order-card-price")).toContainText("Hotovo");
  await expect(card.getByLabel("Model patří zákazníkovi")).toBeChecked();
  await expect(card.getByRole("button", { name: "✅ Označit jako dokončenou" })).toBeHidden();

  await card.getByRole("button", { name: "Zavřít", exact: true }).last().click();
  await goTo(page, "editor");
  await page.getByRole("button", { name: "Skrýt díl" }).click();
  await goTo(page, "projects");
  await expect(page.locator("#project-list img"), "the workshop sees its hidden part").toBeVisible();
  await goTo(page, "stock");
  await quote.getByRole("button", { name: "📦 Karta" }).click();
  await expect(card.getByLabel("Náhledový obrázek modelu"), "the customer doesn't").toBeDisabled();
});
