import type { Page } from "@playwright/test";
import { add, expect, makeProject, test } from "../../../tests/app.ts";

const pressing = (page: Page) => (name: string) => page.getByRole("button", { name, exact: true }).click();

test("a transition is made; a part is tilted and hollowed from its open end", async ({ page }) => {
  await makeProject(page, "Trychtýř");
  const press = pressing(page);
  const toast = page.locator("#toast");
  await add(page, "🔺 Přechod (loft)");
  await page.locator("#loft-top [name=shape]").selectOption("polygon");
  await page.locator("#loft-top [name=w]").fill("0.4");
  await press("Vytvořit");
  await expect(toast).toHaveText("Zkontroluj rozměry (0,5 až 1 000 mm, 3 až 24 stran).");
  await page.locator("#loft-top [name=w]").fill("20");
  await press("Vytvořit");
  await expect(toast).toHaveText("Přechod vytvořen.");
  await expect(page.locator("#position input").nth(1), "30 mm high, it stands on the bed").toHaveValue("15");
  await page.locator(".history-step").click();
  await page.getByLabel("Spodek – šířka (mm)").fill("60");
  await press("Přepočítat");
  await expect(toast).toHaveText("Krok 1 změněn, díl přepočítán.");
  await expect(page.locator("#dimensions input").last()).toHaveValue("60");

  const raise = (name: string) => page.evaluate((event) => document.dispatchEvent(new CustomEvent(event)), name);
  await add(page);
  await raise("trelmo:shell");
  await expect(toast).toContainText("Nejdřív vyber rovnou plochu, která má zůstat otevřená");
  const pickFace = async () => {
    await page.locator("[data-pc-pick=face]").click();
    await page.locator("#cad-faces").selectOption({ index: 1 });
  };
  await pickFace();
  await raise("trelmo:draft");
  await press("Naklonit boky");
  await expect(toast).toHaveText("Boky nakloněny. Úhel změníš v Historii úprav.");
  await pickFace();
  await raise("trelmo:shell");
  await press("Vydlabat");
  await expect(toast).toHaveText("Díl vydlabán. Tloušťku změníš v Historii úprav.");
  await expect(page.locator(".history-label")).toHaveText([
    "Kvádr 40 × 40 × 40 mm",
    "Úkos boků · 5° dovnitř",
    "Skořepina · stěna 2 mm",
  ]);
});

test("a part on a hinge finds what it hits", async ({ page }) => {
  await makeProject(page, "Pant");
  const press = pressing(page);
  await add(page);
  await add(page);
  await press("↻ Vyzkoušet pohyb");
  await press("Zkontrolovat kolize v této poloze");
  await expect(page.locator("#collision-info")).toContainText("Při úhlu 0°: Překrývá se 1 dvojice dílů:");
  await page.locator("#collision-dialog").getByRole("button", { name: "Zavřít" }).click();
  await press("Projet celý rozsah");
  const status = page.locator("#motion-status");
  await expect(status).toContainText("Naráží při každém úhlu.");

  // Nobody knows what a part hits that has no exact solid as it is shown.
  await page.locator("#motion-dialog").getByRole("button", { name: "Zavřít" }).click();
  await page.locator("#mod-taper").fill("20");
  await press("↻ Vyzkoušet pohyb");
  await press("Projet celý rozsah");
  await expect(status).toHaveText("Tenhle díl nejde přesně zkontrolovat, takže se neví, jestli naráží.");
  await press("Zkontrolovat kolize v této poloze");
  await expect(page.locator("#collision-info")).toHaveText(/^Při úhlu 0°: \(Nejde přesně zkontrolovat/);
});
