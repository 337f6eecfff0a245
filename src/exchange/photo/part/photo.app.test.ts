import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { add, expect, goTo, makeProject, test } from "../../../../tests/app.ts";
import { linkedDevice } from "../../../../tests/linked-device.ts";
import { drawnPhoto, PART } from "./drawn-photo.ts";

/** A place on the photo, which is 4 : 3 and as large as its stage allows, in window pixels. */
async function placeOf(page: Page, [x, y]: readonly [number, number]) {
  const stage = await page.locator("#photo-stage").boundingBox();
  if (!stage) throw new Error("No stage");
  const width = Math.min(stage.width, (stage.height * 4) / 3);
  const height = (width * 3) / 4;
  return [stage.x + (stage.width - width) / 2 + x * width, stage.y + (stage.height - height) / 2 + y * height] as const;
}

async function tap(page: Page, ...points: (readonly [number, number])[]) {
  for (const point of points) await page.mouse.click(...(await placeOf(page, point)));
}

async function drag(page: Page, from: readonly [number, number], to: readonly [number, number]) {
  await page.mouse.move(...(await placeOf(page, from)));
  await page.mouse.down();
  await page.mouse.move(...(await placeOf(page, to)), { steps: 3 });
  await page.mouse.up();
}

const openPhotoScreen = async (page: Page) => {
  await goTo(page, "photo");
  await expect(page.locator("#photo-content")).toBeVisible();
};
const next = (page: Page) => page.locator("#photo-next").click();

test("a photographed part is traced, measured and made; the draft outlives a restart and updates its part", async ({
  page,
}) => {
  await makeProject(page, "Držák");
  await add(page, "◎ Díl z fotky");
  await expect(page.locator("#photo-next")).toBeDisabled();
  await page.setInputFiles("#photo-gallery", await drawnPhoto(page));
  await expect(page.locator("#toast")).toHaveText("Fotka je připravená. Pokračuj výběrem obrysu.");
  // It may be gone already.
  const message = await page.locator("#toast").evaluate((toast: HTMLElement) => {
    toast.hidden = false;
    return toast.getBoundingClientRect().bottom;
  });
  const stage = await page.locator("#photo-stage").boundingBox();
  expect(message, "no corner of the photo is covered").toBeLessThan(stage!.y);
  await page.locator("#photo-next").dblclick();
  await expect(page.locator("[data-photo-step='2']")).toHaveAttribute("aria-current", "step");

  await page.locator("#photo-outline-open").click();
  await page.getByRole("button", { name: "Obkreslit ručně" }).click();
  await tap(page, ...PART.slice(0, 5), [0.4, 0.9]);
  const status = page.locator("#photo-outline-status");
  await expect(status).toHaveText("6 bodů · uzavřený obrys");
  await drag(page, [0.4, 0.9], PART[5]);

  await next(page);
  await page.locator("#photo-calibrate").click();
  await tap(page, PART[0], PART[1]);
  await page.locator("#photo-known").fill("80");
  await page.locator("#photo-calibration-apply").click();
  await expect(page.locator("#photo-scale-status")).toContainText("Měřítko dopočteno ze vzdálenosti 80 mm.");
  const width = page.locator("#photo-width");
  expect(Number(await width.inputValue())).toBeCloseTo(80, 0);
  expect(Number(await page.locator("#photo-depth").inputValue())).toBeCloseTo(60, 0);
  await width.fill("80");
  await page.locator("#photo-depth").fill("60");
  await page.locator("#photo-height").fill("5");
  await page.locator("#photo-add-hole").click();
  await page.getByLabel("Otvor 1 X (mm)").fill("30");
  await expect(page.locator("#photo-status")).toHaveText("Otvor musí ležet uvnitř obrysu s okrajem nejméně 0,1 mm.");
  await page.getByLabel("Otvor 1 Z (mm)").fill("-15");
  await expect(page.locator("#photo-holes [inputmode]"), "an iPhone has a minus for the others").toHaveCount(1);
  await next(page);
  await expect(page.locator("#photo-model-summary")).toContainText("80.00 × 5.00 × 60.00 mm");
  await next(page);
  await expect(page.locator("#objects .name")).toHaveText(["Díl z fotografie"]);
  await expect(page.locator("#toast")).toContainText("Díl vložený do editoru.");
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");

  await page.reload();
  await openPhotoScreen(page);
  await expect(page.locator("[data-photo-step='3']")).toHaveAttribute("aria-current", "step");
  await page.locator("#photo-height").fill("8");
  await next(page);
  await expect(page.locator("#photo-next")).toHaveText("Aktualizovat díl →");
  await next(page);
  await expect(page.locator("#toast")).toContainText("Díl byl aktualizován.");
  await expect(page.locator("#objects .name")).toHaveText(["Díl z fotografie"]);
});

