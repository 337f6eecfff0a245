import { inject } from "vitest";
import { expect, goTo, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

test("a browser that refuses notifications isn't said to show them, and its reminders aren't used up", async ({
  openDevice,
}) => {
  const page = await openDevice({ storageState: await linkedDevice(inject("app")), permissions: ["notifications"] });
  const state = page.locator("#notif-post-state");
  await page.evaluate(() => {
    localStorage.setItem("trelmo-notif-prefs-v1", '{"notifyDrying":true}');
    const Real = Notification;
    const counts = { shown: 0 };
    const Counting = class extends Real {
      constructor(title: string, options?: NotificationOptions) {
        super(title, options);
        counts.shown++;
      }
    };
    Object.assign(window, { Notification: Counting, counts });
  });
  await goTo(page, "settings");
  await expect(state).toHaveText("● Oznámení prohlížeče povolena");
  expect(await page.evaluate(() => (window as unknown as { counts: { shown: number } }).counts.shown)).toBe(0);

  // As on Android.
  await page.evaluate(() => {
    class Refusing {
      static permission = "granted";
      constructor() {
        throw new TypeError("Illegal constructor. Use ServiceWorkerRegistration.showNotification() instead.");
      }
    }
    Object.assign(window, { Notification: Refusing });
  });
  await page.locator("#app-nav [data-nav=stock]").click();
  await page.getByRole("button", { name: "＋ Přidat cívku" }).click();
  await page.getByRole("button", { name: "Uložit do skladu" }).click();
  await expect(page.locator("#dash-spools .spool-card")).toBeVisible();
  await page.locator("#app-nav [data-nav=settings]").click();
  await expect(state).toHaveText("○ Tenhle prohlížeč oznámení ukázat neumí");
  expect(await page.evaluate(() => localStorage.getItem("trelmo-dry-rem"))).toBeNull();
});
