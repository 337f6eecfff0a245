import { expect, test } from "../../../tests/app.ts";

test("the clearance test gets its range and is saved for the printer", async ({ page }) => {
  await page.getByRole("button", { name: "Návrhář" }).click();
  await page.getByRole("button", { name: "Zkouška vůlí" }).click();
  const box = page.getByRole("dialog", { name: "Zkouška vůlí" });
  const save = box.getByRole("button", { name: "↓ Stáhnout STL" });
  const status = box.locator("#tolerance-status");
  await expect(status).toHaveText("Vůle na stranu: 0.10 · 0.20 · 0.30 · 0.40 · 0.50 mm");
  await box.getByLabel("Vůle do (mm)").fill("");
  await expect(status).toHaveText("Vůle zadej od 0 do 2 mm a krok větší než 0.");
  await expect(save).toBeDisabled();
  await box.getByLabel("Vůle do (mm)").fill("0.4");
  await box.getByLabel("Průměr kolíku (mm)").fill("1.5");
  await save.click();
  await expect(status).toHaveText("Průměr kolíku musí být 2 až 20 mm.");
  await box.getByLabel("Průměr kolíku (mm)").fill("6.5");
  const [file] = await Promise.all([page.waitForEvent("download"), save.click()]);
  expect(file.suggestedFilename()).toBe("Zkouska-vuli-6.5mm.stl");
  await expect(status).toHaveText(/^Staženo: \d+ trojúhelníků · 61 × 49 × 11 mm\.$/);
});
