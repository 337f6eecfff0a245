/*
 * Drives the slicer dialog through the running page, from a new project with a block to the saved
 * G-code, the stopped or failed run and the figures that other dialogs take over. Each test makes
 * its own project, and two put a printer into localStorage before they open a dialog. The steps
 * build on each other: a later check often compares with the result that an earlier slicing left
 * on the page.
 */
import { readFile } from "node:fs/promises";
import type { Download, Route } from "@playwright/test";
import { add, expect, makeProject, test } from "../../../tests/app.ts";

test("a part is sliced, looked through and saved", async ({ page }) => {
  await makeProject(page, "Stojan");
  await add(page);
  await add(page, "Koule");
  await page.evaluate(() => {
    // The bed is 30 mm wide so that the block sticks out: the warning has to show in the export
    // dialog and again among the slicer's checks.
    const printer = { name: "Malá", bedX: 30, bedY: 120, bedZ: 120 };
    localStorage.setItem("trelmo-active-printer", JSON.stringify(printer));
  });
  await page.locator("#header-export").click();
  await page.getByLabel("Exportovat").selectOption("Kvádr 1");
  await expect(page.locator("#export-bed-fit")).toHaveText(/^⚠ Přesahuje podložku Malá/);
  await page.getByRole("button", { name: "Offline Slicer" }).click();

  const label = page.locator("#slicer-layer-label");
  await expect(page.locator("#toast")).toHaveText(/^Naslicováno: 200 vrstev · [\d.]+ g · \d+m$/);
  await expect(page.locator("#slicer-printer-info")).toHaveText("Tiskárna: Malá (30×120×120 mm)");
  await expect(page.locator("#slicer-checks li").first()).toHaveText(/^⚠ Přesahuje podložku Malá/);
  // The preview opens on layer 101 of 200. Its Z is the top of that layer: 101 × 0.2 mm = 20.20
  // mm.
  await expect(label).toHaveText("101 / 200 (Z = 20.20 mm)");
  await page.getByLabel("Náhled vrstvy").press("Home");
  await expect(label).toHaveText("1 / 200 (Z = 0.20 mm)");
  const drawn = await page.locator("#slicer-canvas").evaluate((canvas: HTMLCanvasElement) => {
    const { data } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
    // Each pixel has four bytes, and the slice drops the fourth, the opacity. One pixel of exactly
    // this colour is enough, so blended edges don't matter.
    return new Set(Array.from({ length: data.length / 4 }, (_, i) => data.slice(4 * i, 4 * i + 3).join(" "))).has(
      "45 212 191",
    );
  });
  expect(drawn).toBe(true);

  // What is saved has the settings that stand beside it.
  await page.locator("#slicer-layer").selectOption("0,28 mm (rychlá)");
  // The block is 40 mm high (200 × 0.2 mm). 40 / 0.28 is 142.86, and the begun layer counts, so
  // 143.
  await expect(page.locator("#slicer-layers")).toHaveText("143 vrstev");
  const files: Download[] = [];
  page.on("download", (file) => files.push(file));
  // The wait starts before the double click, or the download could come before anyone listens. The
  // listener above counts the files of both clicks.
  const [file] = await Promise.all([page.waitForEvent("download"), page.dblclick("#slicer-download")]);
  expect(file.suggestedFilename()).toBe("Kvádr-1.gcode");
  expect(await readFile(await file.path(), "utf8")).toContain("; model = Kvádr 1\n; printer_model = Malá\n");

  expect(files, "of a double click").toHaveLength(1);

  // Read after the change to 0.28 mm, so the price form must get the weight of the latest slicing.
  // The number stands before the space, the unit after it.
  const [weight] = (await page.locator("#slicer-grams").innerText()).split(" ");
  await page.getByRole("button", { name: "Spočítat cenu" }).click();
  const calculator = page.locator("#print-form");
  await expect(calculator.locator("[name=job]")).toHaveValue("Kvádr 1");
  await expect(calculator.locator("[name=amount]")).toHaveValue(weight!);
});

