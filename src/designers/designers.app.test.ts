import { readFile } from "node:fs/promises";
import type { Locator, Page } from "@playwright/test";
import { strFromU8, unzipSync } from "fflate";
import { expect, goTo, test } from "../../tests/app.ts";

/** Opens a template and waits for its first preview. */
async function openDesign(page: Page, opener: string, name = opener): Promise<Locator> {
  await page.getByRole("button", { name: "Návrhář" }).click();
  await page.getByRole("button", { name: opener }).click();
  const box = page.getByRole("dialog", { name });
  await expect(box.getByRole("button", { name: "↓ Stáhnout STL" })).toBeEnabled();
  return box;
}

async function downloaded(page: Page, button: Locator) {
  const [file] = await Promise.all([page.waitForEvent("download"), button.click()]);
  return { name: file.suggestedFilename(), content: await readFile(await file.path()) };
}

/** The values of an attribute in the model of a 3MF file. */
const valuesIn = (file: Uint8Array, attribute: string) =>
  [...strFromU8(unzipSync(file)["3D/3dmodel.model"]!).matchAll(new RegExp(`${attribute}="([^"]*)"`, "g"))].map(
    ([, value]) => value,
  );

test("a planter gets its sizes and becomes a file; what cannot be made says why", async ({ page }) => {
  const box = await openDesign(page, "Konfigurátor květináče", "Květináč");
  const save = box.getByRole("button", { name: "↓ Stáhnout STL" });
  await expect(box.getByText("218 × 107,8 × 100 mm")).toBeVisible();

  await box.getByLabel("Odtokový otvor ve dně").selectOption("no");
  await expect(box.getByLabel("Průměr odtoku (mm)")).toBeDisabled();
  await box.getByLabel("Průměr / šířka (mm)").fill("40");
  await box.getByLabel("Tloušťka stěny (mm)").fill("10.5");
  await expect(box.locator("#design-status")).toHaveText("Tloušťka stěny (mm): zadej hodnotu od 2 do 10.");
  await expect(save).toBeDisabled();
  await expect(box.getByText("218 × 107,8 × 100 mm")).toBeHidden();

  await box.getByLabel("Tloušťka stěny (mm)").fill("10");
  await expect(save).toBeEnabled();
  const { name, content } = await downloaded(page, save);
  expect(name).toBe("Květináč.stl");
  expect(content.length).toBe(84 + 50 * content.readUInt32LE(80));
  // The highest corner: Z points up.
  const heights = Array.from({ length: content.readUInt32LE(80) }, (_, i) => content.readFloatLE(84 + 50 * i + 20));
  expect(Math.max(...heights)).toBeCloseTo(100, 3);
});

test("a box keeps its lid, changes its colours at once, and comes in a set of sizes", async ({ page }) => {
  const box = await openDesign(page, "Konfigurátor krabičky");
  await box.getByRole("button", { name: "S pantem" }).click();
  await expect(box.getByText("188 × 64,7 × 36,7 mm")).toBeVisible();
  await box.getByRole("tab", { name: "Barvy & vůle" }).click();
  await box.getByLabel("Barva víka").fill("#ff0000");
  await expect(box.getByRole("button", { name: "↓ Barevný 3MF" })).toBeEnabled();
  // It says so for a few seconds only.
  const said = await box.locator("#design-status").evaluateHandle((line) => {
    const texts: string[] = [];
    new MutationObserver(() => texts.push(line.textContent)).observe(line, { childList: true });
    return texts;
  });
  const { content } = await downloaded(page, box.getByRole("button", { name: "↓ Barevný 3MF" }));
  expect(valuesIn(content, "displaycolor")).toEqual(["#3B82F6FF", "#FF0000FF"]);
  await expect.poll(() => said.jsonValue()).toContain("Barevný 3MF stažen.");

  await box.getByRole("tab", { name: "Sada velikostí" }).click();
  const set = await downloaded(page, box.getByRole("button", { name: "↓ Stáhnout sadu velikostí (3MF)" }));
  expect(set.name).toBe("Krabicka-sada-3x.3mf");
  expect(valuesIn(set.content, "name")).toContain("Výklopné víko (3)");
  await expect(box.locator("#design-status")).toHaveText("Sada 3 velikostí stažena jako barevný 3MF.");

  await page.keyboard.press("Escape");
  await openDesign(page, "Konfigurátor krabičky");
  await expect(box.getByRole("button", { name: "S pantem" })).toHaveAttribute("aria-pressed", "true");
});

test("trays of a drawer are joined, divided and packed with their plan", async ({ page }) => {
  const box = await openDesign(page, "Organizér do zásuvky");
  await box.getByLabel("Výška misky (mm)").fill("45");
  await box.getByRole("button", { name: "Miska 02" }).click();
  await box.getByRole("button", { name: "Spojit vybrané" }).click();
  await expect(box.getByRole("button", { name: /^Miska/ })).toHaveCount(3);
  await expect(box.getByText("238 × 178 × 45 mm")).toBeVisible();
  await box.getByLabel("Přihrádky na šířku").fill("9");
  await expect(box.locator("#design-status")).toHaveText(/^Miska 01 potřebuje platnou výšku/);
  await box.getByLabel("Přihrádky na šířku").fill("3");

  const pack = box.getByRole("button", { name: "↓ Stáhnout misky STL a plánek (ZIP)" });
  await expect(pack).toBeEnabled();
  const { name, content } = await downloaded(page, pack);
  expect(name).toBe("Organizer-do-zasuvky.zip");
  const files = unzipSync(content);
  expect(Object.keys(files)).toEqual(["Miska 01.stl", "Miska 02.stl", "Miska 03.stl", "Planek.svg"]);
  expect(strFromU8(files["Planek.svg"]!)).toContain('width="240mm" height="180mm"');
});

test("a household part is picked from its collection", async ({ page }) => {
  const box = await openDesign(page, "Vybrat šablonu", "Háček na dveře");
  // By keys alone, as in any list whose entry stays chosen.
  await box.getByLabel("Šablona").press("ArrowDown");
  await expect(page.getByRole("dialog", { name: "Kabelová příchytka" }).getByText("27,8 × 12 × 10,6 mm")).toBeVisible();
});

test("a sample becomes a project of exact parts", async ({ page }) => {
  await page.getByRole("button", { name: "🪴 Květináč s podmiskou" }).click();
  await expect(page.locator("#project-title")).toHaveText("Ukázka – Květináč s podmiskou");
  await expect(page).toHaveURL(/#editor$/);
  await expect(page.locator("#objects")).toContainText("Podmiska");
});

test("the desk shelf is offered where its files are", async ({ page }) => {
  await goTo(page, "designer");
  const opener = page.getByRole("button", { name: "Stolní organizér" });
  await expect(opener).toBeHidden();

  const body = {
    id: "shelf",
    type: "box",
    name: "Police",
    color: "#78ac9f",
    size: [40, 5, 40],
    pos: [0, 2.5, 0],
    rot: [0, 0, 0],
  };
  const assembly = { name: "Stolní organizér", document: { bodies: [body], photoDraft: null } };
  await page.route("**/local-models/desk-shelf/assembly.json", (route) => route.fulfill({ json: assembly }));
  await page.reload();
  await opener.click();
  await page.getByRole("button", { name: "Otevřít sestavu v Dílně" }).click();
  await expect(page.locator("#project-title")).toHaveText("Stolní organizér");
  await expect(page.getByRole("dialog")).toBeHidden();
});
