import type { Page } from "@playwright/test";
import { expect, makeProject, test } from "../../../tests/app.ts";

/** A place of the 3D view: 0, 0 is its middle. */
async function inView(page: Page, x: number, y: number): Promise<[number, number]> {
  const box = (await page.locator("#viewport").boundingBox())!;
  return [box.x + box.width / 2 + x, box.y + box.height / 2 + y];
}

test("the right button offers what can be done there, and a double click picks a face", async ({ page }) => {
  await makeProject(page, "Krabička");
  const menu = page.locator("#pc-context");
  const title = page.locator("#pc-right-title");
  const item = (name: string) => menu.getByRole("menuitem", { name });
  const middle = await inView(page, -40, 20);
  await page.mouse.click(...middle, { button: "right" });
  await item("Přidat: Kvádr").click();
  await expect(title).toHaveText("Kvádr 1");

  // A drag with the right button moves the view.
  await page.mouse.move(...middle);
  await page.mouse.down({ button: "right" });
  await page.mouse.move(middle[0] + 30, middle[1], { steps: 3 });
  await page.mouse.up({ button: "right" });
  await expect(menu).toBeHidden();
  // Windows asks for the browser's menu where the button is let go.
  const opens = (element: Element) =>
    element.dispatchEvent(new MouseEvent("contextmenu", { button: 2, bubbles: true, cancelable: true }));
  expect(await title.evaluate(opens)).toBe(false);
  const field = page.locator("#body-name");
  await field.click({ button: "right" });
  expect(await field.evaluate(opens)).toBe(true);

  await page.mouse.dblclick(...middle);
  await expect(page.locator("#pc-face-hint")).toHaveText("Plocha je vybraná, zvol operaci:");
  await expect(title).toHaveText("Kvádr 1 · plocha");
  const picked = page.locator("#cad-faces");
  const first = await picked.inputValue();
  const onArrow = await inView(page, 146, 55);
  await page.mouse.click(...onArrow);
  await expect(picked, "a click means the face under a handle").not.toHaveValue(first);
  await page.keyboard.press("Escape");
  await expect(title).toHaveText("Kvádr 1");
});

test("on a Mac a click with Ctrl opens the menu, and Safari's pinch zooms the model", async ({ page }) => {
  await page.addInitScript(() => Object.defineProperty(navigator, "platform", { value: "MacIntel" }));
  await page.reload();
  await makeProject(page, "Krabička");
  await page.locator("[data-add=box]").evaluate((add: HTMLElement) => add.click());
  const [clientX, clientY] = await inView(page, -40, 20);
  const canvas = page.locator("#viewport canvas").first();
  await canvas.evaluate(
    (element, place) => {
      const press = {
        ...place,
        ctrlKey: true,
        buttons: 1,
        bubbles: true,
        cancelable: true,
        isPrimary: true,
        pointerId: 1,
      };
      element.dispatchEvent(new PointerEvent("pointerdown", { ...press, pointerType: "mouse" }));
      element.dispatchEvent(new MouseEvent("contextmenu", press));
      element.dispatchEvent(new PointerEvent("pointerup", { ...press, buttons: 0, pointerType: "mouse" }));
    },
    { clientX, clientY },
  );
  await expect(page.locator("#pc-context").getByRole("menuitem", { name: "Duplikovat" })).toBeVisible();

  const turns = await page.evaluate(() => {
    const seen: WheelEvent[] = [];
    window.addEventListener("wheel", (event) => seen.push(event), { capture: true });
    return ["#viewport canvas", "#pc-right-title"].map((place) => {
      const pinch = Object.assign(new MouseEvent("gesturechange", { bubbles: true, cancelable: true }), { scale: 2 });
      const isLeftToPage = document.querySelector(place)!.dispatchEvent(pinch);
      return { isLeftToPage, by: Math.round(seen.at(-1)?.deltaY ?? 0) };
    });
  });
  expect(turns).toEqual([
    { isLeftToPage: false, by: -69 },
    { isLeftToPage: true, by: 0 },
  ]);
});

test("of parts that lie behind one another, both mean the one in front", async ({ page }) => {
  await makeProject(page, "Krabička");
  const title = page.locator("#pc-right-title");
  const parts = page.locator("#objects .object-row");
  await page.locator("[data-add=box]").evaluate((add: HTMLElement) => add.click());
  await page.keyboard.press("Control+d");
  await page.keyboard.press("Control+d");
  await page.locator("#body-name").fill("Přední");
  for (const [axis, value] of ["105", "80", "60"].entries()) {
    await page.locator("#position input").nth(axis).fill(value);
    await page.keyboard.press("Enter");
  }
  // The first part is selected whenever a project opens; hidden, it lies in nobody's way.
  await parts.first().hover();
  await parts.first().getByRole("button", { name: "Skrýt" }).click();
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");

  await page.reload();
  await expect(title).toHaveText("Kvádr 1");
  await page.mouse.click(...(await inView(page, 0, 0)), { button: "right" });
  await expect(page.getByRole("menuitem", { name: "Smazat" })).toBeVisible();
  await expect(title).toHaveText("Přední");

  await page.reload();
  await expect(title).toHaveText("Kvádr 1");
  await page.mouse.dblclick(...(await inView(page, 0, 0)));
  await expect(title).toHaveText("Přední · plocha");
});
