import { expect, test } from "./app.ts";

test("the app opens on the screen that the address names", async ({ page }) => {
  await expect(page.locator("#boot")).toBeHidden();
  await expect(page.locator("[data-screen=projects]")).toBeVisible();
  await page.goto("/#library");
  await expect(page.locator("[data-screen=library]")).toBeVisible();
  await page.goto("/#nowhere");
  await expect(page.locator("[data-screen=projects]")).toBeVisible();
  await expect(page).toHaveURL(/#projects$/);
});
