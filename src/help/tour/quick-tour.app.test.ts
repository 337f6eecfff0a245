/*
 * Drives the app in a real browser to check the video tour from its first offer to its dismissal,
 * and then its layout on touch screens. Both tests open a linked device and load the app through
 * startAgain, which returns once the wanted screen is visible. The first test depends on its
 * order, because each start builds on what the previous closing left in local storage. The second
 * opens the tour through the window object, so it needs no offer at all.
 */
import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { expect, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

const tour = (page: Page) => page.locator("#trelmo-quick-tour");

/** Starts the app as a person's browser does. */
async function startAgain(page: Page, screen = "projects") {
  // The random query makes each address a new one. With only the hash changed, the browser would
  // stay in the same document and the app wouldn't start again.
  await page.goto(`/?${Math.random()}#${screen}`);
  await expect(page.locator(`#${screen}-screen`)).toBeVisible();
}

test("the video plays by itself until somebody has seen enough of it", async ({ openDevice }) => {
  const page = await openDevice({
    viewport: { width: 390, height: 844 },
    storageState: await linkedDevice(inject("app")),
  });
  // The tour isn't offered to an automated browser, so the flag is hidden. The script has to be
  // registered before the page loads, and it runs again on every later load.
  await page.addInitScript(() => Object.defineProperty(navigator, "webdriver", { value: false }));
  await startAgain(page);
  await expect(tour(page)).toBeVisible();
  // The lookahead rejects 0:00, so this passes only once at least a whole second has been played.
  await expect(page.locator(".kx-tour-timer")).toHaveText(/^0:(?!00)\d\d \/ 0:\d\d$/);
  const said = () =>
    tour(page)
      .locator("video")
      .evaluate((video: HTMLVideoElement) =>
        Array.from(video.textTracks, ({ language, mode, cues }) => [
          language,
          mode,
          (cues?.[0] as VTTCue | undefined)?.text,
        ]),
      );
  // A disabled track gives null for its cues, hence the undefined text for English.
  await expect.poll(said).toEqual([
    ["cs", "showing", "Založ projekt"],
    ["en", "disabled", undefined],
  ]);
  // Closing with the box unticked clears the remembered answer, so the next start must offer the
  // tour again.
  await page.getByLabel("Příště už neukazovat").uncheck();
  await page.keyboard.press("Escape");
  await expect(tour(page)).toBeHidden();

  await startAgain(page);
  await page.getByRole("button", { name: "Jdu tvořit!" }).click();
  // Remembered a moment after the dialog is gone.
  await expect.poll(() => page.evaluate(() => Object.values(localStorage).includes("done"))).toBe(true);
  // With the clock under control, 1000 ms pass for certain. That is beyond the 450 ms delay of the
  // offer, so a hidden tour means it was not offered rather than not offered yet.
  await page.clock.install();
  await startAgain(page);
  await page.clock.runFor(1000);
  await expect(tour(page)).toBeHidden();
  await page.locator("#home-wiki").click();
  await page.getByRole("button", { name: "30s video tutoriál" }).click();
  await expect(tour(page)).toBeVisible();
});

test("the film's own captions and buttons are whole, however the device is held", async ({ openDevice }) => {
  const page = await openDevice({
    hasTouch: true,
    isMobile: true,
    locale: "en-GB",
    storageState: await linkedDevice(inject("app")),
  });
  await startAgain(page);
  await page.evaluate(() => window.ZelvornTour?.open());
  for (const [width, height] of [
    [360, 640],
    [820, 1180],
    [844, 390],
  ] as const) {
    await page.setViewportSize({ width, height });
    // What lies over its lower edge would be hit there.
    const isWhole = () =>
      tour(page)
        .locator("video")
        .evaluate((video) => {
          // Probes a point 30 px from the left edge and 3 px above the bottom; anything covering
          // the video there, or a video reaching off the screen, gives another element or null.
          const { left, bottom } = video.getBoundingClientRect();
          return document.elementFromPoint(left + 30, bottom - 3) === video;
        });
    await expect.poll(isWhole, `${width} px`).toBe(true);
  }
});
