import { readFile } from "node:fs/promises";
import type { Locator, Page } from "@playwright/test";
import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "../../../tests/app.ts";
import { readQr } from "../../../tests/read-qr.ts";

async function openStudio(page: Page): Promise<Locator> {
  await page.getByRole("button", { name: "Návrhář" }).click();
  await page.getByRole("button", { name: "Otevřít QR Studio" }).click();
  return page.getByRole("dialog", { name: "QR Studio" });
}

async function saved(page: Page, button: Locator) {
  const [file] = await Promise.all([page.waitForEvent("download"), button.click()]);
  return { name: file.suggestedFilename(), content: await readFile(await file.path()) };
}

test("a Wi-Fi login becomes pictures that a phone can read", async ({ page }) => {
  const studio = await openStudio(page);
  const png = studio.getByRole("button", { name: "Stáhnout PNG" });
  const status = studio.locator("#qr-status");
  await expect(png).toBeDisabled();
  await expect(studio.getByText("Vyplň údaje vlevo")).toBeVisible();

  await studio.getByRole("tab", { name: "Wi-Fi" }).click();
  await studio.getByLabel("Název Wi-Fi sítě (SSID)").fill("Dílna; 5G");
  await studio.getByLabel("Heslo k Wi-Fi").fill("tajné");
  await expect(status).toHaveText("QR připraven (33×33 modulů, oprava chyb M).");
  const login = "WIFI:T:WPA;S:Dílna\\; 5G;P:tajné;H:false;;";
  expect(await readQr(await studio.getByRole("img", { name: "Náhled QR kódu" }).screenshot())).toBe(login);

  const picture = await saved(page, png);
  expect(picture.name).toBe("QR-stitek-WiFi.png");
  expect(await readQr(picture.content)).toBe(login);

  const caption = "Naskenuj & připoj se k Wi-Fi v dílně <5 GHz>, host";
  await studio.getByLabel("Popisek pod QR kódem (nepovinný)").fill(caption);
  const drawing = await saved(page, studio.getByRole("button", { name: "Stáhnout SVG" }));
  await expect(status).toHaveText(`✓ Stažen vektorový SVG (${drawing.name}).`);
  const paper = await page.context().newPage();
  await paper.setContent(drawing.content.toString().replace(/^<\?.*?\?>/, ""));
  expect(await readQr(await paper.screenshot())).toBe(login);
  const [text, sheet] = await Promise.all([paper.locator("text").boundingBox(), paper.locator("svg").boundingBox()]);
  expect(text!.width).toBeLessThan(sheet!.width);
  await expect(paper.locator("text")).toHaveText(caption.slice(0, 48));
});

test("a payment knows the workshop's account; too long a text is refused", async ({ page }) => {
  const iban = "CZ65 0800 0000 1920 0014 5399";
  await page.evaluate(
    (account) => localStorage.setItem("trelmo-quote-design", JSON.stringify({ iban: account })),
    iban,
  );
  const studio = await openStudio(page);
  await studio.getByRole("tab", { name: "QR Platba" }).click();
  await expect(studio.getByLabel("Účet / IBAN")).toHaveValue(iban);
  await studio.getByLabel("Částka").fill("250");
  await expect(studio.getByText("SPD*1.0*ACC:CZ6508000000192000145399*AM:250.00*CC:CZK")).toBeVisible();
  await studio.getByLabel("Účet / IBAN").fill("2000145398/0800");
  await expect(studio.locator("#qr-status")).toHaveText("Číslo účtu není celé, nebo je v něm překlep.");

  await studio.getByRole("tab", { name: "Odkaz / Text" }).click();
  await studio.getByLabel("Odkaz nebo libovolný text").fill("ř".repeat(251));
  await expect(studio.locator("#qr-status")).toHaveText("QR kód podporuje nejvýše 500 bajtů textu.");
  for (const name of ["Stáhnout PNG", "Kopírovat QR", "3D STL model"]) {
    await expect(studio.getByRole("button", { name })).toBeDisabled();
  }
});

test("a code becomes a tag or a stand for the printer", async ({ page }) => {
  const studio = await openStudio(page);
  const status = studio.locator("#qr-status");
  await studio.getByLabel("Odkaz nebo libovolný text").fill("https://example.com");
  const stl = studio.getByRole("button", { name: "3D STL model" });
  const width = studio.getByLabel("Šířka modelu (mm)");
  // Whoever saves the model without a look at it is warned, too.
  const usual = await width.inputValue();
  await width.fill("25");
  await saved(page, stl);
  await expect(studio.getByText(/^⚠ Políčka kódu mají jen/)).toBeVisible();
  await width.fill(usual);
  const color = studio.getByLabel("Barva QR");
  const dark = await color.inputValue();
  await color.fill("#ffffff");
  await expect(studio.getByText("Mnoho telefonů tenhle kód nepřečte.")).toBeVisible();
  await expect(status).not.toContainText("připraven");
  await color.fill(dark);

  await studio.getByLabel("Popisek pod QR kódem (nepovinný)").fill("Dílna 5G");
  await studio.getByRole("button", { name: "Stojánek (2 díly)" }).click();
  await expect(status).toHaveText("✓ 3D model připraven (otáčej tažením).");
  await expect(studio.getByText("66 × 114,2 × 12 mm")).toBeVisible();

  await studio.getByLabel("Pozadí").fill("#ffcc00");
  const colored = await saved(page, studio.getByRole("button", { name: "3D Barevný 3MF" }));
  expect(colored.name).toBe("QR-stojanek-2dily-Dílna-5G.3mf");
  await expect(status).toHaveText("✓ Barevný 3MF stažen (3 oddělené barevné díly).");
  const written = strFromU8(unzipSync(colored.content)["3D/3dmodel.model"]!);
  expect(written.match(/(?<=displaycolor=")[^"]+/g)).toEqual(["#FFCC00FF", "#0F172AFF"]);

  await width.fill("300");
  await expect(studio.getByText("226 × ")).toBeVisible();
  await expect(stl).toBeDisabled();
  await width.fill("80");
  await studio.getByRole("button", { name: "Plochý štítek" }).click();
  await expect(studio.getByText("80 × 96,8 × 3,6 mm")).toBeVisible();
  const { name, content } = await saved(page, stl);
  expect(name).toBe("QR-stitek-Dílna-5G.stl");
  // Slicers have Z up: the plate lies.
  const heights = Array.from({ length: content.readUInt32LE(80) }, (_, i) => content.readFloatLE(84 + 50 * i + 20));
  expect(Math.max(...heights)).toBeCloseTo(3.6, 4);
});

test("a model that takes long can be stopped; the next change builds it again", async ({ page }) => {
  // A worker that never answers.
  await page.route("**/qr-worker*.js", (route) => route.fulfill({ contentType: "text/javascript", body: "" }));
  const studio = await openStudio(page);
  await studio.getByLabel("Odkaz nebo libovolný text").fill("https://example.com");
  await studio.getByRole("button", { name: "3D STL model" }).click();
  await page.keyboard.press("Escape");
  await expect(studio).toBeVisible();
  await studio.getByRole("button", { name: "Zastavit výpočet" }).click();
  await expect(studio.locator("#qr-status")).toHaveText("Výpočet byl zastaven.");
  await page.unroute("**/qr-worker*.js");
  await studio.getByRole("button", { name: "L-stojánek" }).click();
  await expect(studio.locator("#qr-status")).toHaveText("✓ 3D model připraven (otáčej tažením).");
});
