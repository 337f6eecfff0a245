import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { add, chooseInMenu, expect, makeProject, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

const progress = (page: Page) => page.locator(".lesson-head span");

/** Whether the lesson's card doesn't lie over it. */
async function isFree(page: Page, named: string): Promise<boolean> {
  const [card, tool] = [await page.locator("#lesson-panel").boundingBox(), await page.locator(named).boundingBox()];
  const isBeside = card!.x + card!.width <= tool!.x || tool!.x + tool!.width <= card!.x;
  return isBeside || card!.y + card!.height <= tool!.y || tool!.y + tool!.height <= card!.y;
}

test("a finger makes a box by the lesson, which ticks every step off by itself, in English too", async ({
  openDevice,
}) => {
  const page = await openDevice({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    locale: "en-GB",
    storageState: await linkedDevice(inject("app")),
  });
  await page.getByRole("button", { name: "Lessons for beginners" }).tap();
  await page.getByRole("button", { name: "Box with 2 mm walls 4 steps · 2 min" }).tap();
  await expect(progress(page)).toHaveText("step 1 / 4");
  await page.locator("[data-new-project]").first().tap();
  await page.locator("#project-name-input").fill("Box");
  await page.locator("#name-submit").tap();
  await expect(progress(page)).toHaveText("step 2 / 4");

  // The panel leaves free what it speaks of.
  await page.locator("#mobile-toolbar").getByText("Add").tap();
  await page.locator("#mobile-sheet").getByRole("button", { name: "Box", exact: true }).tap();
  await expect(progress(page)).toHaveText("step 3 / 4");
  await page.locator("#mobile-toolbar").getByText("Select").tap();
  await page.locator("#mobile-sheet").getByText("Face", { exact: true }).tap();
  await page.locator("#mobile-toolbar").getByText("Select").tap();
  await page.locator("#cad-faces").selectOption({ index: 4 });
  await expect(progress(page)).toHaveText("step 4 / 4");
  await page.locator("#context-face-shell").tap();
  await page.locator("dialog[open] footer .primary").tap();
  await expect(page.locator("#toast")).toContainText("You have finished the lesson “Box with 2 mm walls”!");
  await expect(progress(page)).toHaveText("done");
  // The film needs all of its dialog.
  await page.evaluate(() => window.ZelvornTour?.open());
  expect((await page.locator("#trelmo-quick-tour video").boundingBox())!.height).toBeGreaterThan(400);
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Close lesson" }).tap();
  await expect(page.locator("#lesson-panel")).toBeHidden();
});

test("a lesson begins where the open project stands, and its steps can be skipped", async ({ page }) => {
  await makeProject(page, "Háček");
  await add(page);
  await page.getByLabel("Výška Y").first().fill("60");
  await page.keyboard.press("Enter");
  await chooseInMenu(page, "Nápověda", "Lekce krok za krokem…");
  await page.getByRole("button", { name: "Háček na zeď" }).click();
  await expect(progress(page)).toHaveText("krok 4 / 5");
  for (let step = 0; step < 2; step++) await page.getByRole("button", { name: "Přeskočit krok" }).click();
  await expect(progress(page)).toHaveText("hotovo");
  await expect(page.locator("#toast")).not.toContainText("Lekce");

  // The lesson goes along into the dialog to which it leads.
  await chooseInMenu(page, "Nápověda", "Lekce krok za krokem…");
  await page.getByRole("button", { name: "Váza otočením profilu" }).click();
  await page.setViewportSize({ width: 1024, height: 600 });
  await page.locator("#pc-add-toggle").click();
  expect(await isFree(page, "#revolve-open")).toBe(true);
  await page.locator("#revolve-open").click();
  const sketcher = page.locator("#poly-sketch-dialog");
  await expect(sketcher).toContainText("Naklikej půlku obrysu vázy");
  await sketcher.getByRole("button", { name: "Přeskočit krok" }).click();
  await expect(sketcher).toContainText("Vytvoř vázu");
  await page.keyboard.press("Escape");
  await expect(progress(page)).toHaveText("krok 4 / 4");
});

/** Where a page knows of no anchors, as in Safari up to 18. */
const withoutAnchors = (page: Page) =>
  page.route("**/*.css", async (route) => {
    const answer = await route.fetch();
    await route.fulfill({ response: answer, body: (await answer.text()).replace(/anchor(?=-name|\()/g, "x-anchor") });
  });

test("the lesson's card leaves free what it names, however the device is held", async ({ openDevice }) => {
  for (const hasAnchors of [true, false]) {
    const page = await openDevice({
      viewport: { width: 820, height: 1180 },
      hasTouch: true,
      isMobile: true,
      storageState: await linkedDevice(inject("app")),
    });
    if (!hasAnchors) await withoutAnchors(page);
    await page.reload();
    await page.getByRole("button", { name: "Lekce pro začátečníky" }).tap();
    await page.getByRole("button", { name: "Háček na zeď" }).tap();
    await makeProject(page, "Háček");
    await page.locator("button[data-mobile-panel=create]").tap();
    await page.locator("[data-add=box]").tap();
    await expect(progress(page)).toHaveText("krok 3 / 5");
    // A small phone, also held across.
    await page.locator("#workshop-left-toggle").tap();
    for (const [width, height] of [
      [375, 553],
      [568, 320],
    ] as const) {
      await page.setViewportSize({ width, height });
      expect(await isFree(page, "#context-transform-size"), `${width} px, anchors: ${hasAnchors}`).toBe(true);
      expect((await page.locator("#lesson-panel").boundingBox())!.y).toBeGreaterThan(0);
    }
    const sizes = [
      [390, 844],
      [820, 1180],
      [1024, 1366],
      [844, 390],
    ] as const;
    await page.locator("button[data-mobile-panel=select]").tap();
    await page.locator("[data-pick-mode=face]").tap();
    for (const [width, height] of sizes) {
      await page.setViewportSize({ width, height });
      expect(await isFree(page, "#context-actions"), `${width} px, anchors: ${hasAnchors}`).toBe(true);
    }
    await page.locator("button[data-mobile-panel=select]").tap();
    for (const [width, height] of sizes) {
      await page.setViewportSize({ width, height });
      expect(await isFree(page, "#mobile-sheet"), `${width} px, anchors: ${hasAnchors}`).toBe(true);
    }
  }
});
