import { add, chooseInMenu, expect, goTo, makeProject, silence, test } from "../../../tests/app.ts";

test("a project is shared by a link that opens where nobody is logged in", async ({ page, openDevice }) => {
  await makeProject(page, "Držák na šroubky");
  await add(page);
  await chooseInMenu(page, "Soubor", "Sdílet projekt odkazem…");
  await expect(page.locator("#share-project")).toHaveText("Projekt „Držák na šroubky“ je připravený ke sdílení.");
  const link = await page.locator("#share-link").inputValue();
  expect(new URL(link).pathname).toBe("/app/");
  await expect(page.locator("#share-here-only"), "127.0.0.1 is everybody's own device").toBeVisible();

  const friend = await openDevice();
  // The key must never reach the server.
  const asked: string[] = [];
  friend.on("request", (request) => asked.push(request.url() + (request.postData() ?? "")));
  await friend.goto(link);
  await expect(friend.locator("#toast")).toHaveText("Sdílený projekt „Držák na šroubky“ uložen k tobě.");
  await expect(friend.locator("#login-notice")).toHaveText(/^Projekt „Držák na šroubky“ na tebe čeká/);
  await expect(friend.locator(".login-brand img")).not.toHaveJSProperty("naturalWidth", 0);
  expect(friend.url()).not.toContain("share");
  const key = link.split(".").at(-1) ?? "";
  expect(asked.filter((request) => request.includes(key) && !request.startsWith(link))).toEqual([]);
  await friend.reload();
  await expect(friend.locator("#login-notice")).toHaveText(/^Projekt „Držák na šroubky“ na tebe čeká/);
  await friend.click("#login-mode");
  await friend.fill("#login-username", crypto.randomUUID());
  for (const field of ["#login-password", "#login-password2"]) await friend.fill(field, "tři dlouhá slova");
  await friend.click("#login-submit");
  await friend.getByText("Mám ho uložený").click();
  await expect(friend.locator("#project-title")).toHaveText("Držák na šroubky");
  await expect(friend.locator("#editor-screen")).toBeVisible();
});

test("a link opens in the window where the app already runs, and a wrong one says so", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page);
  // A server that says nothing keeps nobody from going on.
  const speak = await silence(page, "**/api/share");
  await chooseInMenu(page, "Soubor", "Sdílet projekt odkazem…");
  await goTo(page, "library");
  await page.getByRole("button", { name: "Zastavit" }).click();
  await expect(page.locator("#under-way")).toBeEmpty();
  await speak();
  await goTo(page, "editor");

  await page.locator("#header-export").click();
  await page.locator("#share-link-btn").click();
  await expect(page.locator("#share-dialog")).toBeVisible();
  const link = await page.locator("#share-link").inputValue();
  await page.locator("[data-close-dialog=share-dialog]").click();

  await page.evaluate((hash) => location.assign(hash), new URL(link).hash);
  await expect(page.locator("#project-title")).toHaveText("Krabička(1)");
  // The link leads there by way of the projects.
  await expect(page.locator("[data-screen=editor]:not([aria-busy])")).toBeVisible();

  await goTo(page, "projects");
  await page.locator("#share-open-btn").click();
  await page.locator("#share-open-link").fill("https://example.org/");
  await page.keyboard.press("Enter");
  await expect(page.locator("#toast")).toHaveText("Tohle není odkaz na sdílený projekt Zelvorn.");
  await page.locator("#share-open-link").fill(link.slice(0, -3));
  await page.keyboard.press("Enter");
  await expect(page.locator("#toast")).toHaveText("Odkaz je poškozený nebo neúplný (chybí část za #).");
  await expect(page.locator("#toast")).toBeHidden();
  await page.evaluate(() => location.assign("#share=useknutý"));
  await expect(page.locator("#toast")).toHaveText("Odkaz je poškozený nebo neúplný (chybí část za #).");
});
