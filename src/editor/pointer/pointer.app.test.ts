import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { add, chooseInMenu, expect, makeProject, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

/** Leaves the 3D view the 910 × 754 px that the places below are meant for. */
const WINDOW = { width: 1526, height: 826 };

type Place = readonly [x: number, y: number];

/** Places on the 3D view, in pixels from its middle. */
async function viewOf(page: Page) {
  const box = await page.locator("#viewport canvas").boundingBox();
  if (!box) throw new Error("The 3D view is not shown.");
  return ([right, down]: Place) => ({ x: box.x + box.width / 2 + right, y: box.y + box.height / 2 + down });
}

async function drag(page: Page, from: Place, to: Place, key?: string) {
  const at = await viewOf(page);
  await page.mouse.move(at(from).x, at(from).y);
  await page.mouse.down();
  await page.mouse.move(at(to).x, at(to).y, { steps: 4 });
  if (key) await page.keyboard.press(key);
  await page.mouse.up();
}
async function click(page: Page, place: Place) {
  const { x, y } = (await viewOf(page))(place);
  await page.mouse.click(x, y);
}
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

/** Adds a box and a cylinder 50 mm right of it, and looks at them from above. */
async function twoParts(page: Page) {
  await add(page, "Kvádr");
  await add(page, "Válec");
  await page.locator("#position input").first().fill("50");
  await page.keyboard.press("Enter");
  await chooseInMenu(page, "Zobrazit", "Pohled shora");
  await page.keyboard.press("f");
}
const BOX: Place = [-150, 100];
const CYLINDER: Place = [210, 75];

test("an arrow moves a part in whole steps and one undo step; touching it does nothing", async ({ page }) => {
  await page.setViewportSize(WINDOW);
  await makeProject(page, "Krabička");
  await add(page);
  const x = page.locator("#position input").first();
  const arrow: Place = [130, 62];

  await drag(page, arrow, [190, 90]);
  await expect(x).toHaveValue(/^[1-9]\d*$/);
  await chooseInMenu(page, "Úpravy", "Zpět");
  await expect(x).toHaveValue("0");
  await click(page, arrow);
  await drag(page, arrow, [190, 90], "Escape");
  await drag(page, arrow, [190, 90], "Control+z");
  await expect(page.locator("#redo"), "neither a touch nor what was given up is an edit").toBeEnabled();

  // A size that is typed but not yet applied must not come back over a drag.
  await x.fill("7");
  await drag(page, arrow, [190, 90]);
  await expect(x).not.toHaveValue("7");
});

test("a click selects what it hits, and asks when several parts lie under it", async ({ page }) => {
  await page.setViewportSize(WINDOW);
  await makeProject(page, "Krabička");
  await twoParts(page);
  const selected = page.locator("#objects .active .name");
  await click(page, BOX);
  await expect(selected).toHaveText("Kvádr 1");
  await click(page, [0, -300]);
  await expect(selected, "beside the model").toHaveText("Kvádr 1");

  // Other rooms pick by a press and release of their own.
  const { x, y } = (await viewOf(page))(CYLINDER);
  await page.locator("#viewport canvas").evaluate(
    (canvas, at) => {
      for (const type of ["pointerdown", "pointerup"])
        canvas.dispatchEvent(
          new PointerEvent(type, { clientX: at.x, clientY: at.y, pointerId: 1, isPrimary: true, bubbles: true }),
        );
    },
    { x, y },
  );
  await expect(selected).toHaveText("Válec 2");

  await page.keyboard.down("Shift");
  await click(page, BOX);
  await expect(selected).toHaveText(["Kvádr 1", "Válec 2"]);
  await click(page, CYLINDER);
  await page.keyboard.up("Shift");
  await expect(selected).toHaveText(["Kvádr 1"]);
  const row = page.locator("#objects").getByText("Válec 2");
  await row.click({ modifiers: ["Shift"] });
  await expect(selected, "the list does the same").toHaveText(["Kvádr 1", "Válec 2"]);
  await row.click({ modifiers: ["Shift"] });
  await expect(selected).toHaveText(["Kvádr 1"]);

  await page.locator("#side").dispatchEvent("click");
  await click(page, [0, 100]);
  const choices = page.locator("#selection-choice button");
  await expect(choices).toHaveText(["Válec 2", "Kvádr 1"]);
  await choices.first().click();
  await expect(selected).toHaveText("Válec 2");
  await drag(page, [0, 100], [80, 90]);
  await expect(page.locator("#selection-choice"), "a turn of the view is no tap").toBeHidden();
});

test("on a PC the mouse takes the part itself, and neighbours attract it", async ({ page }) => {
  await page.setViewportSize(WINDOW);
  await makeProject(page, "Krabička");
  await twoParts(page);
  const readout = page.locator("#pc-drag-readout");
  const at = await viewOf(page);
  const [from, to] = [at(CYLINDER), at([147, 75])];
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  await page.mouse.move(to.x, to.y, { steps: 5 });
  await expect(readout).toHaveText("X −10 mm · ⟂ zarovnáno X Z");
  const x = page.locator("#position input").first();
  await expect(x, "the numbers go with the hand").toHaveValue("40");
  await page.mouse.up();
  await expect(readout).toBeHidden();
  await expect(x).toHaveValue("40");
});

test("fingers move a part, and step back with a quick tap of two", async ({ openDevice }) => {
  const page = await openDevice({
    storageState: await linkedDevice(inject("app")),
    viewport: { width: 390, height: 844 },
    hasTouch: true,
  });
  const hand = await page.context().newCDPSession(page);
  await makeProject(page, "Krabička");
  await press(page, "Přidat");
  await press(page, "Kvádr");
  const at = await viewOf(page);
  // A quick hand, however busy the machine is.
  let timestamp = Date.now() / 1000;
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...fingers: Place[]) => {
    timestamp += 0.05;
    const touchPoints = fingers.map((place, id) => ({ ...at(place), id }));
    return hand.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp });
  };
  const x = page.locator("#transform-value");

  await page.locator("#viewport-move").tap();
  await expect(page.locator("#gizmo-bar-toggle")).toBeHidden();
  await touch("touchStart", [0, 60]);
  await touch("touchMove", [40, 60]);
  await touch("touchEnd");
  await expect(x).not.toHaveValue("0");
  await page.keyboard.press("Escape");
  await expect(page.locator("#gizmo-bar-toggle")).toBeVisible();

  // Both taps land on an arrow, and mean the part under it.
  for (let tap = 0; tap < 2; tap++) {
    await touch("touchStart", [0, -60]);
    await touch("touchEnd");
  }
  await expect(page.locator("#toast")).toHaveText("Vycentrováno na: Kvádr 1");

  // One of them lands on an arrow.
  await touch("touchStart", [0, -60]);
  await touch("touchStart", [0, -60], [60, 200]);
  await touch("touchEnd");
  await expect(page.locator("#toast")).toHaveText("↶ Zpět (2 prsty)");
  await expect(x).toHaveValue("0");

  // A tap on a side leads to its size, in a sheet that opens under the finger.
  await page.locator("#model-dimensions-toggle").dispatchEvent("click");
  const side = at([70, 40]);
  await page.touchscreen.tap(side.x, side.y);
  await x.fill("55");
  await press(page, "Použít");
  await expect(page.locator("#transform-feedback")).toHaveText("Rozměr X: 55 mm");
});

test("two points are measured, from corner to corner when wanted", async ({ page }) => {
  await page.setViewportSize(WINDOW);
  await makeProject(page, "Krabička");
  await twoParts(page);
  await page.locator("#measure-snap").check();
  await press(page, "Změřit dva body");
  await expect(page.locator("#gizmo-bar")).toHaveAttribute("hidden");
  await click(page, [-245, -118]);
  await click(page, [-245, 118]);
  const tag = page.locator("#model-measurement-tag");
  await expect(tag).toHaveText("40 mm");
  await expect(page.locator("#measure-result")).toHaveText(
    "Vzdálenost 40 mm · Rozdíly po osách v mm: X 0 · Y 0 · Z 40",
  );
  await page.locator("#objects .object").first().click();
  await expect(tag, "another part ends the measuring").toBeHidden();
  const mode = page.locator("#measure-mode");
  for (const key of ["Escape", "r"]) {
    await expect(mode).toHaveText("Změřit dva body");
    await mode.click();
    await expect(mode).toHaveText("Ukončit měření");
    await page.keyboard.press(key);
  }
  await expect(mode, "another tool ends it, too").toHaveText("Změřit dva body");
});
