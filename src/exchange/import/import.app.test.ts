/*
 * Drives the running app in a browser through both ways a file gets in: models through the import
 * dialog, and SVG outlines through the sketcher. The files are made in memory and handed straight
 * to the page's file inputs. Each test is one long story in which later steps build on the project
 * or outline left by earlier ones, so the order of steps matters.
 */
import type { Page } from "@playwright/test";
import { add, chooseInMenu, expect, makeProject, test } from "../../../tests/app.ts";
import { createCadService } from "../../cad/kernel/cad-service.ts";
import { compileKernel } from "../../cad/kernel/sample-kernel.ts";
import { binarySTL, boxTriangles } from "./sample-stl.ts";

/**
 * The MIME type is empty, so the name and the content are all the app has to recognise the file
 * by. The cast only satisfies the types: Buffer.from takes an ArrayBuffer as well.
 */
const choose = (page: Page, picker: string, name: string, content: string | ArrayBuffer) =>
  page.setInputFiles(picker, { name, mimeType: "", buffer: Buffer.from(content as string) });

/**
 * Has the CAD service export a real STEP file, a cylinder 30 wide and 12 high, so the import is
 * tried on the kernel's own output.
 */
async function stepBox(): Promise<ArrayBuffer> {
  const root = { kind: "primitive", type: "cylinder", size: [30, 12, 30] } as const;
  const kernel = await compileKernel();
  const file = await createCadService()({ type: "analyze", root, options: { exportStep: true }, kernel });
  return (file as Blob).arrayBuffer();
}

test("STL and STEP files become parts of a new project or of the open one", async ({ page }) => {
  const submit = page.locator("#stl-submit");
  const error = page.locator("#stl-error");
  await chooseInMenu(page, "Soubor", "Import STL / STEP");
  // Padded to 90 characters, more than the 84 bytes that stand before the triangles of a binary
  // STL, so it isn't merely too short for one.
  await choose(page, "#stl-file", "Kostka.stl", "solid nothing".padEnd(90));
  await expect(error).toHaveText("Soubor není platné binární ani textové STL.");
  await expect(submit).toBeDisabled();

  await choose(page, "#stl-file", "Kostka.STL", binarySTL(boxTriangles([0, 0, 0], [100, 60, 20])));
  // Z is up in the file, so its 60 along y and 20 along z change places.
  await expect(page.locator("#stl-dimensions")).toHaveText("100 × 20 × 60 mm");
  await page.getByLabel("Jednotky souboru").selectOption("cm");
  await page.getByLabel("Dodatečné měřítko").fill("1.5");
  // 100 cm times 1.5 is 1500 mm, over the limit; the 0.5 below gives 500 mm.
  await expect(error).toContainText("Rozměry musí být od 0,001 do 1 000 mm.");
  await expect(submit).toBeDisabled();
  await page.getByLabel("Dodatečné měřítko").fill("0.5");
  await submit.click();
  await expect(page.locator("#project-title")).toHaveText("Kostka");
  const parts = page.locator("#objects .name");
  await expect(parts).toHaveText(["Kostka"]);

  await add(page, "↑ Vložit STL / STEP");
  await choose(page, "#stl-file", "Příruba.STP", await stepBox());
  await expect(page.locator("#stl-name")).toHaveValue("Příruba");
  await page.getByLabel("Svislá osa v souboru").selectOption("Y nahoru");
  // A round side made of flat triangles may fall a little short of 30, while the straight height
  // is exactly 12.
  await expect(page.locator("#stl-dimensions")).toHaveText(/^(30|29,9\d*) × 12 × (30|29,9\d*) mm$/);
  const triangles = Number(await page.locator("#stl-triangles").textContent());
  await page.getByLabel("Jemnost převodu STEP → síť").selectOption("fine");
  // A dash stands here while the file is read again, so this waits for the new count before it is
  // compared.
  await expect(page.locator("#stl-triangles")).not.toHaveText(/^(—|$)/);
  expect(Number(await page.locator("#stl-triangles").textContent())).toBeGreaterThan(triangles);
  await submit.click();
  await expect(page.locator("#stl-dialog")).toBeHidden();
  await expect(parts).toHaveText(["Kostka", "Příruba"]);
});

test("an outline from an SVG opens in the sketcher, and nothing else of the file gets into the page", async ({
  page,
}) => {
  await makeProject(page, "Obrys");
  await add(page, "Tvar s kótami");
  // The script and the onload would each change the page title if they ever ran. The scaled
  // rectangle is the larger shape, so its 4 points are the outline.
  const shapes = `
    <script>document.title = "run"</script>
    <circle cx="5" cy="5" r="3" onload="document.title = 'run'"/>
    <g transform="scale(9)"><rect x="7" y="7" width="66.6" height="35.4" class="foreign"><title>x</title></rect></g>`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="100mm" viewBox="0 0 200 100">${shapes}</svg>`;
  await choose(page, "#poly-file", "plán.svg", svg);
  await expect(page.locator("#toast")).toHaveText(
    "Obrys načten (4 body, skutečná velikost). Díry a jiné tvary v něm nejsou.",
  );
  await expect(page.locator("#poly-info")).toContainText("Tvar je uzavřený.");
  expect(await page.title()).toBe("Zelvorn");

  // So many points that the browser alone would need seconds.
  const triangle = `<path d="M0 0${"l.01 0".repeat(3000)}${"l0 .01".repeat(3000)}z"/>`;
  // 6000 tiny steps along two straight sides, which have to come down to 3 corners.
  await choose(page, "#poly-file", "výřez.svg", svg.replace(shapes, triangle));
  await page.getByRole("button", { name: "Nahradit", exact: true }).click();
  await expect(page.locator("#toast")).toHaveText("Obrys načten (3 body, skutečná velikost).");
  // Cuts off the closing tags, so the XML is no longer well formed.
  await choose(page, "#poly-file", "plán.svg", svg.slice(0, -20));
  await expect(page.locator("#toast")).toHaveText("Soubor není platné SVG.");
});
