import type { Page } from "@playwright/test";
import { add, expect, makeProject, test } from "../../../tests/app.ts";

/** Positions in the drawing, which is 640 units wide and 420 high. */
async function place(page: Page, x: number, y: number) {
  const box = await page.locator("#poly-canvas").boundingBox();
  if (!box) throw new Error("No drawing");
  await page.mouse.move(box.x + (x * box.width) / 640, box.y + (y * box.height) / 420);
}

async function click(page: Page, ...points: [number, number][]) {
  for (const [x, y] of points) {
    await place(page, x, y);
    await page.mouse.down();
    await page.mouse.up();
  }
}

test("an outline is drawn, given its length, pulled at a corner and made a part", async ({ page }) => {
  await makeProject(page, "Držák");
  await add(page, "Tvar s kótami");
  const info = page.locator("#poly-info");
  const create = page.locator("#poly-create");
  await click(page, [320, 210], [480, 210], [480, 306], [320, 306]);
  await expect(info).toHaveText("Bodů: 4. Uzavři tvar klikem na první (oranžový) bod.");
  await expect(create).toBeDisabled();
  await click(page, [320, 210]);
  await expect(info).toContainText("Tvar je uzavřený.");

  // One press of Escape too many costs nothing.
  await page.keyboard.press("Escape");
  await expect(page.locator("#poly-sketch-dialog")).toBeHidden();
  await add(page, "Tvar s kótami");
  await expect(info).toContainText("Tvar je uzavřený.");

  await click(page, [400, 210]);
  await page.keyboard.type("60");
  await page.keyboard.press("Escape");
  await expect(page.locator("#poly-side")).toBeHidden();
  await expect(page.locator("#poly-sketch-dialog")).toBeVisible();
  await click(page, [400, 210]);
  await expect(page.locator("#poly-length")).toHaveValue("50");
  await page.keyboard.type("60");
  await page.keyboard.press("Enter");

  // From 30 mm to 40 mm; the locked side keeps its length.
  await place(page, 512, 306);
  await page.mouse.down();
  await place(page, 512, 320);
  await place(page, 512, 338);
  await page.mouse.up();

  await page.locator("#poly-height").fill("12");
  await page.locator("#poly-name").fill("Patka");
  await create.click();
  await expect(page.locator("#toast")).toContainText("Díl vytvořen.");
  await expect(page.locator("#poly-sketch-dialog")).toBeHidden();
  await expect(page.locator("#objects .name")).toHaveText(["Patka"]);
  await expect(page.locator("#pc-status-sel")).toContainText("60 × 12 × 40 mm");
  await expect(page.locator("#position input").nth(1), "it stands on the bed").toHaveValue("6");
  // The editor shows the solid that was computed for the sketch.
  await expect(page.locator("#cad-metrics")).toContainText("6 ploch");
  await expect(page.locator("#cad-status")).toHaveAttribute("data-state", "idle");
});

test("what the kernel refuses leaves the drawing as it was", async ({ page }) => {
  await makeProject(page, "Váza");
  await add(page, "Rotační díl (váza, knoflík)");
  await click(page, [160, 100], [260, 100], [260, 300], [160, 300], [160, 100]);
  // No corner of this size fits between the sides.
  await click(page, [260, 100]);
  await page.keyboard.type("150");
  await page.keyboard.press("Enter");
  const message = page.locator("#toast", { hasText: "Díl nejde vytvořit: " });
  // It may be gone before it is measured.
  await expect(async () => {
    await page.locator("#poly-create").click();
    await expect(message).toBeVisible();
    const [words, box] = await Promise.all([message.boundingBox(), page.locator("#poly-sketch-dialog").boundingBox()]);
    expect(words!.y + words!.height, "above all that is to be read").toBeLessThan(box!.y + 20);
  }).toPass();
  await expect(page.locator("#poly-create")).toBeEnabled();
  await expect(page.locator("#poly-info")).toContainText("Tvar je uzavřený.");
});

test("a drawing that is made a part in another window doesn't come back where it was left", async ({ page }) => {
  await makeProject(page, "Držák");
  const sketcher = (window: Page) => window.locator("#poly-sketch-dialog");
  await add(page, "Tvar s kótami");
  await click(page, [320, 210], [480, 210], [480, 306], [320, 306], [320, 210]);
  await page.keyboard.press("Escape");
  await expect(sketcher(page)).toBeHidden();
  const other = await page.context().newPage();
  await other.goto("/#editor");
  await expect(other.locator("#project-title")).toHaveText("Držák");
  await add(other, "Tvar s kótami");
  await other.locator("#poly-create").click();
  await expect(sketcher(other)).toBeHidden();
  await expect(page.locator("#objects .name")).toHaveText(["Nakreslený díl"]);
  await add(page, "Tvar s kótami");
  await expect(page.locator("#poly-info")).toHaveText("Klikni do mřížky a začni kreslit.");
});
