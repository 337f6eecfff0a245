import { chooseInMenu, expect, makeProject, test } from "../../tests/app.ts";

test("a problem is reported with the last errors and a picture of the model", async ({ page }) => {
  await makeProject(page, "Držák");
  await page.evaluate(() => console.error("Sestavení selhalo", { díl: 3 }));
  await chooseInMenu(page, "Nápověda", "Nahlásit problém…");
  const status = page.locator("#feedback-status");
  await expect(status).toHaveText("Zaznamenané chyby: 1");
  await page.locator("#feedback-text").fill(" Jé  ");
  await page.locator("#feedback-send").click();
  await expect(status).toHaveText("Napiš prosím aspoň pár slov, co se stalo.");

  await page.locator("#feedback-text").fill("Klikl jsem na Text na plochu a nic se nestalo");
  await page.context().setOffline(true);
  await page.locator("#feedback-contact").press("Enter");
  await expect(status).toHaveText(
    "Odeslání se nepovedlo: Bez připojení k internetu nebo k serveru. Zkus to znovu, až budeš online.",
  );
  await page.context().setOffline(false);
  const sending = page.waitForRequest("**/api/report");
  await page.locator("#feedback-send").click();
  const report = (await sending).postDataJSON();
  expect(report).toMatchObject({
    text: "Klikl jsem na Text na plochu a nic se nestalo",
    platform: "Web",
    screen: "1280×800 @1",
    page: "editor",
    errors: [{ kind: "console", text: 'Sestavení selhalo {"díl":3}', count: 1 }],
    image: expect.stringMatching(/^data:image\/jpeg;base64,/),
  });
  await expect(page.locator("#toast")).toHaveText(/^Díky! Hlášení odesláno \(číslo \d+\)\.$/);
});

test("usage is reported only after the switch in the settings", async ({ page }) => {
  const sent: string[] = [];
  page.on("request", (request) => {
    if (request.url().endsWith("/telemetry")) sent.push(request.postData() ?? "");
  });
  // Reports stay away from pages under automated control.
  await page.addInitScript(() => Object.defineProperty(navigator, "webdriver", { value: false }));
  await page.reload();
  await page.evaluate(() => location.assign("#settings"));
  await page.locator("[data-settings-tab=sync]").click();
  const answered = page.waitForResponse("**/api/telemetry");
  await page.getByLabel("Pomáhat vylepšovat Zelvorn").check();
  await expect(page.locator("#toast")).toHaveText("Anonymní hlášení pádů zapnuto.");
  expect(sent).toEqual([]);
  await page.reload();
  expect((await answered).status()).toBe(200);
  expect(JSON.parse(sent[0] ?? "").events).toMatchObject([{ kind: "event", event: "app_open", meta: {} }]);
});
