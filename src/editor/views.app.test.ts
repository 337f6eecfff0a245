/*
 * Drives the editor in a browser through its menus, fields and buttons, and checks what a person
 * would see: dimension tags, the overhang legend, the plan and the picture on a project card. Most
 * parts are added by hand, while an exact part comes in through an imported project file. The
 * checks on the page mostly use expectations that retry, because drawing and kernel work may end
 * later than the click that began them.
 */
import type { Page } from "@playwright/test";
import { add, chooseInMenu, expect, goTo, makeProject, test } from "../../tests/app.ts";
import { sampleBody } from "../core/model/body-samples.ts";
import { CAD_ENGINE } from "../core/model/cad-schema.ts";
import { serializeProject } from "../core/model/project-document.ts";

/** Runs in the page. */
const pixelsOf = (picture: string) =>
  fetch(picture)
    .then((answer) => answer.blob())
    .then(createImageBitmap)
    .then((bitmap) => {
      const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
      const drawing = canvas.getContext("2d");
      drawing?.drawImage(bitmap, 0, 0);
      // Spread into a plain array of red, green, blue and alpha, which passes back from the page
      // as it is. Without a drawing context the array is empty, and the colour checks fail.
      const at = (x: number, y: number) => [...(drawing?.getImageData(x, y, 1, 1).data ?? [])];
      return { size: [bitmap.width, bitmap.height], corner: at(2, 2), middle: at(120, 100) };
    });

test("the cube turns the camera, and the sizes at the part follow it and lead to changing them", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page);
  await chooseInMenu(page, "Zobrazit", "Kóty rozměrů");
  await chooseInMenu(page, "Zobrazit", "Ortografický / perspektiva");
  const tags = page.locator("button.model-dimension-tag:visible");
  await expect(tags).toHaveText(["40 mm", "40 mm", "40 mm"]);

  await page.locator(".vc-front").click();
  // Seen from the front, the depth runs along the line of sight, so its tag goes and width and
  // height remain.
  await expect(tags, "the depth is a point from here").toHaveCount(2);
  await page.getByRole("button", { name: "Výška 40 mm" }).click();
  await page.keyboard.type("25");
  await page.keyboard.press("Enter");
  await expect(tags).toHaveText(["40 mm", "25 mm"]);
});

test("parts that are mirrored together are all in the picture", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page);
  await add(page);
  await chooseInMenu(page, "Zobrazit", "Kóty rozměrů");
  await page.locator("#outliner-multi").click();
  await page.locator("#objects .name").first().click();
  // A function and not a value, so that the poll below measures the tag afresh until the camera
  // has moved.
  const placeOfTag = () => page.locator("button.model-dimension-tag:visible").first().boundingBox();
  const before = await placeOfTag();
  await page.locator("#multi-mirror").click();
  await expect.poll(placeOfTag, "the view has stepped back").not.toEqual(before);
});

test("the overhang view says whether the model needs supports, also after a change", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page);
  await chooseInMenu(page, "Zobrazit", "Analýza převisů");
  const legend = page.locator("#overhang-legend");
  await expect(legend).toContainText("Bez podpor ✓");
  // The second field is the height: at 60 the part hangs above the bed, and its underside needs
  // supports.
  await page.locator("#position input").nth(1).fill("60");
  await page.keyboard.press("Enter");
  await expect(legend).toContainText("Nutné podpory");

  // Supports for resin are another matter, and another printer is chosen elsewhere.
  const resin = JSON.stringify({ name: "Pryskyřice", bedX: 200, bedY: 200, bedZ: 200, nozzle: 0.05 });
  await goTo(page, "wiki");
  // Writing to local storage raises no storage event in the page that wrote it, so the test does
  // this on another screen and then comes back to the editor.
  await page.evaluate((printer) => localStorage.setItem("trelmo-active-printer", printer), resin);
  await goTo(page, "editor");
  await expect(legend).toContainText("Podpory nezkontrolovány");
});

