import { expect, test } from "../../../tests/app.ts";

test("a print that the phone noticed is logged with one press, and the phone tells what runs low", async ({ page }) => {
  await page.evaluate(() => {
    const prints = [{ id: "a", createdAt: 5, brand: "Prusa", job: "Držák", status: "ok", hours: 1.5, grams: 850 }];
    const told: string[] = [];
    const host = {
      getCapturedPrints: () => JSON.stringify(prints),
      dismissCapturedPrint: (id: string) => prints.splice(0, 1, ...prints.filter((print) => print.id !== id)),
      sendLocalNotification: (title: string, _body: string, kind: string) => told.push(title, kind),
      hasPostNotificationsPermission: () => true,
    };
    Object.assign(window, { TrelmoNative: host, told });
    location.assign("#stock");
  });
  await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
  await page.locator("#add-spool-form [name=qty]").fill("5");
  await page.getByRole("button", { name: "Uložit do skladu" }).click();
  await expect(page.locator("#dash-spools .spool-card")).toBeVisible();

  const card = page.locator("#stock-screen [data-captured-prints]");
  await expect(card).toContainText("Prusa · Úspěšný · 1,5 h · 850 g");
  await card.getByRole("button", { name: "✓ Zapsat" }).click();
  await expect(page.locator("#log-form [name=pct]")).toHaveValue("85");
  await page.locator("#log-save").click();
  await expect(card).toBeHidden();
  await expect(page.locator("#kpi-prints")).toHaveText("Podařené: 1 z 1");
  const told = () => page.evaluate(() => (window as unknown as { told: string[] }).told);
  await expect.poll(told).toEqual(["🟠 Dochází filament", expect.stringMatching(/^low-\d+$/)]);

  // Whoever wants no such notification gets none, but the sample of a captured print.
  await page.locator("#app-nav [data-nav=settings]").click();
  await page.locator("[data-settings-tab=notifications]").evaluate((tab: HTMLElement) => tab.click());
  await expect(page.locator("#notif-post-state")).toHaveText("● Oznámení Zelvornu povolena");
  await page.locator("#notif-form [name=notifyLowSpool]").uncheck();
  await page.getByRole("button", { name: "Uložit nastavení notifikací" }).click();
  await page.locator("#notif-try").click();
  await page.locator("#app-nav [data-nav=stock]").click();
  await expect(card).toContainText("Testovací výtisk (Kobra)");
  await page.getByRole("button", { name: "−10 %" }).first().click();
  await expect(page.locator("#print-status")).toContainText("zbývá 5 %");
  expect((await told()).slice(2)).toEqual(["Dokončený tisk · Anycubic", "captured"]);
});
