/*
 * Drives exact parts through the real page: engraving, joining, parameters, rounding by touch,
 * mirroring and work without a connection. The tests act on dialogs and read toasts and history
 * labels, which show what the kernel made of each step. Where the screen could hide the truth,
 * they look into the browser's IndexedDB instead. Requests for .wasm files are delayed, held or
 * aborted to catch the app while the kernel is missing, so the order of routes, reloads and waits
 * matters.
 */
import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { add, chooseInMenu, expect, makeProject, silence, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

/**
 * The match is exact because "Přepočítat" would otherwise also find "Uložit a přepočítat".
 */
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
const toast = (page: Page) => page.locator("#toast");
const steps = (page: Page) => page.locator(".history-label");
const ready = (page: Page) => expect(page.locator("#cad-status")).toHaveAttribute("data-state", "ready");

test("a part is engraved, drilled and joined, and its steps follow the project's parameters", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page, "Kvádr");
  await page.locator("[data-pc-pick=face]").click();
  await ready(page);
  const pickFace = (index: number) => page.locator("#cad-faces").selectOption({ index });
  await pickFace(1);
  // A dispatched event skips the checks that a real click makes, such as whether the button is in
  // view.
  await page.locator("#cad-text-face").dispatchEvent("click");
  await page.locator("#cad-feature-text").fill("Až");
  // Before the drawing has followed the typing.
  await page.locator("#cad-feature-text").press("Enter");
  await expect(toast(page)).toHaveText("Text vygravírován do plochy.");
  await expect(steps(page)).toHaveText(["Kvádr 40 × 40 × 40 mm", "Vyrytý text „Až“"]);

  // The mirror belongs to the box. The cylinder added next becomes the selected part and the box
  // its tool, so joining them has to ask first: the tool is used only in its basic shape.
  await page.locator("#mod-live-mirror").check();
  await add(page, "Válec");
  await page.locator("#cad-boolean").click();
  await press(page, "Provést operaci");
  await expect(page.locator("#confirm-dialog")).toContainText("bez zúžení, živých modifikátorů a zrcadla");
  await press(page, "Pokračovat");
  await expect(toast(page)).toHaveText("Tělesa spojena do jednoho dílu.");
  // The tool is used up by the union unless the person asks to keep it.
  await expect(page.locator("#objects .name")).toHaveCount(1);

  const field = page.locator(".history-field input");
  await steps(page).nth(0).click();
  await field.nth(0).fill("tloustka*2");
  // The cylinder would stay round.
  await expect(field.nth(2)).toHaveValue("tloustka*2");
  // Breaks the link between width and depth, so that only the width follows the parameter from
  // here on: 50 × 40 × 40, not 50 × 40 × 50.
  await field.nth(2).fill("40 mm");
  await press(page, "Přepočítat");
  await expect(toast(page)).toHaveText("Parametr „tloustka“ neexistuje. (tloustka*2)");
  await add(page, "🔢 Parametry");
  // Only the value is typed, since the dialog already has a row for the name that the expression
  // lacked. With 25, tloustka*2 gives a width of 50.
  await page.locator(".param-value").fill("25");
  await press(page, "Uložit a přepočítat");
  await expect(toast(page)).toHaveText("Parametry uloženy.");
  await press(page, "Přepočítat");
  await expect(toast(page)).toHaveText("Krok 1 změněn, díl přepočítán.");
  await add(page, "🔢 Parametry");
  // This time a step depends on the parameter, so saving recomputes the part at once: 30 * 2 = 60.
  await page.locator(".param-value").fill("30");
  await press(page, "Uložit a přepočítat");
  await expect(toast(page)).toHaveText("Přepočítáno dílů: 1.");
  await expect(steps(page).nth(0)).toHaveText("Válec 60 × 40 × 40 mm");
  // One undo takes back the part and the parameter together: the width returns to 50 and the value
  // to 25.
  await page.keyboard.press("Control+z");
  await expect(steps(page).nth(0)).toHaveText("Válec 50 × 40 × 40 mm");
  await add(page, "🔢 Parametry");
  await expect(page.locator(".param-value")).toHaveValue("25");
  // A value typed but not saved outlives the closing of the dialog, yet not the reload below: the
  // stored value is still 25 at the end.
  await page.locator(".param-value").fill("40");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Escape");
  await add(page, "🔢 Parametry");
  await expect(page.locator(".param-value")).toHaveValue("40");

  // Who leaves the page while the parts are computed finds both as they were.
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  // Must come before the reload, which drops the kernel already in memory; the recomputation then
  // has to wait for the file and stays busy.
  await silence(page, "**/*.wasm");
  await page.reload();
  await add(page, "🔢 Parametry");
  await page.locator(".param-value").fill("30");
  await press(page, "Uložit a přepočítat");
  await expect(page.locator("#params-form")).toHaveAttribute("aria-busy");
  // Twice, because a browser may close a dialog at the second Escape even if the page prevented
  // the first.
  for (const _ of [1, 2]) await page.keyboard.press("Escape");
  await expect(page.locator("#params-dialog"), "what is typed there next would be closed with it").toBeVisible();
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  await page.reload();
  // Neither half of the interrupted change was kept: a width of 60 or a stored 30 would mean that
  // part and parameters no longer agree.
  await expect(steps(page).nth(0)).toHaveText("Válec 50 × 40 × 40 mm");
  expect(await storedParameters(page)).toEqual([{ name: "tloustka", value: 25 }]);
});

