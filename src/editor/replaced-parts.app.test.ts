import type { Page } from "@playwright/test";
import { add, expect, makeProject, test } from "../../tests/app.ts";

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
const question = (page: Page) => page.locator("#confirm-description");
const steps = (page: Page) => page.locator(".history-label");

test("an exact step leaves the view alone, and a mesh tool asks before it ends the history", async ({ page }) => {
  await makeProject(page, "Deska");
  await add(page);
  await page.locator("#mod-live-mirror").check();
  await page.locator(".vc-top").dispatchEvent("click");
  const cube = page.locator(".view-cube");
  const fromAbove = /matrix3d\(1, 0, 0, 0, 0, 0\.0009999, -1, 0,/;
  await expect(cube).toHaveAttribute("style", fromAbove);
  await page.locator("[data-pc-pick=face]").click();
  await expect(page.locator("#cad-status")).toHaveAttribute("data-state", "ready");
  await page.locator("#cad-faces").selectOption({ index: 4 });
  await page.locator("#paint-apply").dispatchEvent("click");
  await page.locator("[data-pc-pick=face]").click();
  await page.locator("#cad-faces").selectOption({ index: 4 });
  await page.locator("#cad-hole-face").dispatchEvent("click");
  await page.locator("#cad-feature-width").press("Enter");
  const drilled = ["Kvádr 40 × 40 × 40 mm", "Díra Ø 8 mm, průchozí"];
  await expect(steps(page)).toHaveText(drilled);
  await expect(cube).toHaveAttribute("style", fromAbove);

  await press(page, "Zamknout díl");
  await steps(page).nth(1).dispatchEvent("click");
  await expect(page.locator(".history-field input").nth(1), "a depth that nobody typed").toHaveValue("");
  await press(page, "Přepočítat");
  await expect(page.locator("#toast")).toContainText("Díl je zamčený");
  await press(page, "Odemknout díl");

  const editMesh = () => page.evaluate(() => document.dispatchEvent(new CustomEvent("trelmo:mesh-edit")));
  await editMesh();
  await page.locator("#mesh-edit-apply").click();
  await expect(page.locator("#mesh-edit-dialog")).toBeHidden();
  await expect(steps(page), "nothing was changed").toHaveText(drilled);

  await editMesh();
  await page.keyboard.press("a");
  await page.locator("#mesh-edit-subdivide").click();
  await page.locator("#mesh-edit-apply").click();
  await expect(question(page)).toContainText("už díl nebude mít: historii úprav. Jde to vrátit");
  await page.locator("#confirm-refuse").click();
  await expect(page.locator("#mesh-edit-dialog")).toBeVisible();
  await page.locator("#mesh-edit-apply").click();
  await page.locator("#confirm-submit").click();
  await expect(page.locator("#mesh-info")).toContainText("STL síť");
  await expect(page.locator("#mod-live-mirror")).toBeChecked();

  await page.keyboard.press("Control+z");
  await expect(steps(page)).toHaveText(drilled);

  const scaleFace = page.locator("#pc-face-scale");
  await scaleFace.dispatchEvent("click");
  await expect(question(page)).toContainText("Zmenšení plochy převede díl na síť.");
  await page.locator("#confirm-refuse").click();
  await expect(page.locator("#mesh-edit-dialog")).toBeHidden();
  await scaleFace.dispatchEvent("click");
  await page.locator("#confirm-submit").click();
  await page.keyboard.press("a");
  await page.locator("#mesh-edit-subdivide").click();
  await page.locator("#mesh-edit-apply").click();
  await expect(page.locator("#mesh-info"), "one question was enough").toContainText("STL síť");
});
