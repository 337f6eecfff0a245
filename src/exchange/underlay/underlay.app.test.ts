import { add, expect, makeProject, test } from "../../../tests/app.ts";

test("a photo lies under the model in its real size, until it is taken away", async ({ page }) => {
  await makeProject(page, "Kopie");
  const data = await page.evaluate(() => {
    const canvas = document.createElement("canvas");
    canvas.width = 700;
    canvas.height = 1400;
    canvas.getContext("2d")?.fillRect(100, 100, 300, 900);
    return canvas.toDataURL("image/png").split(",")[1] ?? "";
  });
  const photo = (name: string, mimeType = "image/png") =>
    page.setInputFiles("#underlay-file", { name, mimeType, buffer: Buffer.from(data, "base64") });
  const open = () => add(page, "▧ Fotka jako podklad");
  const field = (name: string) => page.locator("#underlay-dialog").getByLabel(name);

  await open();
  await photo("sken.gif", "image/gif");
  await expect(page.locator("#underlay-status")).toContainText("Vyber JPG, PNG nebo WebP.");
  await photo("sken.png");
  await expect(field("Šířka (mm)")).toHaveValue("50");
  await expect(field("Hloubka (mm)")).toHaveValue("100");
  await field("Šířka (mm)").fill("60.5");
  await photo("lepší.png");
  await expect(page.locator("#underlay-status")).toContainText("Načteno: lepší.png.");
  await page.getByRole("button", { name: "Použít" }).click();
  await expect(page.locator("#underlay-dialog")).toBeHidden();
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");

  await page.reload();
  await open();
  await expect(field("Šířka (mm)")).toHaveValue("60.5");
  await page.getByRole("button", { name: "Odebrat fotku" }).click();
  await open();
  await expect(page.locator("#underlay-form")).toBeHidden();
});
