import type { Page } from "@playwright/test";
import { expect, test } from "../../tests/app.ts";

const openDesigner = async (page: Page, opener: string) => {
  await page.getByRole("button", { name: "Návrhář" }).click();
  await page.getByRole("button", { name: opener }).click();
};

test("a template from its fields to a file", async ({ page }) => {
  await openDesigner(page, "Konfigurátor květináče");
  const box = page.getByRole("dialog", { name: "Květináč" });
  const save = box.getByRole("button", { name: "↓ Stáhnout STL" });
  await expect(save).toBeEnabled();
  await expect(box.getByText("218 × 107,8 × 100 mm")).toBeVisible();

  await box.getByLabel("Odtokový otvor ve dně").selectOption("no");
  await expect(box.getByLabel("Průměr odtoku (mm)")).toBeDisabled();
  await box.getByLabel("Průměr / šířka (mm)").fill("40");
  await box.getByLabel("Tloušťka stěny (mm)").fill("10.5");
  await expect(box.getByRole("status")).toHaveText("Zadej platné rozměry v milimetrech.");
  await expect(save).toBeDisabled();

  await box.getByLabel("Tloušťka stěny (mm)").fill("10");
  const [file] = await Promise.all([page.waitForEvent("download"), save.click()]);
  expect(file.suggestedFilename()).toBe("Květináč.stl");
});
