import type { Page } from "@playwright/test";
import { add, expect, makeProject, test } from "../../../tests/app.ts";

/** Draws from one place of the view to another, given as shares of its width and height. */
async function drag(page: Page, from: [number, number], to = from) {
  const box = await page.locator("#sketch-canvas").boundingBox();
  if (!box) throw new Error("No view");
  const place = ([x, y]: [number, number]) => page.mouse.move(box.x + x * box.width, box.y + y * box.height);
  await place(from);
  await page.mouse.down();
  await place(to);
  await page.mouse.up();
}

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

test("a circle is drawn and pulled up; a hole is placed on it", async ({ page }) => {
  await makeProject(page, "Podložka");
  await add(page, "Skica → 3D");
  const summary = page.locator("#sketch-summary");
  await drag(page, [0.4, 0.4], [0.6, 0.65]);
  await expect(summary).toHaveText("40 × 30 mm → výška 10 mm");
  // Escape breaks off a stroke as if it had never begun, and the dialog stays.
  await page.mouse.down();
  await page.mouse.move(0, 0);
  await expect(summary).not.toHaveText("40 × 30 mm → výška 10 mm");
  await page.keyboard.press("Escape");
  await page.mouse.up();
  await expect(summary).toHaveText("40 × 30 mm → výška 10 mm");
  await press(page, "◯ Kruh");
  await drag(page, [0.5, 0.5], [0.6, 0.5]);
  await expect(summary).toHaveText("40 × 40 mm → výška 10 mm");
  await page.locator("#sketch-height").fill("0");
  await page.locator("#sketch-height").press("Enter");
  await expect(page.locator("#toast")).toHaveText("Zadej rozměry od 1 do 1 000 mm.");
  await page.locator("#sketch-height").fill("15");
  await page.locator("#sketch-height").press("Enter");
  await expect(page.locator("#objects .name")).toHaveText(["Skica 1"]);

  await page.locator("#hole-add").dispatchEvent("click");
  await expect(summary).toHaveText("Ø 8 mm · skrz celou výšku 15 mm");
  await drag(page, [0.5, 0.2]);
  await expect(summary).toHaveText("Díra musí zůstat uvnitř tělesa s okrajem alespoň 0,1 mm.");
  await page.locator("#hole-mode").selectOption("blind");
  await page.locator("#hole-x").fill("30");
  await expect(summary).toHaveText("Umísti střed otvoru na materiál.");
  await drag(page, [0.5, 0.5]);
  await press(page, "½");
  await expect(summary).toHaveText("Hloubka 7.5 mm · pod středem zbývá 7.5 mm");
  await page.locator("#hole-mode").selectOption("through");
  await press(page, "Vytvořit díru skrz těleso");
  await expect(page.locator("#toast")).toHaveText("Průchozí díra vytvořena");
  await page.locator("#hole-add").dispatchEvent("click");
  await expect(summary).toHaveText("Díry se nesmí dotýkat ani překrývat.");
});
