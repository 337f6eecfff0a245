import { MODERATION_KEY } from "../../../server/trial-server.ts";
import { chooseInMenu, expect, goTo, makeProject, test } from "../../../tests/app.ts";

test("a problem is reported with the last errors and a picture of the model", async ({ page, openDevice }) => {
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
  await page.route("**/api/report", (route) => route.fulfill({ contentType: "text/html", body: "Přihlas se k Wi-Fi" }));
  await page.locator("#feedback-send").click();
  await expect(status).toContainText("Místo serveru odpověděla jiná stránka, nejspíš přihlášení k veřejné Wi-Fi.");
  await page.unroute("**/api/report");
  let typedOn = () => {};
  const typing = new Promise<void>((resolve) => {
    typedOn = resolve;
  });
  await page.route("**/api/report", async (route) => {
    await typing;
    await route.continue();
  });
  const sending = page.waitForRequest("**/api/report");
  await page.locator("#feedback-send").click();
  const report = (await sending).postDataJSON();
  expect(report).toMatchObject({
    text: "Klikl jsem na Text na plochu a nic se nestalo",
    platform: "Web",
    screen: "1280×800 @1",
    page: "editor",
    errors: [{ kind: "console", text: "Sestavení selhalo {…:3}", count: 1 }],
    image: expect.stringMatching(/^data:image\/jpeg;base64,/),
  });
  await page.locator("#feedback-text").fill("A ještě něco dalšího");
  typedOn();
  await expect(page.locator("#toast")).toHaveText(/^Díky! Hlášení odesláno \(číslo \d+\)\.$/);
  await expect(page.locator("#feedback-text")).toHaveValue("A ještě něco dalšího");

  const moderator = await openDevice();
  await moderator.goto("/sprava");
  await moderator.locator("#moderation-key").fill(MODERATION_KEY);
  await moderator.keyboard.press("Enter");
  const received = moderator.locator("#moderation-reports > li").first();
  await received.locator("summary").click();
  await expect(received.locator("pre")).toContainText('"text": "Sestavení selhalo {…:3}"');
  await expect(received.locator("img")).toBeVisible();

  await page.locator("[data-close-dialog=feedback-dialog]").click();
  await goTo(page, "settings");
  await page.getByRole("tab", { name: "O aplikaci" }).click();
  await page.locator("#report-problem-btn").click();
  await expect(page.locator("#feedback-log")).toBeVisible();
  await expect(page.locator("#feedback-shot"), "the model is not on screen").toBeHidden();
  const next = page.waitForRequest("**/api/report");
  await page.locator("#feedback-send").click();
  expect((await next).postDataJSON()).toMatchObject({ page: "settings", image: null });
});

test("usage is reported only after consent, which is asked for once and can be taken back", async ({ page }) => {
  const sent: string[] = [];
  page.on("request", (request) => {
    if (request.url().endsWith("/telemetry")) sent.push(request.postData() ?? "");
  });
  // Nobody is asked, and nothing is sent, under automated control.
  await page.addInitScript(() => Object.defineProperty(navigator, "webdriver", { value: false }));
  await page.clock.install();
  await page.reload();
  await expect(page.locator("#projects-screen")).toBeVisible();
  await page.clock.runFor(1000);
  // The tour comes first, and no question over it.
  await page.locator("[data-tour-close]").click();
  await page.clock.runFor(45_000);
  await expect(page.locator("#confirm-title")).toHaveText("Pomoct vylepšovat Zelvorn?");
  expect(sent).toEqual([]);
  const answered = page.waitForResponse("**/api/telemetry");
  await page.locator("#confirm-submit").click();
  await page.clock.runFor(4_000);
  expect((await answered).status()).toBe(200);
  expect(JSON.parse(sent[0] ?? "").events).toMatchObject([{ kind: "event", event: "app_open", meta: {} }]);

  await goTo(page, "settings");
  await page.locator("[data-settings-tab=sync]").click();
  await page.getByLabel("Pomáhat vylepšovat Zelvorn").uncheck();
  await expect(page.locator("#toast")).toHaveText("Anonymní hlášení pádů vypnuto.");
  await page.reload();
  await expect(page.locator("#app")).toBeVisible();
  await page.clock.runFor(60_000);
  await expect(page.locator("#confirm-dialog")).toBeHidden();
  expect(sent).toHaveLength(1);
});
