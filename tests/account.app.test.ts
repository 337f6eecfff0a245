import type { Page } from "@playwright/test";
import { expect, test } from "./app.ts";

const PASSWORD = "tři dlouhá slova";
let people = 0;
/** Every test run has its own server, so a name is new when no other test has used it. */
const newName = () => `Dílna ${process.pid} ${++people}`;

async function register(page: Page, name: string, password = PASSWORD): Promise<void> {
  await page.click("#login-mode");
  await page.fill("#login-username", name);
  await page.fill("#login-password", password);
  await page.fill("#login-password2", password);
  await page.click("#login-submit");
}

async function login(page: Page, name: string, password = PASSWORD): Promise<void> {
  await page.fill("#login-username", name);
  await page.fill("#login-password", password);
  await page.click("#login-submit");
}

test("nothing opens without an account; a new one shows its rescue key, which opens it on another device", async ({
  openDevice,
}) => {
  const name = newName();
  const phone = await openDevice();
  await expect(phone.locator("#login-screen")).toBeVisible();
  await phone.evaluate(() => {
    location.hash = "#settings";
  });
  await expect(phone.locator("#settings-screen")).toBeHidden();

  await register(phone, name, "heslo123");
  await expect(phone.locator("#login-status")).toHaveText(/moc snadné/);
  // Refused again: the question to the server must not have founded the account.
  await phone.click("#login-submit");
  await expect(phone.locator("#login-status")).toHaveText(/moc snadné/);
  await phone.fill("#login-password", PASSWORD);
  await phone.click("#login-submit");
  await expect(phone.locator("#login-status")).toHaveText("Hesla se neshodují.");
  await phone.fill("#login-password2", PASSWORD);
  await phone.click("#login-submit");
  await expect(phone.locator("#recovery-key")).toHaveText(/^KX-/);
  const key = await phone.locator("#recovery-key").innerText();
  await phone.getByText("Mám ho uložený").click();
  await expect(phone.locator("#projects-screen")).toBeVisible();

  const pc = await openDevice();
  await pc.getByText("Zapomenuté heslo?").click();
  await pc.fill("#login-key", "KX-123");
  await pc.click("#login-key-submit");
  await expect(pc.locator("#login-key-status")).toHaveText("Klíč má tvar KX-XXXXXX-XXXXXX-XXXXXX-XXXXXX.");
  await pc.fill("#login-key", key.toLowerCase().replaceAll("-", " "));
  await pc.click("#login-key-submit");
  await expect(pc.locator("#projects-screen")).toBeVisible();
});

test("a mistyped password asks before it founds another account", async ({ openDevice }) => {
  const name = newName();
  await register(await openDevice(), name);
  const pc = await openDevice();
  await login(pc, name, "tři dlouhá slovo");
  await expect(pc.locator("#confirm-title")).toHaveText("Založit nový účet?");
  await pc.getByRole("button", { name: "Zrušit" }).click();
  await expect(pc.locator("#login-status")).toHaveText(/neexistuje\. Zkontroluj překlepy/);
  await login(pc, ` ${name.toUpperCase()} `);
  await expect(pc.locator("#projects-screen")).toBeVisible();
  await expect(pc.locator("#rescue-key-dialog")).toBeHidden();
});
