import { add, expect, makeProject, test } from "../../tests/app.ts";

test("a bolt and its nut join the project, and a part gets a hole for a screw", async ({ page }) => {
  await makeProject(page, "Držák");
  await add(page, "🔩 Šroub a matice se závitem");
  const box = page.getByRole("dialog", { name: "Šroub a matice se závitem" });
  const length = box.getByLabel("Délka šroubu pod hlavou (mm)");
  const toast = page.locator("#toast");
  await length.fill("");
  await length.press("Enter");
  await expect(toast).toHaveText("Zkontroluj velikost závitu, délku a vůli.");
  await length.fill("12.5");
  await length.press("Enter");
  await expect(toast).toHaveText("Vloženo. Na tisk dej šroub hlavou dolů.");
  await expect(box).toBeHidden();
  await expect(page.locator("#objects .name")).toHaveText(["Šroub M4", "Matice M4"]);

  await add(page, "Kvádr");
  await page.locator("[data-pc-pick=face]").click();
  await expect(page.locator("#cad-status")).toHaveAttribute("data-state", "ready");
  await page.locator("#cad-faces").selectOption({ index: 1 });
  await page.locator("#cad-pocket").dispatchEvent("click");
  const sketch = page.getByRole("dialog", { name: "Skica na ploše" });
  const presets = sketch.getByLabel("Díra pro šroub");
  await presets.selectOption("M3 průchozí (šroub volně projde) – 3,4 mm");
  await expect(presets).toHaveValue("");
  await expect(sketch.locator("#cad-feature-profile")).toHaveValue("circle");
  await sketch.getByRole("button", { name: "Použít skicu" }).click();
  await expect(page.locator(".history-label").last()).toHaveText(/3,4 mm/);
});
