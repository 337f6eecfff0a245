import { readFile } from "node:fs/promises";
import { add, expect, makeProject, test } from "../../tests/app.ts";

test("the model is checked and saved in every form, whole or one part of it", async ({ page }) => {
  await makeProject(page, "Držák 2/3");
  const opener = page.locator("#header-export");
  const title = page.locator("#export-title");
  const buttons = ["export-3mf", "export", "export-glb", "export-sprite-top"];
  await opener.click();
  await expect(page.locator("#export-checks")).toHaveText("Model zatím neobsahuje žádné těleso.");
  await expect(title).toHaveText("Než půjdeš dál, projdi si kontrolu.");
  for (const id of buttons) await expect(page.locator(`#${id}`)).toBeDisabled();
  await page.keyboard.press("Escape");

  await add(page, "Kvádr");
  await opener.click();
  await expect(title).toHaveText("Připraveno pro další krok.");
  await page.keyboard.press("Escape");
  await add(page, "Koule");
  const names: string[] = [];
  const starts: string[] = [];
  for (const id of buttons) {
    await opener.click();
    await page.getByLabel("Exportovat").selectOption(id === "export" ? "Kvádr 1" : "Celá sestava");
    await page.locator(".export-game").evaluate((fold: HTMLDetailsElement) => {
      fold.open = true;
    });
    const [file] = await Promise.all([page.waitForEvent("download"), page.click(`#${id}`)]);
    await expect(page.locator("#export-dialog")).toBeHidden();
    names.push(file.suggestedFilename());
    const data = await readFile(await file.path());
    starts.push(id === "export" ? `${data.length}` : data.subarray(0, 4).toString("latin1"));
  }
  expect(names).toEqual(["Držák-2-3.3mf", "Kvádr-1-mm.stl", "Držák-2-3.glb", "Držák-2-3-sprite.png"]);
  expect(starts).toEqual(["PK\u0003\u0004", `${84 + 12 * 50}`, "glTF", "\u0089PNG"]);
});
