import type { Page } from "@playwright/test";
import { add, expect, goTo, makeProject, test } from "../../../tests/app.ts";

/** A closed dialog still holds what was typed. */
async function openQuote(page: Page): Promise<void> {
  const wizard = page.locator("#quote-wizard");
  await expect(wizard).toBeHidden();
  await page.locator("#header-quote").click();
  await expect(wizard).toBeVisible();
}

test("what was typed into a dialog is there again after Escape and after the page was left, until it is sent", async ({
  page,
}) => {
  let questions = 0;
  page.on("dialog", (question) => {
    questions++;
    return question.accept();
  });
  await makeProject(page, "Krabička");
  await add(page);
  const wizard = page.locator("#quote-wizard");
  const fields = () => [
    wizard.getByLabel("Zákazník"),
    wizard.getByLabel("Telefon"),
    wizard.getByLabel("Název položky"),
    wizard.getByLabel("Cena za kus (Kč)"),
  ];
  const typed = ["Jana Malá", "777 123 456", "Magnet", "3.5"];
  const open = () => openQuote(page);
  const expectTyped = async () => {
    for (const [i, field] of fields().entries()) await expect(field).toHaveValue(typed[i]!);
  };
  await open();
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  await page.reload();
  expect(questions, "nothing was typed").toBe(0);

  await open();
  await wizard.getByRole("button", { name: "＋ Přidat položku" }).click();
  for (const [i, field] of fields().entries()) await field.fill(typed[i]!);
  await page.keyboard.press("Tab");
  await page.keyboard.press("Escape");
  await open();
  await expectTyped();
  await page.reload();
  expect(questions).toBe(1);
  await open();
  await expectTyped();
  await page.keyboard.press("Escape");

  await makeProject(page, "Jiná zakázka");
  await add(page);
  await open();
  await expect(wizard.getByLabel("Zákazník")).toHaveValue("");
  await page.keyboard.press("Escape");
  await goTo(page, "projects");
  await page.locator("#projects-screen").getByText("Krabička").click();
  await open();
  await expectTyped();
  await wizard.getByRole("button", { name: "Uložit nabídku" }).click();
  await expect(wizard).toBeHidden();
  await page.reload();
  await open();
  await expect(wizard.getByLabel("Zákazník")).toHaveValue("");
});

test("what was typed comes back for its own record alone", async ({ page }) => {
  page.on("dialog", (question) => question.accept());
  const openPrinters = async () => {
    await goTo(page, "settings");
    await page.getByRole("tab", { name: "Tiskárny" }).click();
  };
  const form = page.locator("#printer-form");
  const [name, note] = [form.locator("[name=name]"), form.locator("[name=note]")];
  const watts = form.locator("[name=watts]");
  const edit = page.locator("#printers-list").getByRole("button", { name: "Upravit" });
  await openPrinters();
  await name.fill("Stroj u okna");
  await form.locator("#printer-submit-btn").click();
  await edit.click();
  await note.fill("druhá police vlevo");
  await watts.fill("333");
  await page.reload();
  await openPrinters();
  await expect(edit).toBeVisible();
  await page.locator("#printer-add > summary").click();
  await expect(watts, "the form is one for a new printer").not.toHaveValue("333");
  await edit.click();
  await expect(watts).toHaveValue("333");
  await expect(note).toHaveValue("druhá police vlevo");

  await goTo(page, "stock");
  await page.getByRole("tab", { name: "Sklad" }).click();
  for (const spool of ["Černá", "Bílá"]) {
    await page.locator("[data-add-spool]:visible").first().click();
    await page.locator("#add-spool-form [name=label]").fill(spool);
    await page.locator("#add-spool-save").click();
    await expect(page.locator("#add-spool-dialog")).toBeHidden();
  }
  const job = page.locator("#log-form [name=job]");
  const openLog = async (spool: number) => {
    await page.getByRole("button", { name: "Detail", exact: true }).nth(spool).click();
    await page.locator("#detail-log-print").click();
    await expect(job).toBeVisible();
  };
  await openLog(0);
  await job.fill("Vázička");
  await page.locator("#log-form [name=pct]").fill("40");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Escape");
  await openLog(1);
  await expect(job).toHaveValue("");
  await page.keyboard.press("Escape");
  await openLog(0);
  await expect(job).toHaveValue("Vázička");
});

