import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { add, expect, goTo, makeProject, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

const toast = (page: Page) => page.locator("#toast");
const lastTime = (page: Page) => page.locator(".last-time");

test("each press makes a file, a double click only one, and neither reaches the model behind the dialog", async ({
  page,
}) => {
  const files: string[] = [];
  page.on("download", (file) => files.push(file.suggestedFilename()));
  await makeProject(page, "Krabička");
  await add(page);
  const openExport = () => page.locator("#header-export").click();
  for (const _ of [1, 2]) {
    await openExport();
    await page.locator("#export").click();
  }
  await expect.poll(() => files).toHaveLength(2);
  await openExport();
  await page.locator("#export").dblclick();
  await expect(page.locator("#export-dialog")).toBeHidden();
  await expect(page.locator("#objects .object")).toHaveAttribute("aria-pressed", "true");
  await openExport();
  await page.locator("#export-3mf").click();
  await expect.poll(() => files.at(-1)).toMatch(/3mf$/);
  expect(files).toHaveLength(4);
});

test("finished work doesn't come back, also when its dialog was left before it was finished", async ({ page }) => {
  await goTo(page, "designer");
  const amount = page.locator("#qr-amount");
  const openPayment = async () => {
    await page.locator("#designer-qr-open").click();
    await page.locator("#designer-qr-dialog").getByRole("tab", { name: "QR Platba" }).click();
  };
  await openPayment();
  await page.locator("#designer-qr-dialog [name=iban]").fill("19-2000145399/0800");
  await amount.fill("1250.5");
  await page.locator("#designer-qr-dialog [name=vs]").fill("20260012");
  await Promise.all([page.waitForEvent("download"), page.locator("#qr-png").click()]);
  await page.keyboard.press("Escape");
  await openPayment();
  await expect(amount).toHaveValue("");
  await page.keyboard.press("Escape");

  await makeProject(page, "Trychtýř");
  let letGo = () => {};
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await page.route("**/*.wasm", (route) => held.then(() => route.continue()));
  await add(page, "🔺 Přechod (loft)");
  for (const group of ["#loft-bottom", "#loft-top"]) await page.locator(`${group} [name=w]`).fill("33.5");
  await page.locator("#loft-height").fill("12.25");
  await page.locator("#loft-go").click();
  await page.locator("#loft-height").press("5");
  await expect(page.locator("#loft-height"), "it would be lost with what was sent").toHaveValue("12.25");
  await page.keyboard.press("Escape");
  letGo();
  await expect(toast(page)).toHaveText("Přechod vytvořen.");
  await add(page, "🔺 Přechod (loft)");
  await expect(page.locator("#loft-height")).toBeVisible();
  await expect(lastTime(page)).toHaveCount(0);
});

test("what is made late ends the typing that it was made of, and no other", async ({ page }) => {
  await goTo(page, "designer");
  const type = async (texts: Record<string, string>) => {
    for (const [field, text] of Object.entries(texts)) await page.locator(field).fill(text);
    await page.keyboard.press("Tab");
  };
  const [clearances, openClearances] = [page.locator("#tolerance-dialog"), page.locator("#tolerance-open")];
  let letGo = () => {};
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await page.route("**/*.ttf", (route) => held.then(() => route.continue()));
  await openClearances.click();
  await type({ "#tolerance-diameter": "6.5", "#tolerance-height": "9", "#tolerance-to": "0.4" });
  await page.locator("#tolerance-save").click();
  await page.keyboard.press("Escape");
  await expect(clearances).toBeHidden();
  await page.locator("#box-open").click();
  const sizes = {
    "#design-fields [name=width]": "95",
    "#design-fields [name=depth]": "65",
    "#design-fields [name=height]": "44",
  };
  await type(sizes);
  await Promise.all([page.waitForEvent("download"), letGo()]);
  await page.keyboard.press("Escape");
  await page.locator("#box-open").click();
  await expect(lastTime(page)).toContainText("Rozdělané úpravy z minula jsou zpátky");
  for (const [field, text] of Object.entries(sizes)) await expect(page.locator(field)).toHaveValue(text);
  await page.keyboard.press("Escape");
  await openClearances.click();
  await expect(clearances).toBeVisible();
  await expect(lastTime(page)).toHaveCount(0);
});

test("keys stay with the dialog, and a question takes none of those that somebody was typing", async ({ page }) => {
  await makeProject(page, "Síť");
  await add(page);
  await page.locator("#mesh-edit-open").click();
  const info = page.locator("#mesh-edit-info");
  await expect(info).toHaveText("6 ploch · 8 bodů · uzavřené těleso");
  const view = (await page.locator("#mesh-edit-viewport canvas").boundingBox())!;
  await page.mouse.click(view.x + view.width / 2, view.y + view.height / 4);
  await page.locator("#mesh-edit-delete").click();
  await expect(info).toContainText("5 ploch");
  await page.keyboard.press("Control+z");
  await expect(info, "the button that was pressed is disabled").toContainText("6 ploch");
  await page.keyboard.press("Control+y");
  await page.locator("#mesh-edit-cancel").click();
  const question = page.locator("#confirm-dialog");
  for (const key of ["Space", "Enter", "a"]) await page.keyboard.press(key);
  await expect(question).toContainText("Zahodit úpravy sítě?");
  await page.keyboard.press("Escape");
  await expect(question).toBeHidden();
  await expect(info).toContainText("5 ploch");
});

test("a field that the browser fills in by itself is no key press, and no fault", async ({ page }) => {
  await goTo(page, "stock");
  await page.getByRole("button", { name: "Přidat cívku" }).first().click();
  const brand = page.locator("#add-spool-form [name=brand]");
  await brand.click();
  // Chromium tells of it in these words when somebody picks a brand from the list.
  await brand.evaluate((field: HTMLInputElement) => {
    const tell = (type: string) => field.dispatchEvent(new Event(type, { bubbles: true }));
    tell("keydown");
    field.value = "Prusament";
    for (const type of ["input", "change", "keyup"]) tell(type);
  });
  await expect(brand).toHaveValue("Prusament");
  await expect(page.locator("#toast")).not.toContainText("Něco se pokazilo");
});

test("a field takes what fits its range, with its own unit, and the arrow keys go in steps that fit", async ({
  page,
}) => {
  await makeProject(page, "Krabička");
  await add(page);
  await page.locator("#hole-add").dispatchEvent("click");
  const diameter = page.locator("#hole-diameter");
  const type = async (text: string) => {
    await diameter.press("Control+a");
    await page.keyboard.type(text);
    await page.keyboard.press("Tab");
  };
  await type("2 cm");
  await expect(diameter).toHaveValue("8");
  await expect(toast(page)).toHaveText("Průměr (mm): napiš jen číslo, bez jednotky.");
  await page.locator("#hole-z").press("Control+a");
  await page.keyboard.type("1,5 m");
  await page.keyboard.press("Enter");
  await expect(page.locator("#hole-z"), "millimetres begin so, too").toHaveValue("0");
  await expect(toast(page)).toHaveText("Střed Z (mm): napiš jen číslo, bez jednotky.");
  await type("11,25 mm");
  await expect(diameter).toHaveValue("11.25");
  await diameter.press("ArrowUp");
  await expect(diameter).toHaveValue("11.3");
  await page.locator("#sketch-submit").click();
  await expect(toast(page)).toHaveText("Průchozí díra vytvořena");

  await page.evaluate(() => document.dispatchEvent(new CustomEvent("trelmo:fasteners")));
  const gap = page.locator("#fastener-dialog [name=gap]");
  await gap.fill("0.2");
  await gap.press("ArrowUp");
  await expect(gap).toHaveValue("0.21");
  // The menu of a right click keeps the release to itself, and what is pasted from there is as fine as anything typed.
  await gap.hover();
  await page.mouse.down({ button: "right" });
  await gap.fill("0.215");
  expect(await gap.evaluate((field: HTMLInputElement) => field.validity.valid)).toBe(true);
});

test("beside a phone's keyboard no field of the quote lies under the buttons", async ({ openDevice }) => {
  const page = await openDevice({
    viewport: { width: 390, height: 410 },
    hasTouch: true,
    isMobile: true,
    storageState: await linkedDevice(inject("app")),
  });
  await makeProject(page, "Box");
  await page.locator("button[data-mobile-panel=create]").tap();
  await page.locator("[data-add=box]").tap();
  await page.locator("#header-quote").tap();
  await expect(page.locator("#quote-wizard")).toBeVisible();
  const covered = await page.evaluate(() => {
    const fields = [...document.querySelectorAll<HTMLElement>("#quote-wizard :is(input, select, textarea)")];
    return fields.filter((field) => {
      if (!field.checkVisibility() || !field.matches("[type=text], [type=number], [type=tel], textarea")) return false;
      field.focus();
      const { x, y, width, height } = field.getBoundingClientRect();
      return document.elementFromPoint(x + width / 2, y + height - 3) !== field;
    }).length;
  });
  expect(covered).toBe(0);
});
