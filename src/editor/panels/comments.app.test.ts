/*
 * Follows one comment through its whole life: placed, written, resolved, reloaded and deleted.
 * Each step relies on the one before, and the number of pins tells whether an abandoned attempt
 * left something behind. Places are pressed with the mouse at page coordinates, worked out from
 * the box of the canvas.
 */
import { add, chooseInMenu, expect, goTo, makeProject, test } from "../../../tests/app.ts";

test("a comment is pinned to the model, resolved, and still there after a restart", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page);
  const panel = page.locator("#comment-panel");
  const pins = page.locator(".comment-pin");
  const canvas = page.locator("#viewport canvas");
  await chooseInMenu(page, "Soubor", "Komentáře k modelu");

  await page.getByRole("button", { name: "+ Přidat" }).click();
  // The dialog opens while the button is still down, so this is a press at a place, not one that waits for its element.
  const canvasBox = (await canvas.boundingBox())!;
  const middle = [canvasBox.x + canvasBox.width / 2, canvasBox.y + canvasBox.height / 2] as const;
  // A press beside the part gives only a message and keeps the placing on, so the next press needs
  // no new start.
  await page.mouse.click(canvasBox.x + 100, canvasBox.y + 400);
  await expect(page.locator("#toast")).toHaveText("Klikni přímo na díl.");
  await page.mouse.click(...middle);
  // The spaces around the text are there on purpose: the list must show it trimmed.
  await page.locator("#comment-text").fill(" Tady zesílit stěnu ");
  await page.locator("#comment-dialog .primary").click();
  await expect(panel.locator("li p")).toHaveText("Tady zesílit stěnu");
  await expect(async () => {
    const pin = (await pins.boundingBox())!;
    expect(Math.abs(pin.x + pin.width / 2 - middle[0])).toBeLessThan(2);
  }, "from the next frame on its tip stands where the mouse was").toPass();

  // Escape ends the placing alone; a dialog that was left adds nothing, though the last one was answered.
  await page.getByRole("button", { name: "+ Přidat" }).click();
  await page.keyboard.press("Escape");
  await expect(page.locator("#comment-add")).toHaveAttribute("aria-pressed", "false");
  await page.getByRole("button", { name: "+ Přidat" }).click();
  await page.mouse.click(...middle);
  await page.locator("#comment-text").fill("Nic");
  // This Escape closes the dialog, not the placing, which ended with the press on the model. The
  // count of 1 shows that the typed text was dropped.
  await page.keyboard.press("Escape");
  await expect(pins).toHaveCount(1);

  await panel.getByTitle("Vyřešeno").click();
  await expect(pins).toHaveClass("comment-pin done");
  // Leaving the editor has to close the panel by itself. After the reload it is opened again from
  // the menu, and the comment must still be marked as done.
  await page.getByRole("button", { name: "← Projekty" }).click();
  await expect(panel).toBeHidden();
  await goTo(page, "editor");
  await page.reload();
  await chooseInMenu(page, "Soubor", "Komentáře k modelu");
  await expect(panel.locator("li")).toHaveClass("comment-item done");
  await panel.getByTitle("Smazat").click();
  await expect(panel).toContainText("Zatím žádné komentáře.");
  await expect(pins).toHaveCount(0);
});