test("the plan shows and picks the parts from above, alone or beside the 3D view", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page, "Kvádr");
  await add(page, "Válec");
  // With parts 40 mm wide at 0 and 60, the pair spans -20 to 80 and its middle is 30. The picks
  // below, 30 mm to either side of the middle, therefore land on the centres of the parts.
  await page.locator("#position input").first().fill("60");
  await page.keyboard.press("Enter");
  await page.getByText("Oba", { exact: true }).click();
  const plan = page.getByLabel("Model shora");
  await expect(plan).toBeVisible();

  const divider = page.locator("#view-divider");
  await divider.press("ArrowUp");
  await expect(divider).toHaveAttribute("aria-valuenow", "45");
  await divider.press("End");
  await expect(divider).toHaveAttribute("aria-valuenow", "75");

  await page.getByText("2D", { exact: true }).click();
  await expect(page.locator("#viewport")).toBeHidden();
  // Measured after the 3D view is hidden, since the plan's box depends on the layout.
  const box = await plan.boundingBox();
  if (!box) throw new Error("The plan is not shown.");
  // 100 mm lie side by side; half of the plan's height is 65 mm.
  const pick = (side: 1 | -1) =>
    page.mouse.click(box.x + box.width / 2 + side * (30 / 65) * (box.height / 2), box.y + box.height / 2);
  const selected = page.locator("#objects .active .name");
  await pick(-1);
  await expect(selected).toHaveText("Kvádr 1");

  await page.locator("#outliner-solo").click();
  await expect(page.locator("#pc-solo")).toHaveAttribute("aria-pressed", "true");
  // Clicks where the hidden cylinder stands; the selection must stay on the cuboid.
  await pick(1);
  await expect(selected, "nothing else is there").toHaveText("Kvádr 1");
  await page.locator("#outliner-show-all").click();
  await pick(1);
  await expect(selected).toHaveText("Válec 2");

  await chooseInMenu(page, "Zobrazit", "Pohled zepředu");
  await expect(page.locator("#viewport")).toBeVisible();
  await expect(page.locator("#gizmo-bar"), "the handles are back").not.toHaveAttribute("hidden");
  await expect(page.getByLabel("3D", { exact: true })).toBeChecked();
});

/** Only the exact kernel can draw it. */
async function openExactCube(page: Page): Promise<void> {
  const root = { kind: "primitive", type: "box", size: [40, 40, 40] } as const;
  const part = sampleBody({
    type: "cad",
    size: root.size,
    cad: { version: 1, engine: CAD_ENGINE, root },
    color: "#63b5a0",
  });
  const backup = serializeProject({ name: "Kostka", document: { bodies: [part], photoDraft: null } });
  // The project list has to finish loading before the file is handed over.
  await expect(page.locator('[data-screen="projects"]:not([aria-busy])')).toBeVisible();
  await page.locator("#file").setInputFiles({
    name: "Kostka.zelvorn.json",
    mimeType: "application/json",
    buffer: Buffer.from(backup),
  });
  await expect(page.locator("#project-title")).toHaveText("Kostka");
}

test("the overhang view judges an exact part once its shape is there", async ({ page }) => {
  // The promise runs its callback at once, so `release` is the real resolver long before it is
  // called.
  let release = () => {};
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Set before the project opens, or the kernel could load before its request is held back and the
  // legend would never report the missing shape.
  await page.route("**/*.wasm", (route) => held.then(() => route.continue()));
  await openExactCube(page);
  await chooseInMenu(page, "Zobrazit", "Analýza převisů");
  const legend = page.locator("#overhang-legend");
  await expect(legend).toContainText("Chybí přesný tvar");
  release();
  await expect(legend).toContainText("Bez podpor ✓");
});

test("a card shows the model, also a part that only the exact kernel can draw", async ({ page }) => {
  await openExactCube(page);
  await page.getByRole("button", { name: "← Projekty" }).click();
  const picture = page.locator(".project-card img");
  await expect(picture).toBeVisible();
  // The function travels to the page as source text, so it can use nothing from this module.
  const { size, corner, middle } = await page.evaluate(pixelsOf, (await picture.getAttribute("src")) ?? "");
  expect(size).toEqual([240, 200]);
  const [red = 0, green = 0, blue = 0] = corner;
  expect(Math.hypot(red - 22, green - 33, blue - 50), "the colour of the card").toBeLessThan(5);
  // The part's colour has 181 green against 99 red. Even at half the light, about 90 against 50,
  // the gap stays above 20, so shading doesn't upset the check.
  expect(middle[1], "a green part").toBeGreaterThan(middle[0]! + 20);
});
