import type { Page } from "@playwright/test";
import { add, chooseInMenu, expect, makeProject, test } from "../../../tests/app.ts";

const sizes = (page: Page) => page.locator("#model-dimensions .model-dimension-tag");

async function openCube(page: Page) {
  await makeProject(page, "Síť");
  await add(page);
  await chooseInMenu(page, "Zobrazit", "Kóty rozměrů");
  await page.locator("#mesh-edit-open").click();
  await expect(page.locator("#mesh-edit-info")).toHaveText("6 ploch · 8 bodů · uzavřené těleso");
  const view = (await page.locator("#mesh-edit-viewport canvas").boundingBox())!;
  /** A point of the view, as shares of its width and height from the middle. */
  const at = (x: number, y: number) => [view.x + view.width * (0.5 + x), view.y + view.height * (0.5 + y)] as const;
  return { at };
}

test("a face is pulled by a typed length, taken back, and the rest applied as one step", async ({ page }) => {
  const { at } = await openCube(page);
  const info = page.locator("#mesh-edit-info");
  const top = at(0, -0.25);
  await page.mouse.click(...top);
  await page.keyboard.press("e");
  await page.keyboard.type("12.5");
  await expect(page.locator("#mesh-edit-reading")).toContainText("Vytažení 12.50 mm · po normále · zadáno 12.5");
  await page.keyboard.press("Escape");
  await expect(info).toHaveText("6 ploch · 8 bodů · uzavřené těleso");

  await page.keyboard.press("e");
  await page.keyboard.type("10");
  await page.keyboard.press("Enter");
  await expect(info).toHaveText("10 ploch · 12 bodů · uzavřené těleso");
  await page.keyboard.press("i");
  await page.keyboard.press("Control+z");
  await expect(info).toHaveText("10 ploch · 12 bodů · uzavřené těleso");
  // One press too many leaves the editor, but loses nothing.
  await page.keyboard.press("Escape");
  await expect(page.locator("#mesh-edit-dialog")).toBeHidden();
  await page.locator("#mesh-edit-open").click();
  await expect(page.locator("#mesh-edit-dialog")).toBeVisible();
  await expect(info).toHaveText("10 ploch · 12 bodů · uzavřené těleso");
  await page.keyboard.press("a");
  await page.keyboard.press("a");
  await page.getByRole("button", { name: "Zvětšit", exact: true }).click();
  await page.locator("#mesh-edit-apply").click();
  await expect(page.locator("#toast")).toHaveText("Úprava sítě použita.");
  await expect(sizes(page)).toHaveText(["44 mm", "55 mm", "44 mm"]);
  await chooseInMenu(page, "Úpravy", "Zpět");
  await expect(sizes(page)).toHaveText(["40 mm", "40 mm", "40 mm"]);
});

test("an open mesh is applied only after a question, and refusals stand in the editor", async ({ page }) => {
  const { at } = await openCube(page);
  await page.mouse.click(...at(0, -0.25));
  await page.keyboard.press("Delete");
  await expect(page.locator("#mesh-edit-info")).toContainText("⚠ otevřená síť");
  await page.keyboard.press("a");
  await page.locator("#mesh-edit-bevel-width").fill("");
  await page.locator("#mesh-edit-bevel").click();
  await expect(page.locator("#mesh-edit-error")).toHaveText("Šířka zkosení musí být větší než 0.");

  // The second half of a double Enter doesn't answer what the first one has led to.
  await page.locator("#mesh-edit-apply").focus();
  for (const _ of [1, 2]) await page.keyboard.press("Enter");
  await page.locator("#confirm-dialog").getByRole("button", { name: "Zrušit" }).click();
  await expect(page.locator("#mesh-edit-dialog")).toBeVisible();
  await page.locator("#mesh-edit-apply").click();
  await page.getByRole("button", { name: "Přesto použít" }).click();
  await expect(page.locator("#mesh-edit-dialog")).toBeHidden();
});

