/*
 * Drives the cutting dialog and the hole tool in a real page, each test in a project of its own.
 * The cut is opened with a document event and submitted through its form, and the outcome is read
 * from the toast, the status line and the object names. All three tests go on to drill, which
 * shows that the mesh left by a cut or by smoothing can be worked on further.
 */
import { add, chooseInMenu, expect, makeProject, test } from "../../../tests/app.ts";

test("a part is cut in two with pins between them, and a half is drilled", async ({ page }) => {
  await makeProject(page, "Krabička");
  const names = page.locator("#objects .name");
  const openCut = () => page.evaluate(() => document.dispatchEvent(new CustomEvent("trelmo:cut-plane")));
  await openCut();
  await expect(page.locator("#toast")).toHaveText("Nejdřív vyber načtený díl.");

  await add(page);
  await openCut();
  const cut = page.locator("#cut-submit");
  const offset = page.getByLabel("Posun roviny od středu (mm)");
  // The field's bounds come from the preview's radius when the dialog opens, so 1000 makes it
  // invalid and the button goes dead before the worker is asked.
  await offset.fill("1000");
  await expect(cut).toBeDisabled();
  // Within reach of the plane, but beside the part.
  await offset.fill("30");
  // The bounds can't tell that the plane misses: one half comes out of the split empty, and the
  // refusal leaves the dialog open for another try.
  await cut.click();
  await expect(page.locator("#cut-status")).toHaveText("Rovina musí protínat materiál a vytvořit dvě části.");
  await offset.fill("5");
  await page.getByText("Spojovací kolíky").click();
  const diameter = page.locator("#cut-dialog").getByLabel("Průměr kolíku (mm)");
  await diameter.fill("1");
  await expect(page.locator("#cut-status")).toHaveText("Průměr kolíku (mm): zadej hodnotu od 2 do 20.");
  await diameter.fill("5");
  await page.getByLabel("Položit řezem dolů").check();
  await cut.click();
  await expect(page.locator("#cut-dialog")).toBeHidden();
  await expect(names).toHaveText(["Kvádr 1 · A", "Kvádr 1 · B", "Kvádr 1 · kolík 1", "Kvádr 1 · kolík 2"]);
  await chooseInMenu(page, "Zobrazit", "Kóty rozměrů");
  const placeOfTag = () => page.locator("button.model-dimension-tag:visible").first().boundingBox();
  const shown = await placeOfTag();
  await page.locator("#fit").dispatchEvent("click");
  // The first callback runs before the next frame is painted, so only the second can count on one
  // having been drawn.
  await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));
  expect(await placeOfTag(), "all was in the picture").toEqual(shown);

  // For meshes the button is pressed by the shelf of quick tools only.
  await page.locator("#hole-add").dispatchEvent("click");
  await page.locator("#sketch-submit").click();
  await expect(page.locator("#toast")).toHaveText("Průchozí díra vytvořena");
  // One step back takes away the hole, the next the whole cut with both halves and pins.
  await chooseInMenu(page, "Úpravy", "Zpět");
  await chooseInMenu(page, "Úpravy", "Zpět");
  await expect(names).toHaveText(["Kvádr 1"]);
});

test("a turned mesh that doesn't fill its own box is drilled", async ({ page }) => {
  await makeProject(page, "Kopule");
  await add(page, "Koule");
  await page.evaluate(() => document.dispatchEvent(new CustomEvent("trelmo:cut-plane")));
  await page.locator("#cut-submit").click();
  await expect(page.locator("#cut-dialog")).toBeHidden();
  const turn = page.locator("#rotation input").first();
  // At 45 degrees the box around the mesh has empty corners, so its bounds say little about where
  // there is material.
  await turn.fill("45");
  await turn.press("Enter");
  await page.locator("#hole-add").dispatchEvent("click");
  await page.locator("#hole-diameter").fill("3");
  await page.locator("#sketch-submit").click();
  await expect(page.locator("#toast")).toHaveText("Průchozí díra vytvořena");
});

test("a locked part is neither cut nor drilled, and a smoothed one stays as round as it was shown", async ({
  page,
}) => {
  await makeProject(page, "Krabička");
  await add(page);
  await page.getByRole("button", { name: "Zamknout díl" }).click();
  const refusal = "Díl je zamčený — nejprve ho odemkni v záložce Díly.";
  await page.evaluate(() => document.dispatchEvent(new CustomEvent("trelmo:cut-plane")));
  await expect(page.locator("#toast")).toHaveText(refusal);
  // Unlike the cut, which refuses on opening, the hole tool opens for a locked part and refuses on
  // submitting.
  await page.locator("#hole-add").dispatchEvent("click");
  await page.locator("#sketch-submit").click();
  await expect(page.locator("#sketch-summary")).toHaveText(refusal);
  await page.keyboard.press("Escape");

  await page.getByRole("button", { name: "Odemknout díl" }).click();
  await page.locator("#mod-subdiv").selectOption("2");
  await chooseInMenu(page, "Zobrazit", "Kóty rozměrů");
  await page.locator("#hole-add").dispatchEvent("click");
  await page.locator("#sketch-submit").click();
  await expect(page.locator("#confirm-description")).toContainText("už díl nebude mít: modifikátory.");
  await page.locator("#confirm-submit").click();
  await expect(page.locator("#toast")).toHaveText("Průchozí díra vytvořena");
  // The modifiers are gone by now, so the size shows that the smoothed surface itself went into
  // the drilled mesh.
  await expect(page.locator("#model-dimensions .model-dimension-tag").first()).toHaveText("35,1 mm");
});
