import { readFile } from "node:fs/promises";
import { inject } from "vitest";
import { add, expect, makeProject, test } from "../../tests/app.ts";
import { linkedDevice } from "../../tests/linked-device.ts";

test("a model is checked, estimated and handed to the printer's app", async ({ page }) => {
  await page.evaluate(async () => {
    const printer = { name: "Dílna", bedX: 250, bedY: 210, bedZ: 220, speed: 200, timeFactor: 1 };
    localStorage.setItem("trelmo-active-printer", JSON.stringify(printer));
    const opening = indexedDB.open("trelmo-filament", 3);
    opening.onupgradeneeded = () => opening.result.createObjectStore("spools", { keyPath: "id" });
    await new Promise((opened) => {
      opening.onsuccess = opened;
    });
    const writing = opening.result.transaction("spools", "readwrite");
    writing.objectStore("spools").put({ id: 1, material: "PETG+", left: 900 });
    await new Promise((written) => {
      writing.oncomplete = written;
    });
    opening.result.close();
  });
  await makeProject(page, "Kostka");
  const checks = page.locator("#print-checks li");
  const estimate = page.locator("#print-estimate");
  const opener = page.locator("#header-print");

  await opener.click();
  await expect(checks.first()).toHaveText("Model zatím neobsahuje žádné těleso.");
  await expect(estimate).toHaveText("Odhad času se nepovedl: Model nemá výšku.");
  await expect(page.locator("#print-open")).toBeDisabled();
  await page.getByRole("button", { name: "Zavřít" }).click();

  await add(page);
  await opener.click();
  await expect(estimate).toHaveText(/^Odhad: \d+m · [\d.]+ g PLA \([\d.]+ m\) při vrstvě 0,2 mm a 15 % výplně\. Platí/);
  await expect(checks).toHaveText([
    /^\d+ × \d+ mm, výška \d+ mm · ✓ Vejde se na Dílna \(250×210×220 mm\)$/,
    "Bez převisů, podpěry nejsou potřeba.",
    "Na skladě nemáš žádný PLA.",
  ]);
  // Only the newest of several choices is shown.
  for (const material of ["ABS", "TPU", "PETG"]) await page.locator("#print-material").selectOption(material);
  await expect(checks.last()).toHaveText("Na skladě je 900 g PETG – stačí.");
  await expect(estimate).toContainText("g PETG");
  await expect(checks).toHaveCount(3);

  const [file] = await Promise.all([page.waitForEvent("download"), page.click("#print-open")]);
  expect(file.suggestedFilename()).toBe("Kostka.3mf");
  expect((await readFile(await file.path())).subarray(0, 2).toString()).toBe("PK");
  await expect(page.locator("#print-dialog")).toBeHidden();
  await expect(page.locator("#toast")).toHaveText(/^3MF je stažený\./);
});

test("on a PC the companion opens the model in the slicer", async ({ openDevice }) => {
  const companion = "http://127.0.0.1:18790";
  const [device] = (await linkedDevice(inject("app"))).origins;
  const page = await openDevice({ storageState: { cookies: [], origins: [{ ...device!, origin: companion }] } });
  const answers = [
    { status: 502, json: { error: "Slicer se nepodařilo spustit." } },
    { status: 200, json: { opened: true } },
    { status: 200, json: { opened: false, path: "/home/eva/Zelvorn/tisk/Držák.3mf" } },
  ];
  const sent: string[] = [];
  await page.route(`${companion}/**`, async (route) => {
    const request = route.request();
    const { pathname } = new URL(request.url());
    if (!pathname.startsWith("/__quomar/")) {
      await route.fulfill({
        response: await route.fetch({ url: request.url().replace(companion, new URL(inject("app")).origin) }),
      });
    } else if (pathname.endsWith("/print")) {
      const { "content-type": type, "x-file-name": name } = request.headers();
      sent.push(`${type} ${decodeURIComponent(name ?? "")} ${request.postDataBuffer()?.subarray(0, 2)}`);
      await route.fulfill(answers[sent.length - 1]!);
    } else {
      await route.fulfill({ status: 204 });
    }
  });
  await page.goto(companion);
  await makeProject(page, "Držák");
  await add(page);
  await page.locator("#header-export").click();
  await page.getByRole("button", { name: "🖨 Tisk – kontrola" }).click();
  const send = page.getByRole("button", { name: "🖨 Otevřít ve sliceru" });
  const toast = page.locator("#toast");
  await send.click();
  await expect(toast).toHaveText("Slicer se nepodařilo spustit.");
  await send.click();
  await expect(toast).toHaveText("Model se otevírá ve sliceru.");
  await page.locator("#header-print").click();
  await send.click();
  await expect(toast).toContainText("(je ve schránce): /home/eva/Zelvorn/tisk/Držák.3mf");
  expect(sent).toEqual(Array(3).fill("model/3mf Držák.3mf PK"));
});

test("a part that hovers is named wherever the model is printed from, and put on the bed with a press", async ({
  page,
}) => {
  await makeProject(page, "Kostka");
  await add(page);
  await add(page, "Válec");
  async function moveTo(...place: string[]) {
    for (const [axis, value] of place.entries()) {
      await page.locator("#position input").nth(axis).fill(value);
      await page.keyboard.press("Enter");
    }
  }
  const rows = page.locator("#print-checks");
  // On the bed it would become one with the part that it hovers over.
  await moveTo("0", "61");
  await page.locator("#header-print").click();
  await expect(rows).toContainText("Díl „Válec 2“ začíná ve vzduchu, 41 mm nad podložkou.");
  await expect(rows).not.toContainText("⤓ Na podložku");
  await page.keyboard.press("Escape");
  await moveTo("60", "32.6");
  const words = "Díl „Válec 2“ začíná ve vzduchu, 12,6 mm nad podložkou.";
  await page.locator("#header-print").click();
  await expect(rows).toContainText(words);
  await expect(rows).not.toContainText("nejsou potřeba");
  await page.keyboard.press("Escape");
  await page.locator("#header-export").click();
  await expect(page.locator("#export-checks")).toContainText(words);
  await page.getByRole("button", { name: "Offline Slicer" }).click();
  const checks = page.locator("#slicer-checks");
  await expect(checks).toContainText(words);
  await checks.getByRole("button", { name: "⤓ Na podložku" }).click();
  await expect(page.locator("#slicer-layers")).toHaveText("200 vrstev");
  await expect(checks).toHaveText("Bez převisů, podpěry nejsou potřeba.");
});