test("what was typed into one record in two windows is saved, there again or named", async ({ page }) => {
  page.on("dialog", (question) => question.accept());
  const openStock = async (window: Page) => {
    await goTo(window, "stock");
    await window.getByRole("tab", { name: "Sklad" }).click();
  };
  const field = (window: Page, name: string) => window.locator(`#spool-detail-form [name=${name}]`);
  const open = async (window: Page) => {
    await window.getByRole("button", { name: "Detail", exact: true }).click();
    await expect(field(window, "note")).toBeVisible();
  };
  const save = async (window: Page) => {
    await window.getByRole("button", { name: "Uložit změny" }).click();
    await expect(field(window, "note")).toBeHidden();
  };
  await openStock(page);
  await page.locator("[data-add-spool]:visible").first().click();
  await page.locator("#add-spool-form [name=label]").fill("Černá");
  await page.locator("#add-spool-save").click();
  const other = await page.context().newPage();
  other.on("dialog", (question) => question.accept());
  await other.goto("/");
  await openStock(other);
  await open(page);
  await field(page, "note").fill("druhá police vlevo");
  await field(page, "nozzle").fill("210");
  await open(other);
  await expect(field(other, "note"), "it is in hand elsewhere").toHaveValue("");
  await field(other, "bed").fill("60");
  await field(other, "nozzle").fill("215");
  await save(other);

  await page.reload();
  await openStock(page);
  await open(page);
  await expect(field(page, "note")).toHaveValue("druhá police vlevo");
  await expect(field(page, "bed")).toHaveValue("60");
  await expect(field(page, "nozzle")).toHaveValue("215");
  await expect(page.locator("#spool-detail-dialog")).toContainText("co se tu mezitím změnilo: Tryska (°C) „210“.");
  await page.keyboard.press("Escape");

  const parameters = (window: Page) => window.locator("#params-dialog");
  const openParameters = (window: Page) =>
    window.evaluate(() => document.dispatchEvent(new CustomEvent("trelmo:params")));
  await makeProject(page, "Krabička");
  await openParameters(page);
  await parameters(page).getByLabel("hodnota").fill("3");
  await other.goto("/#editor");
  await other.reload();
  await goTo(other, "editor");
  await expect(other.locator("#project-title")).toHaveText("Krabička");
  await openParameters(other);
  await parameters(other).getByLabel("hodnota").fill("4");
  await other.locator("#params-save").click();
  await expect(parameters(other)).toBeHidden();
  await expect(other.locator("#saved")).toHaveText("Uloženo v zařízení");
  await page.reload();
  await goTo(page, "editor");
  await openParameters(page);
  await expect(parameters(page), "a list has no name of its own").toContainText("změnilo: Parametry projektu.");
});

test("a dialog that begins as it was used last comes back as it was left, with both of its groups", async ({
  page,
}) => {
  page.on("dialog", (question) => question.accept());
  await makeProject(page, "Trychtýř");
  const widths = ["#loft-bottom", "#loft-top"].map((group) => page.locator(`${group} [name=w]`));
  const open = () => add(page, "🔺 Přechod (loft)");
  const type = async (...values: string[]) => {
    for (const [i, width] of widths.entries()) await width.fill(values[i]!);
  };
  await open();
  await type("60", "20");
  await page.locator("#loft-go").click();
  await expect(page.locator("#loft-dialog")).toBeHidden();
  await open();
  await type("70", "25");
  await page.reload();
  await open();
  for (const [i, width] of widths.entries()) await expect(width).toHaveValue(["70", "25"][i]!);
});

test("whoever is through with a dialog begins anew, and what came back is given up in one press", async ({ page }) => {
  await makeProject(page, "Držák");
  await add(page);
  const wizard = page.locator("#quote-wizard");
  const open = () => openQuote(page);
  const [name, phone] = [wizard.getByLabel("Zákazník"), wizard.getByLabel("Telefon")];
  const item = wizard.getByLabel("Název položky");
  const share = wizard.getByLabel("Podíl filamentu v %");
  await open();
  await name.fill("Jana Malá");
  await phone.fill("777 123 456");
  await wizard.getByRole("button", { name: "＋ Přidat položku" }).click();
  await item.fill("Magnet");
  await wizard.getByRole("button", { name: "＋ další filament" }).click();
  await share.fill("20");
  await wizard.getByText("Zavřít", { exact: true }).click();

  await open();
  await wizard.getByRole("button", { name: "Vrátit" }).click();
  await expect(phone).toHaveValue("777 123 456");
  await expect(item).toHaveValue("Magnet");
  await expect(share).toHaveValue("20");
  await page.keyboard.press("Escape");

  await open();
  await expect(name).toHaveValue("Jana Malá");
  await name.fill("Petr Velký");
  await wizard.getByRole("button", { name: "Začít znovu" }).click();
  await expect(phone).toHaveValue("");
  for (const row of [item, share]) await expect(row).toHaveCount(0);
  await expect(name, "typed since").toHaveValue("Petr Velký");
});

test("a choice counts also when its picture was pressed, and goes back with the rest", async ({ page }) => {
  await goTo(page, "designer");
  const box = page.locator("#box-template");
  const lid = (name: string) => box.getByRole("button", { name, exact: true });
  const open = () => page.locator("#box-open").click();
  await open();
  for (const size of ["width", "depth"]) await box.locator(`[name=${size}]`).fill("77");
  await lid("S pantem").locator("svg").click();
  await page.keyboard.press("Escape");
  await open();
  await box.getByRole("button", { name: "Začít znovu" }).click();
  await expect(lid("Nasazovací")).toHaveAttribute("aria-pressed", "true");
});
