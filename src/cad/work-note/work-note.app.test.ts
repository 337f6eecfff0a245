import { add, expect, makeProject, test } from "../../../tests/app.ts";

test("what a dialog computes for long can be stopped, and leaves the part and the typed values alone", async ({
  page,
}) => {
  await makeProject(page, "Trychtýř");
  await add(page);
  await add(page);
  // No kernel ever arrives.
  await page.route("**/*.wasm", () => undefined);
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  const stopIn = async (dialog: string, answer: string) => {
    const stop = page.locator(dialog).getByRole("button", { name: "Zastavit výpočet" });
    await stop.click();
    await expect(stop).toBeHidden();
    await expect(page.locator(answer)).toHaveText("Výpočet zrušen. Původní model zůstal zachovaný.");
  };

  await add(page, "🔺 Přechod (loft)");
  await page.locator("#loft-height").fill("55");
  await press("Vytvořit");
  await stopIn("#loft-dialog", "#toast");
  await expect(page.locator("#loft-height")).toHaveValue("55");
  await press("Zrušit");

  const outline = [
    [0, 0],
    [40, 0],
    [20, 30],
  ];
  await page.evaluate((detail) => document.dispatchEvent(new CustomEvent("trelmo:poly-sketch", { detail })), {
    outline,
  });
  await page.locator("#poly-create").click();
  await stopIn("#poly-sketch-dialog", "#toast");
  await expect(page.locator("#poly-info")).toContainText("Tvar je uzavřený.");
  await press("Zrušit");

  await press("↻ Vyzkoušet pohyb");
  await press("Projet celý rozsah");
  await stopIn("#motion-dialog", "#motion-status");
  await press("Zkontrolovat kolize v této poloze");
  await stopIn("#collision-dialog", "#collision-info");
  await page.locator("#collision-dialog").getByRole("button", { name: "Zavřít" }).click();
  await page.locator("#motion-dialog").getByRole("button", { name: "Zavřít" }).click();

  await page.locator("#hole-add").dispatchEvent("click");
  await page.locator("#hole-mode").selectOption("blind");
  await page.locator("#hole-depth").fill("12");
  await press("Vytvořit díru do hloubky");
  await stopIn("#sketch-dialog", "#sketch-summary");
  await expect(page.locator("#hole-depth")).toHaveValue("12");
  await expect(page.locator("#objects .name")).toHaveText(["Kvádr 1", "Kvádr 2"]);
});
