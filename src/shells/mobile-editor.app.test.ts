/*
 * Tries the phone workspace in small windows: one test follows sheet, toolbar and rail from adding
 * a part to putting them all away, the other checks that the names on the bars can still be
 * pressed in a tiny window.
 */
import { expect, makeProject, test } from "../../tests/app.ts";

test("on a phone the sheet opens on demand and never stays over a part that was just added", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await makeProject(page, "Krabička");
  const sheet = page.locator("#mobile-sheet");
  const rail = page.locator("#workshop-left-tools");
  const toolbar = page.locator("#mobile-toolbar");
  await expect(sheet).toBeHidden();
  await expect(rail).toBeHidden();

  await toolbar.getByRole("button", { name: "Přidat" }).click();
  await page.getByRole("button", { name: "Kvádr", exact: true }).click();
  await expect(sheet).toBeHidden();
  await expect(rail, "the first selection shows what can be done with a part").toBeVisible();

  await toolbar.getByRole("button", { name: "Vybrat" }).click();
  // `useInnerText` counts only text that is rendered; the list may be in the sheet already, but
  // hidden.
  await expect(sheet).not.toContainText("Hrany ze seznamu", { useInnerText: true });
  await page.getByRole("button", { name: "Hrana", exact: true }).click();
  await expect(sheet, "edges are picked on the model").toBeHidden();
  await page.getByRole("button", { name: "Změnit výběr" }).click();
  await expect(sheet).toContainText("Hrany ze seznamu", { useInnerText: true });

  await toolbar.getByRole("button", { name: "Díly" }).click();
  await expect(sheet).toContainText("Kvádr 1");
  await expect(page.locator("[data-add=box]")).toBeHidden();
  for (const layer of [sheet, toolbar, rail]) {
    await expect(layer).toBeVisible();
    // Each Escape puts away one layer, in this order; the next must still be visible afterwards.
    await page.keyboard.press("Escape");
    await expect(layer).toBeHidden();
  }
});

// Shrinks the window instead of enlarging the letters: 360 / 1.5 = 240 and 740 / 1.5 ≈ 493.
test("letters half as large again leave every name of the bars free", async ({ page }) => {
  await makeProject(page, "Krabička");
  // The window that a phone with 360 × 740 points has then.
  await page.setViewportSize({ width: 240, height: 493 });
  const toolbar = page.locator("#mobile-toolbar");
  for (const name of [toolbar.getByText("Díly"), toolbar.getByText("Přidat"), page.locator("#view-menu > summary")]) {
    // Fails if something else covers the name, yet opens nothing.
    await name.click({ trial: true });
  }
});
