/*
 * Drives the cards for modifiers, hollowing, material and painting in a real page, each test in a
 * project of its own with one added part. The first test goes from live modifiers to a permanent
 * mesh and on to a shell, so its steps build on each other. The second reads colours from a
 * picture of the 3D view, since a painted face leaves no trace in the page's elements. Steps whose
 * result may take a while are retried or polled rather than checked once.
 */
import type { Page } from "@playwright/test";
import { add, chooseInMenu, expect, makeProject, test } from "../../../tests/app.ts";

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

/** Lets a slider go at this value. */
const slide = (page: Page, id: string, value: number) =>
  page.locator(id).evaluate((slider, to) => {
    // Setting a value by script fires no events, so both are sent by hand: input as during a drag,
    // change as when the slider is let go.
    (slider as HTMLInputElement).value = String(to);
    slider.dispatchEvent(new Event("input", { bubbles: true }));
    slider.dispatchEvent(new Event("change", { bubbles: true }));
  }, value);

// The order matters: undo must take back the row of copies but leave the twist, as the button that
// makes it permanent works only while a live modifier is left.
test("a part is twisted live, then for good, and hollowed", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page);
  await slide(page, "#mod-twist", 90);
  await expect(page.locator("#mod-twist-val")).toHaveText("90°");
  await expect(page.locator("#mod-live-note")).toContainText("počítají živě");
  await page.locator("#mod-array-count").fill("3");
  await page.locator("#mod-array-count").press("Enter");
  // Only the count was typed; the distance is filled in by the app, and undo below takes both back
  // in one step.
  await expect(page.locator("#mod-array-dx")).toHaveValue("48");
  await chooseInMenu(page, "Úpravy", "Zpět");
  await expect(page.locator("#mod-array-count")).toHaveValue("1");
  await press(page, "✓ Použít natrvalo");
  await expect(page.locator("#mesh-info")).toContainText("STL síť");
  await expect(page.locator("#mod-live-reset")).toBeDisabled();

  // A wall that is too thick is refused with a message and leaves the part as it was, so the same
  // part can be hollowed with 3 right after.
  await page.locator("#mod-shell-wall").fill("19.9");
  await press(page, "⬚ Dutý plášť (Shell)");
  await expect(page.locator("#toast")).toHaveText("Stěna je příliš silná vůči rozměrům dílu.");
  await page.locator("#mod-shell-wall").fill("3");
  await press(page, "⬚ Dutý plášť (Shell)");
  await expect(page.locator("#objects .name")).toHaveText("Kvádr 1 (plášť)");

  await slide(page, "#mat-metalness", 60);
  await expect(page.locator("#mat-metalness-val")).toHaveText("60 %");
  // Still the usual 0.34 of a part without its own roughness: setting the metalness leaves the
  // other properties alone.
  await expect(page.locator("#mat-roughness-val")).toHaveText("34 %");
});

/** Whether the 3D view shows pure red at this point. */
const isRed = (page: Page, at: { x: number; y: number }) =>
  page.evaluate(async ({ x, y }) => {
    // The listener writes the picture into this object while dispatchEvent is still running, which
    // is why it can be read on the next line without waiting.
    const request: { image?: string } = {};
    document.dispatchEvent(new CustomEvent("trelmo:screenshot", { detail: request }));
    const picture = new Image();
    picture.src = request.image ?? "";
    await picture.decode();
    // A weak machine draws fewer pixels than it shows.
    const scale = picture.width / document.querySelector("#viewport canvas")!.clientWidth;
    const canvas = new OffscreenCanvas(picture.width, picture.height);
    const pen = canvas.getContext("2d")!;
    pen.drawImage(picture, 0, 0);
    // The point is given in pixels of the page and has to be scaled to the picture. With a canvas
    // 1200 wide and a picture of 600 the scale is 0.5, so x 400 is read at 200.
    const [red = 0, green = 0, blue = 0] = pen.getImageData(x * scale, y * scale, 1, 1).data;
    // Light and shade change the colour on screen, so a strong red with little green and blue is
    // enough.
    return red > 150 && green < 80 && blue < 80;
  }, at);

test("one side of an exact part is painted, and stays so after a restart", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page);
  const [top, front] = [
    { x: 400, y: 250 },
    { x: 300, y: 500 },
  ];
  await page.locator("#paint-color").fill("#ff0000");
  await press(page, "Zapnout malování ploch");
  await expect(page.locator("#gizmo-bar")).toHaveAttribute("hidden");
  await expect(page.locator("#cad-metrics"), "the kernel knows the faces").toContainText("6 ploch");
  // Clicks and looks again until the face is red. A repeated click paints the same face in the
  // same colour, so extra tries do not spoil the result.
  await expect(async () => {
    await page.locator("#viewport canvas").click({ position: top });
    expect(await isRed(page, top)).toBe(true);
  }).toPass();
  // The front has to stay unpainted, or the whole part would have been coloured instead of one
  // side.
  expect(await isRed(page, front)).toBe(false);
  await press(page, "Ukončit malování");
  await expect(page.locator("#gizmo-bar")).not.toHaveAttribute("hidden");

  // Waits until the page says it has saved; a reload before that could lose the paint and fail for
  // the wrong reason.
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  await page.reload();
  await expect(page.locator("#viewport canvas")).toBeVisible();
  await expect.poll(() => isRed(page, top)).toBe(true);
  await press(page, "Sjednotit barvu tělesa");
  await expect.poll(() => isRed(page, top)).toBe(false);
});
