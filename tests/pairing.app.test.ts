import type { Page } from "@playwright/test";
import { expect, goTo, test } from "./app.ts";

/** Lets the camera of a device see a picture. */
async function holdBefore(page: Page, picture: Buffer): Promise<void> {
  await page.evaluate(
    async (source) => {
      const image = new Image();
      image.src = source;
      await image.decode();
      const canvas = document.createElement("canvas");
      canvas.width = 640;
      canvas.height = 480;
      const context = canvas.getContext("2d");
      const draw = () => context?.drawImage(image, 150, 70, 340, 340);
      setInterval(draw, 50);
      navigator.mediaDevices.getUserMedia = async () => canvas.captureStream();
    },
    `data:image/png;base64,${picture.toString("base64")}`,
  );
}

test("a device is logged in by its QR code, seen by the camera of another, after a question", async ({
  page: phone,
  openDevice,
}) => {
  const pc = await openDevice();
  await pc.getByRole("tab", { name: "Přihlásit telefonem" }).click();
  await expect(pc.locator(".pair-qr svg")).toBeVisible();
  const code = await pc.locator(".pair-qr").screenshot();

  await goTo(phone, "settings");
  await phone.click("[data-settings-tab=sync]");
  await holdBefore(phone, code);
  await phone.click("#pair-scan");
  await expect(phone.locator("#confirm-title")).toHaveText("Přihlásit to zařízení k tvému účtu?");
  await phone.getByRole("button", { name: "Zrušit" }).click();
  await expect(phone.locator("#pair-scan-status")).toHaveText("Nic se neodeslalo.");
  await expect(pc.locator("#login-screen")).toBeVisible();

  await phone.setInputFiles("#pair-file", { name: "kod.png", mimeType: "image/png", buffer: code });
  await phone.click("#confirm-submit");
  await expect(phone.locator("#pair-scan-status")).toHaveText(/^✓ Hotovo/);
  await expect(pc.locator("#projects-screen")).toBeVisible();
  await expect(phone.locator("#pair-dialog")).toBeHidden();
});

test("a phone's own camera gets from the code to a page that says where to scan it", async ({ page }) => {
  await page.goto("/prihlasit#ZW1.code");
  await expect(page.getByRole("heading")).toHaveText("Tenhle kód se skenuje v aplikaci");
});

test("a picture without a pairing code sends nothing", async ({ page }) => {
  await goTo(page, "settings");
  await page.click("[data-settings-tab=sync]");
  await page.click("#pair-photo");
  const buffer = await page.screenshot();
  await page.setInputFiles("#pair-file", { name: "foto.png", mimeType: "image/png", buffer });
  await expect(page.locator("#pair-scan-status")).toHaveText(/nepodařilo přečíst/);
});
