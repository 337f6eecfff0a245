import { add, expect, makeProject, test } from "../../../tests/app.ts";

test("Escape and undo break off a running stroke, and nothing else", async ({ page }) => {
  await makeProject(page, "Socha");
  await add(page, "Koule");
  await page.keyboard.press("b");
  const canvas = page.locator("#sculpt-dialog canvas").last();
  const undo = page.locator("#sculpt-undo");
  await expect(undo).toBeDisabled();
  const { x, y, width, height } = (await canvas.boundingBox())!;
  /** Draws over the middle of the ball. */
  async function begin() {
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.down();
    await page.mouse.move(x + width / 2 + 40, y + height / 2, { steps: 8 });
  }
  for (const key of ["Escape", "Control+z"]) {
    await begin();
    await page.keyboard.press(key);
    await page.mouse.up();
    await expect(page.locator("#sculpt-dialog")).toBeVisible();
    await expect(undo).toBeDisabled();
  }
  await begin();
  await page.mouse.up();
  await expect(undo).toBeEnabled();
  await page.keyboard.press("Escape");
  await expect(page.locator("#toast")).toHaveText("Rozdělané úpravy najdeš při dalším otevření.");
});
