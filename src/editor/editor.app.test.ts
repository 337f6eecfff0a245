import { add, chooseInMenu, expect, makeProject, test } from "../../tests/app.ts";

test("a part is added, changed, undone and still there after a restart", async ({ page }) => {
  await makeProject(page, "Krabička");
  const names = page.locator("#objects .name");

  await add(page, "Kvádr");
  await add(page, "Válec");
  await page.locator("#body-name").fill("Víko");
  await page.locator("#body-name").press("Enter");
  await expect(names).toHaveText(["Kvádr 1", "Víko"]);

  await page.locator("#remove").click();
  await expect(names).toHaveText(["Kvádr 1"]);
  await chooseInMenu(page, "Úpravy", "Zpět");
  await chooseInMenu(page, "Úpravy", "Zpět");
  await expect(names).toHaveText(["Kvádr 1", "Válec 2"]);
  await chooseInMenu(page, "Úpravy", "Vpřed");
  await expect(names).toHaveText(["Kvádr 1", "Víko"]);

  // A locked part refuses to go, and says why.
  await page.getByTitle("Zamknout díl").last().click();
  await page.locator("#remove").click();
  await expect(page.locator("#toast")).toHaveText("Díl je zamčený — nejprve ho odemkni v záložce Díly.");

  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  await page.reload();
  await expect(names).toHaveText(["Kvádr 1", "Víko"]);
});

test("without WebGL the editor says so, and the rest of the app works on", async ({ page }) => {
  await page.addInitScript(() => {
    HTMLCanvasElement.prototype.getContext = () => null;
  });
  await page.reload();
  await makeProject(page, "Krabička");
  await expect(page.locator("#loading")).toContainText("3D zobrazení není dostupné.");
  await expect(page.locator("[data-add=box]")).toBeDisabled();
  await page.getByRole("button", { name: "← Projekty" }).click();
  await expect(page.locator(".project-card")).toContainText("Krabička");
});

test("the view is set by page events, and the choice outlives a restart", async ({ page }) => {
  await makeProject(page, "Krabička");
  const state = () =>
    page.evaluate(() => {
      let detail: unknown;
      document.addEventListener("trelmo:view-state", (event) => (detail = (event as CustomEvent).detail), {
        once: true,
      });
      document.dispatchEvent(new CustomEvent("trelmo:view-request"));
      return detail;
    });
  const set = (detail: object) =>
    page.evaluate((d) => document.dispatchEvent(new CustomEvent("trelmo:view-set", { detail: d })), detail);
  await set({ shading: "material", texture: "wood", lowPower: false });
  await set({ shading: "clay", ortho: true });
  expect(await state()).toMatchObject({ shading: "clay", texture: "wood", ortho: true, lowPower: false, grid: true });
  await set({ shading: "material" });
  await page.reload();
  await expect(page.locator("#viewport canvas")).toBeVisible();
  expect(await state()).toMatchObject({ shading: "material", texture: "wood", ortho: false, lowPower: false });
});
