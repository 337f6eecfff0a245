/*
 * Takes the drawing dialog through a real browser, from the export menu to the printed page. The
 * steps build on one another: the whole model is saved first, then a single part is chosen, saved
 * and printed.
 */
import { readFile } from "node:fs/promises";
import { add, expect, makeProject, test } from "../../../tests/app.ts";

test("the model is drawn on a sheet, which is saved and printed on one page", async ({ page }) => {
  // The slash can't stand in a file name but must stay on the sheet.
  await makeProject(page, "Držák / typ 2");
  await add(page);
  await page.click("#header-export");
  await page.getByRole("button", { name: "📐 Technický výkres (PDF, SVG, DXF)" }).click();
  const sheet = page.getByAltText("Náhled výkresu");
  await expect(sheet).toBeVisible();
  // The picture has a width only once the browser has managed to read the SVG.
  await expect.poll(() => sheet.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);

  // The waiting begins before the click, or a quick download could be missed.
  const [file] = await Promise.all([page.waitForEvent("download"), page.click("#drawing-svg")]);
  expect(file.suggestedFilename()).toBe("Držák-typ-2-vykres.svg");
  expect(await readFile(await file.path(), "utf8")).toContain(">Držák / typ 2</text>");

  await page.getByLabel("Co kreslit:").selectOption("Kvádr 1");
  const [dxf] = await Promise.all([page.waitForEvent("download"), page.click("#drawing-dxf")]);
  expect(dxf.suggestedFilename()).toBe("Kvádr-1.dxf");

  // A page that is being printed can't be saved as a PDF at the same time.
  await page.evaluate(() => {
    // The new window gets an empty print before the delayed call reaches it.
    const open = window.open.bind(window);
    window.open = (...place) => Object.assign(open(...place) as Window, { print() {} });
  });
  const [print] = await Promise.all([page.waitForEvent("popup"), page.click("#drawing-print")]);
  await expect(print.locator("svg text").first()).toHaveText("Pohled zepředu");
  const pdf = await print.pdf({ preferCSSPageSize: true });
  // The word boundary keeps the "/Pages" node from being counted as a page.
  expect(pdf.toString("latin1").match(/\/Type\s*\/Page\b/g)).toHaveLength(1);
});
