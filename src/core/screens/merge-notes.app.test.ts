/*
 * Dispatches one batch of sixty merge notes twice, reloads the page and expects sixty rows, then
 * presses the done button and expects the notes to be hidden.
 */
import { expect, test } from "../../../tests/app.ts";

test("whatever gives way is named until somebody has read it, also in many projects of one name", async ({ page }) => {
  await expect(page.locator("[data-screen=projects]")).toBeVisible();
  await page.evaluate(() => {
    const detail = Array.from({ length: 60 }, (_, place) => ({
      text: "Projekt „Víčko“ byl jinde smazán.",
      key: `p:${place}`,
    }));
    // The second round repeats both texts and keys, so it must add no rows.
    for (let time = 0; time < 2; time++) document.dispatchEvent(new CustomEvent("zelvorn:merge-notes", { detail }));
  });
  await page.reload();
  await expect(page.locator("#merge-notes-list li")).toHaveCount(60);
  await page.locator("#merge-notes-done").click();
  await expect(page.locator("#merge-notes")).toBeHidden();
});