/**
 * Reads the first stored project straight from the database, so that a value merely shown on the
 * page can't pass for a saved one.
 */
const storedParameters = (page: Page) =>
  page.evaluate(async () => {
    // Without a version number the database opens as it is and no upgrade is started.
    const request = indexedDB.open("nubrix");
    // IndexedDB requests aren't promises. The handler is set in the same task that made the
    // request, so the event can't be missed.
    await new Promise((resolve) => {
      request.onsuccess = resolve;
    });
    const projects = request.result.transaction("projects").objectStore("projects").getAll();
    await new Promise((resolve) => {
      projects.onsuccess = resolve;
    });
    request.result.close();
    return projects.result[0].document.parameters;
  });

test("a face and an edge are picked with a finger, and the edge is rounded after a look at the preview", async ({
  openDevice,
}) => {
  const page = await openDevice({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    storageState: await linkedDevice(inject("app")),
  });
  await makeProject(page, "Box");
  await page.locator("button[data-mobile-panel=create]").tap();
  await page.locator("[data-add=box]").tap();
  // Measures the viewport anew for each tap and aims at the middle of its width, a little below
  // half its height, where the part is expected.
  const tapPart = async () => {
    const view = (await page.locator("#viewport").boundingBox())!;
    await page.touchscreen.tap(view.x + view.width / 2, view.y + view.height * 0.62);
  };
  // The face is tapped while the kernel is still on its way.
  await page.route("**/*.wasm", (route) => tapPart().then(() => route.continue()), { times: 1 });
  await page.locator("button[data-mobile-panel=select]").tap();
  await page.locator("[data-pick-mode=face]").tap();
  await expect(page.locator("#selection-status")).toHaveText("Plocha vybraná · zvol úpravu");

  await page.locator("button[data-mobile-panel=select]").tap();
  await page.locator("[data-pick-mode=edge]").tap();
  // Unlike the face above, the edge is tapped only once the kernel is ready.
  await ready(page);
  await tapPart();
  await page.locator("#cad-fillet").tap();
  await expect(page.locator("#cad-selected-edges")).toContainText("Rozsah: od 0,05 do méně než 40 mm");
  await expect(page.locator("#cad-edge-dialog"), "no keyboard covers the model").toBeFocused();
  // One press closes one thing: the bar below stays.
  await page.keyboard.press("Escape");
  await expect(page.locator("#cad-edge-dialog")).toBeHidden();
  await expect(page.locator("body")).toHaveClass(/workshop-bottom-open/);
  await page.locator("#cad-fillet").tap();
  const status = page.locator("#cad-preview-status");
  // The limit itself is refused: on this 40 mm box the radius must stay below 40, and 5 passes.
  await page.locator("#cad-radius").fill("40");
  await page.locator("#cad-edge-preview").tap();
  await expect(status).toHaveText("Na téhle hraně musí být poloměr menší než 40 mm.");
  await page.locator("#cad-radius").fill("5");
  await page.locator("#cad-edge-preview").tap();
  await expect(status).toContainText("Náhled připravený.");
  await page.locator("#cad-edge-submit").tap();
  await expect(toast(page)).toHaveText("Hrany zaobleny.");
  await expect(steps(page)).toHaveText(["Kvádr 40 × 40 × 40 mm", "Zaoblení 5 mm · 1 hrana"]);
});

