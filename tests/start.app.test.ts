import { expect, test } from "./app.ts";

test("the app opens", async ({ page }) => {
  await expect(page.locator("#app")).toBeVisible();
  await expect(page.locator("#boot")).toBeHidden();
});