test("slicing shows how far it is and can be stopped; then the last result is there again", async ({ page }) => {
  await makeProject(page, "Stojan");
  await add(page);
  await page.locator("#header-print").click();
  await page.evaluate(() => {
    const printer = { name: "Rychlá", bedX: 250, bedY: 250, bedZ: 250, speed: 250 };
    localStorage.setItem("trelmo-active-printer", JSON.stringify(printer));
  });
  await page.locator("#print-material").selectOption("ASA");
  await page.getByRole("button", { name: "Offline slicer (G-code)" }).click();
  await expect(page.locator("#slicer-material")).toHaveValue("ASA");
  // The printer is stored with a speed of 250, but the field has to show 200.
  await expect(page.locator("#slicer-speed")).toHaveValue("200");
  const run = page.getByRole("button", { name: "Naslicovat vrstvy" });
  const layers = page.locator("#slicer-layers");
  await expect(layers).toHaveText("200 vrstev");

  // The slicer waits for its library.
  const waiting: Route[] = [];
  // The requests are kept and neither answered nor refused, so slicing hangs at its library for as
  // long as the test needs. `void` keeps the number that push returns from becoming the handler's
  // result.
  await page.route("**/*.wasm", (route) => void waiting.push(route));
  const material = page.locator("#slicer-material");
  const download = page.locator("#slicer-download");
  await material.selectOption("TPU");
  await expect(page.getByText("Slicuji vrstvy…")).toBeVisible();
  await expect(download).toBeDisabled();
  await page.getByRole("button", { name: "Zastavit" }).click();
  await expect(run).toBeEnabled();
  // Stopping brings back the settings of the result that is still there: ASA, not the TPU just
  // chosen. It doesn't count as an error either.
  await expect(material).toHaveValue("ASA");
  await expect(download).toBeEnabled();
  await expect(page.locator("#slicer-error")).toBeEmpty();

  await run.click();
  await expect(page.getByText("Slicuji vrstvy…")).toBeVisible();
  // Playwright asks the route added last first, so requests from here on fail at once. Those
  // already held need their own abort.
  await page.route("**/*.wasm", (route) => route.abort());
  // The request of the stopped run may be gone already, and aborting it would then throw: that
  // must not fail the test.
  for (const route of waiting) await route.abort().catch(() => {});
  await expect(page.locator("#slicer-error")).toHaveText(/se nepodařilo načíst\. Zkontroluj připojení/);
  await expect(layers).toHaveText("200 vrstev");
  await expect(download).toBeEnabled();
});

test("once there is G-code, the print dialog and the price take their time from it", async ({ page }) => {
  await makeProject(page, "Stojan");
  await add(page);
  const print = page.locator("#header-print");
  const estimate = page.locator("#print-estimate");
  await print.click();
  await expect(estimate).toHaveText(/^Odhad: .* Platí pro běžný slicer/);
  await page.getByRole("button", { name: "Offline slicer (G-code)" }).click();
  await expect(page.locator("#slicer-layers")).toHaveText("200 vrstev");
  // parseInt takes the leading digits, so "25m" gives 25, and the same number has to turn up in
  // both other dialogs.
  const minutes = Number.parseInt(await page.locator("#slicer-time").innerText(), 10);
  await page.keyboard.press("Escape");
  await print.click();
  await expect(estimate).toContainText(`Podle G-code: ${minutes}m · `);
  await page.getByRole("button", { name: "💰 Cenová nabídka z tohoto modelu" }).click();
  await expect(page.locator("#wizard-status")).toHaveText(`Podle naslicovaného modelu: ${minutes} min tisku.`);
  await expect(page.locator("#wizard-parts")).toContainText("Kvádr");
  await page.keyboard.press("Escape");

  // Another model is another print.
  await add(page, "Koule");
  // The ball changes the scene, so the time from the G-code no longer holds and the dialog goes
  // back to its estimate.
  await print.click();
  await expect(estimate).toHaveText(/^Odhad: /);
});