test("an exact part with something on one side gets a mirror image with the same on the other", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page, "Kvádr");
  await page.locator("[data-pc-pick=face]").click();
  await ready(page);
  // The upper side.
  await page.locator("#cad-faces").selectOption({ index: 4 });
  await page.locator("#cad-pocket").dispatchEvent("click");
  await page.locator("#cad-feature-width").fill("8");
  // Off centre on purpose: a pocket at 0 would look the same on both parts. Mirrored, the
  // horizontal direction of the upper face changes sign, so 12 becomes -12.
  await page.locator("#cad-feature-u").fill("12");
  await press(page, "Použít skicu");
  await expect(toast(page)).toHaveText("Výřez vytvořen přesným CAD jádrem.");

  await chooseInMenu(page, "Úpravy", "Zrcadlit podle X");
  await expect(toast(page)).toHaveText("Vytvořena zrcadlová kopie podle osy X");
  // The second step is the pocket; its field shows that the copy has an editable history of its
  // own.
  await steps(page).nth(1).click();
  await expect(page.getByLabel("Posun vodorovně (mm)")).toHaveValue("-12");
});

/**
 * Counts the solids that the device has stored, which nothing on the page tells.
 */
const keptSolids = (page: Page) =>
  page.evaluate(async () => {
    const request = indexedDB.open("zelvorn-solids");
    await new Promise((resolve) => {
      request.onsuccess = resolve;
    });
    const count = request.result.transaction("solids").objectStore("solids").count();
    await new Promise((resolve) => {
      count.onsuccess = resolve;
    });
    // An open connection would block the deletion of this database later in the test.
    request.result.close();
    return count.result;
  });

test("without a connection an exact part waits for the kernel, and nothing else does", async ({ page }) => {
  await page.getByRole("button", { name: "Háček na dveře" }).click();
  await expect(page.locator("#project-title")).toHaveText("Ukázka – Háček na dveře");
  // The device keeps the solid in its own time.
  await expect.poll(() => keptSolids(page)).toBe(1);
  // Set only after the solid is stored; from here on the kernel can't be downloaded.
  await page.route("**/*.wasm", (route) => route.abort());
  // What was computed once needs no kernel, until the browser makes room.
  await page.reload();
  await expect(page.locator("#cad-metrics")).toContainText("Objem");
  // Stands for the browser making room: with the stored solid gone, the part needs the kernel
  // again and its failure is reported.
  await page.evaluate(() => indexedDB.deleteDatabase("zelvorn-solids"));
  await page.reload();
  await expect(toast(page)).toHaveText(/^Přesné CAD jádro se nepodařilo stáhnout/);
  // Once the file can be had again, adding a part is enough to get the kernel, without another
  // reload.
  await page.unroute("**/*.wasm");
  await add(page, "Kvádr");
  await ready(page);
});