test("the selection is dragged, along one axis if wanted, and Escape leaves everything as it was", async ({ page }) => {
  const { at } = await openCube(page);
  const undo = page.locator("#mesh-edit-undo");
  await page.mouse.click(...at(0, -0.25));
  await page.mouse.click(...at(0.49, -0.49));
  await expect(page.locator("#mesh-edit-delete")).toBeDisabled();
  await page.mouse.click(...at(0, -0.25));
  // A longer way turns the view and selects nothing.
  await page.mouse.move(...at(0.45, 0.45));
  await page.mouse.down();
  await page.mouse.move(...at(0.46, 0.45), { steps: 3 });
  await page.mouse.up();
  await expect(page.locator("#mesh-edit-delete")).toBeEnabled();

  await page.locator("#mesh-edit-move").click();
  await page.mouse.move(...at(0, 0));
  await page.mouse.down();
  await page.mouse.move(...at(0, -0.1), { steps: 4 });
  await page.keyboard.press("Escape");
  await page.mouse.up();
  await expect(undo).toBeDisabled();
  await page.mouse.move(...at(0, 0));
  await page.mouse.down();
  await page.keyboard.press("y");
  await page.mouse.move(...at(0, -0.1), { steps: 4 });
  await page.mouse.up();
  await expect(undo).toBeEnabled();
  await page.locator("#mesh-edit-apply").click();
  await expect(sizes(page).first()).toHaveText("40 mm");
  await expect(sizes(page).nth(1)).not.toHaveText("40 mm");
  const height = await sizes(page).nth(1).textContent();

  await page.locator("#mesh-edit-open").click();
  await page.keyboard.press("a");
  await page.locator('[data-mesh-rotate="x"]').click();
  await page.keyboard.press("Escape");
  await expect(page.locator("#mesh-edit-dialog")).toBeHidden();
  await expect(sizes(page).nth(1)).toHaveText(height ?? "");
});

test("keys that are pressed before the editor is there reach it, and not the model behind", async ({ page }) => {
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  await page.route("**/mesh-edit-*.js", (route) => arrival.then(() => route.continue()));
  await page.reload();
  await makeProject(page, "Síť");
  await add(page);
  await page.locator("#mesh-edit-open").click();
  for (const key of ["a", "s", "2", "Enter", "a", "Control+z", "Control+Shift+z"]) await page.keyboard.press(key);
  await expect(page.locator("#objects .name")).toHaveCount(1);
  arrive();
  await page.locator("#mesh-edit-apply").click();
  await chooseInMenu(page, "Zobrazit", "Kóty rozměrů");
  await expect(sizes(page)).toHaveText(["80 mm", "80 mm", "80 mm"]);
});

/** How many faces the meshes have that the device keeps for later. Runs in the page. */
async function keptFaces(): Promise<number[]> {
  const done = <Result>(request: IDBRequest<Result>) =>
    new Promise<Result>((resolve) => request.addEventListener("success", () => resolve(request.result)));
  const db = await done(indexedDB.open("nubrix"));
  const settings = await done(db.transaction("settings").objectStore("settings").getAll());
  db.close();
  return settings.flatMap((kept) => kept?.packed?.counts?.length ?? []);
}

test("work that wasn't applied outlives the page, for each part", async ({ page }) => {
  await openCube(page);
  const info = page.locator("#mesh-edit-info");
  const divided = "24 ploch · 26 bodů · uzavřené těleso";
  const divide = async () => {
    await page.keyboard.press("a");
    await page.locator("#mesh-edit-subdivide").click();
  };
  await divide();
  await expect(info).toHaveText(divided);
  await page.keyboard.press("Escape");
  await add(page);
  await page.locator("#mesh-edit-open").click();
  await divide();
  await divide();
  await expect(info).toHaveText("96 ploch · 98 bodů · uzavřené těleso");

  // A person gives the store this time while the browser asks whether to leave.
  await expect.poll(() => page.evaluate(keptFaces)).toContain(96);
  await page.reload();
  const open = async (part: number) => {
    await page.locator("#objects .name").nth(part).click();
    await page.locator("#mesh-edit-open").click();
  };
  await open(0);
  await expect(info).toHaveText(divided);
  await page.locator("#mesh-edit-cancel").click();
  await page.getByRole("button", { name: "Zahodit" }).click();
  await open(1);
  await expect(info).toHaveText("96 ploch · 98 bodů · uzavřené těleso");
  await page.locator("#mesh-edit-apply").click();
  await expect(page.locator("#mesh-edit-dialog")).toBeHidden();
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  await page.reload();
  for (const [part, faces] of [6, 192].entries()) {
    await open(part);
    await expect(info, "given up or applied").toContainText(`${faces} ploch`);
    await page.locator("#mesh-edit-cancel").click();
  }
});