test("the outline is found on the photo, and taken over when the person says so", async ({ page }) => {
  // The search waits for its script, or it might be over before it is stopped.
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  await page.route("**/contour-worker-*.js", (route) => arrival.then(() => route.continue()));
  await makeProject(page, "Úhelník");
  await openPhotoScreen(page);
  await page.setInputFiles("#photo-gallery", await drawnPhoto(page));
  await next(page);
  const found = page.locator("#photo-auto-confirm");
  const say = page.locator("#photo-auto-status");
  await page.locator("#photo-auto-open").click();
  await page.keyboard.press("Escape");
  await expect(page.locator("#photo-auto-panel")).toBeHidden();

  await page.locator("#photo-auto-open").click();
  await page.locator("#photo-auto-detect").click();
  await page.locator("#photo-auto-stop").click();
  await expect(say).toHaveText("Výpočet zastaven. Projekt se nezměnil.");
  arrive();
  await drag(page, [0.11, 0.16], [0.15, 0.18]);
  await expect(say).toHaveText("Oblast změněna. Znovu zvol Najít obrys.");
  await page.locator("#photo-auto-detect").click();
  await expect(found).toBeEnabled();
  await page.locator("#photo-mark-background").click();
  // The shadow of the part.
  await drag(page, [0.76, 0.3], [0.76, 0.5]);
  await drag(page, [0.74, 0.513], [0.53, 0.513]);
  await drag(page, [0.51, 0.53], [0.51, 0.76]);
  await drag(page, [0.3, 0.763], [0.49, 0.763]);
  await expect(found).toBeDisabled();
  await page.locator("#photo-auto-refine").click();
  await expect(found).toBeEnabled();
  await found.click();
  await expect(page.locator("#photo-outline-open")).toHaveText("Obrys: ruční obkreslení · upravit");

  await next(page);
  await page.locator("#photo-calibrate").click();
  await tap(page, PART[0], PART[1]);
  await page.locator("#photo-known").fill("80");
  await page.locator("#photo-known").press("Enter");
  const size = async (name: string) => Number(await page.locator(`#photo-${name}`).inputValue());
  expect(Math.abs((await size("width")) - 80)).toBeLessThan(2);
  expect(Math.abs((await size("depth")) - 60)).toBeLessThan(2);
});

test("a browser that hides what was drawn spoils no photo", async ({ page }) => {
  await makeProject(page, "Kryt");
  await openPhotoScreen(page);
  await page.setInputFiles("#photo-gallery", await drawnPhoto(page));
  await expect(page.locator("#photo-next")).toBeEnabled();
  await page.evaluate(() => {
    CanvasRenderingContext2D.prototype.getImageData = (_x: number, _y: number, width: number, height: number) =>
      new ImageData(width, height);
  });
  await page.locator("#photo-rotate").click();
  await expect(page.locator("#toast")).toContainText("ochraně soukromí");
});

test("on a phone a second finger zooms, and takes back what the first one moved", async ({ openDevice }) => {
  const page = await openDevice({
    storageState: await linkedDevice(inject("app")),
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
  });
  await makeProject(page, "Kryt");
  await openPhotoScreen(page);
  await page.setInputFiles("#photo-gallery", await drawnPhoto(page));
  await next(page);
  const fingers = await page.context().newCDPSession(page);
  const touch = async (type: "touchStart" | "touchMove" | "touchEnd", ...points: (readonly [number, number])[]) => {
    const places = await Promise.all(points.map((point) => placeOf(page, point)));
    await fingers.send("Input.dispatchTouchEvent", { type, touchPoints: places.map(([x, y], id) => ({ x, y, id })) });
  };
  const depth = page.locator("#photo-depth");
  const measure = async () => {
    await next(page);
    await page.locator("#photo-calibrate").click();
    for (const point of [
      [0.1, 0.5],
      [0.9, 0.5],
    ] as const) {
      await touch("touchStart", point);
      await touch("touchEnd");
    }
    await page.locator("#photo-known").fill("80");
    await page.locator("#photo-calibration-apply").click();
    return Number(await depth.inputValue());
  };

  await touch("touchStart", [0.15, 0.2]);
  await touch("touchMove", [0.15, 0.5]);
  await touch("touchStart", [0.15, 0.5], [0.5, 0.5]);
  await touch("touchMove", [0.15, 0.5], [0.85, 0.5]);
  await expect(page.locator("#photo-zoom")).toHaveText("200 %");
  await touch("touchEnd");
  // The starting outline is 0.6 of the photo's height, which is 75 mm.
  expect(await measure()).toBeCloseTo(45, 0);

  await page.locator("#photo-prev").click();
  await touch("touchStart", [0.15, 0.2]);
  await touch("touchMove", [0.15, 0.4]);
  await touch("touchEnd");
  await next(page);
  await expect(depth).toHaveValue(/^(29|30|31)/);
});
