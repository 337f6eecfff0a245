/*
 * Drives the guide in a real browser, from the menu or the home screen to the article that is
 * looked for. The first test goes through categories, search and the way out to another screen,
 * the second through the player of the demonstrations, the third through the search in English.
 * The numbers of cards are those of the present articles, so a new article changes them.
 */
import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { chooseInMenu, expect, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

const cards = (page: Page) => page.locator(".wiki-card");

test("the guide is found by its words, speaks to mouse or finger, and leads to what it explains", async ({ page }) => {
  await chooseInMenu(page, "Nápověda", "Průvodce a Wiki");
  await expect(cards(page)).toHaveCount(10);
  await expect(page.locator(".wiki-details[open]")).toHaveCount(1);
  await page.getByRole("tab", { name: "Myš & Zkratky" }).click();
  await expect(cards(page)).toHaveCount(1);
  // `press` gives "Vše" the focus without a click; the arrow then has to end on the tab of the
  // keys, with its one card.
  await page.getByRole("tab", { name: "Vše" }).press("ArrowRight");
  await expect(page.getByRole("tab", { name: "Myš & Zkratky" })).toBeFocused();
  await expect(cards(page)).toHaveCount(1);

  // The category of a PC's keys is not there on a phone.
  await page.setViewportSize({ width: 390, height: 800 });
  // The chosen category has gone with the width, so the guide has to fall back to all the articles
  // of a phone.
  await expect(cards(page)).toHaveCount(9);
  await expect(cards(page).first()).toHaveAttribute("data-wiki-id", "quickstart");
  const search = page.getByLabel("Hledat ve Zelvorn Wiki");
  // Typed without accents. The article on keys is not offered on a phone, so nothing may be found.
  await search.fill("klavesy ctrl+z");
  await expect(page.locator("#wiki-empty")).toBeVisible();
  await search.fill("SEMAFOR skladu");
  await expect(cards(page)).toHaveCount(1);
  await page.getByRole("button", { name: "Otevřít Sklad a Tisk" }).click();
  await expect(page.locator("[data-print-tab=spools]")).toHaveAttribute("aria-selected", "true");
});

test("a demonstration can be stopped, and another one begins to play", async ({ page }) => {
  await page.locator("#home-wiki").click();
  const stage = page.locator("[data-wiki-id=workshop-gizmo] .wiki-stage");
  // The different states of all animations in the drawing. Exactly one "running" therefore also
  // proves that there are some and that none stands still; a drawing without any would give an
  // empty list.
  const states = () =>
    stage
      .locator(".wiki-stage-viewport")
      .evaluate((drawing) => [...new Set(drawing.getAnimations({ subtree: true }).map(({ playState }) => playState))]);
  await expect.poll(states).toEqual(["running"]);
  await stage.getByLabel("Pozastavit nebo spustit animaci").click();
  await expect.poll(states).toEqual(["paused"]);
  // Choosing another tab while paused has to lift the pause, too.
  await stage.getByRole("tab", { name: "ViewCube" }).click();
  await expect(stage.locator(".wiki-demo-caption")).toHaveText(/^Klikni na horní stěnu kostky/);
  await expect.poll(states).toEqual(["running"]);
});

test("in English the guide is found by English words, too", async ({ openDevice }) => {
  const page = await openDevice({ locale: "en-GB", storageState: await linkedDevice(inject("app")) });
  await page.locator("#home-wiki").click();
  await expect(page.locator("#wiki-title + p")).toContainText("explained step by step");
  await page.getByLabel("Search the Zelvorn Wiki").fill("purple");
  await expect(cards(page)).toHaveCount(1);
  await expect(cards(page)).toContainText("Overhangs, layers and G-code");
});
