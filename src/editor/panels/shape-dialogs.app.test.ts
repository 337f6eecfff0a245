import { add, expect, makeProject, test } from "../../../tests/app.ts";

test("a catalogue shape is inserted, then turned into another one without losing its name and place", async ({
  page,
}) => {
  await makeProject(page, "Krabička");
  const names = page.locator("#objects .name");
  const submit = page.locator("#shape-submit");
  const shape = (id: string) => page.locator(`[data-shape="${id}"]`);
  await add(page, "✦ Další tvary a parametry…");
  await expect(page.locator("#shape-name")).toHaveValue("Srdce");
  await shape("star").click();
  await page.locator("#shape-points").fill("13");
  await expect(page.locator("#shape-error")).toContainText("Hvězda má 3 až 12 cípů");
  await expect(submit).toBeDisabled();
  await page.locator("#shape-points").fill("6");
  await submit.click();
  await expect(names).toHaveText(["Hvězda"]);

  const x = page.locator("#position input").first();
  await x.fill("25");
  await x.press("Enter");
  await page.locator("#shape-edit").click();
  await expect(page.locator("#shape-points")).toHaveValue("6");
  await page.locator("#shape-name").fill("Ozdoba");
  await shape("torus").click();
  // The ring is round whatever is typed.
  await page.locator("#shape-width").fill("50");
  await expect(page.locator("#shape-depth")).toHaveValue("50");
  await submit.click();
  await expect(names).toHaveText(["Ozdoba"]);
  await expect(x).toHaveValue("25");

  await add(page, "✦ Další tvary a parametry…");
  await page.getByRole("button", { name: "Motory L+P" }).click();
  await expect(page.locator("#toast")).toHaveText("Přidáno: Pravý motor (+symetrický pár)");
  await expect(names).toHaveCount(5);

  await add(page, "✦ Další tvary a parametry…");
  await page.getByRole("button", { name: "Trup ke tvarování" }).click();
  await page.locator("#sculpt-apply").click();
  await expect(names.last()).toHaveText("Trup lodi");
});

test("a curve drawn in the air becomes a tube", async ({ page }) => {
  await makeProject(page, "Krabička");
  await page.locator("#pc-add-toggle").click();
  // The second half of a double click does nothing: neither in the dialog that the first one opened …
  await page.getByRole("button", { name: "〰 Trubka po křivce" }).dblclick();
  await expect(page.locator("#tube-radius")).toBeFocused();
  await page.locator("#tube-clear").click();
  const canvas = page.locator("#tube-canvas");
  await canvas.click({ position: { x: 60, y: 250 } });
  await page.locator("#tube-submit").click();
  await expect(page.locator("#tube-error")).toHaveText("Nakresli alespoň 2 body křivky.");
  await canvas.click({ position: { x: 200, y: 80 } });
  await canvas.click({ position: { x: 400, y: 250 } });
  // … nor behind the one that it closed, where it would open the mesh.
  await page.locator("#tube-submit").dblclick();
  await expect(page.locator("#toast")).toHaveText("Trubka po křivce vložena do scény");
  await expect(page.locator("dialog[open]")).toHaveCount(0);
  await expect(page.locator("#mesh-info")).toHaveText(/^STL síť · 1\s960 trojúhelníků$/);
});
