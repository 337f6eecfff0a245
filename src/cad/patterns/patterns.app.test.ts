import { add, chooseInMenu, expect, makeProject, test } from "../../../tests/app.ts";

test("a part is multiplied onto a circle, in one undo step", async ({ page }) => {
  await makeProject(page, "Stůl");
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  await add(page);
  await press("⠿ Rozmnožit do řady / kruhu");
  const summary = page.locator("#pattern-summary");
  const error = page.locator("#pattern-error");
  await expect(summary).toContainText("4 kusy celkem · 3 nové kopie · rozteč 45 mm.");
  await page.locator("#pattern-step").fill("");
  await expect(error).toHaveText("Zadej rozteč.");
  await expect(page.locator("#pattern-submit")).toBeDisabled();

  await page.locator("#pattern-mode").selectOption("circular");
  await expect(page.locator("#pattern-center-x")).toHaveValue("-60");
  await page.locator("#pattern-radius").fill("80");
  await expect(page.locator("#pattern-center-x")).toHaveValue("-80");
  await page.locator("#pattern-count").fill("6");
  await expect(summary).toContainText("6 kusů celkem · 5 nových kopií · poloměr 80.00 mm · úhel 360°.");
  await expect(page.locator("#pattern-preview circle")).toHaveCount(6);
  await page.locator("#pattern-count").press("Enter");

  const names = page.locator("#objects .name");
  await expect(names).toHaveCount(6);
  await expect(names.last()).toHaveText("Kvádr 1 · pole 6");
  await chooseInMenu(page, "Úpravy", "Zpět");
  await expect(names).toHaveText(["Kvádr 1"]);
});
