import { expect, test } from "../../tests/app.ts";

test("a part is added, changed, undone and still there after a restart", async ({ page }) => {
  await page.locator("[data-screen=projects] [data-new-project]").click();
  await page.locator("#project-name-input").fill("Krabička");
  await page.locator("#name-submit").click();
  const names = page.locator("#objects .name");
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

  await press("Kvádr");
  await press("Válec");
  await page.locator("#body-name").fill("Víko");
  await page.locator("#body-name").press("Enter");
  await expect(names).toHaveText(["Kvádr 1", "Víko"]);

  await page.locator("#remove").click();
  await expect(names).toHaveText(["Kvádr 1"]);
  await press("Zpět");
  await press("Zpět");
  await expect(names).toHaveText(["Kvádr 1", "Válec 2"]);
  await press("Vpřed");
  await expect(names).toHaveText(["Kvádr 1", "Víko"]);

  // A locked part refuses to go, and says why.
  await page.getByTitle("Zamknout díl").last().click();
  await page.locator("#remove").click();
  await expect(page.locator("#toast")).toHaveText("Díl je zamčený — nejprve ho odemkni v záložce Díly.");

  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  await page.reload();
  await expect(names).toHaveText(["Kvádr 1", "Víko"]);
});
