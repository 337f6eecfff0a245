import { chooseInMenu, expect, goTo, makeProject, test } from "../../../tests/app.ts";

test("a first visit is shown around once, and a resting mouse is told what it can do", async ({ page }) => {
  await page.evaluate(() => localStorage.removeItem("trelmo-pc-tour"));
  await makeProject(page, "Krabička");
  const tour = page.locator("#pc-tour");
  const tip = page.locator("#pc-cursor-tip");
  await expect(tour).toContainText("Přidej díl");
  await tour.getByRole("button", { name: "Další" }).click();
  await expect(page.locator("#viewport")).toHaveClass(/pc-tour-target/);

  // Half of a wide screen is no PC's window: the tour ends, and was not seen.
  await page.setViewportSize({ width: 900, height: 800 });
  await expect(tour).toBeHidden();
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.reload();
  await tour.getByRole("button", { name: "Přeskočit" }).click();
  await page.reload();
  await expect(page.locator("#editor-content")).toBeVisible();
  await page.locator("#viewport > canvas").hover();
  await expect(tip).toHaveText("Klikni na díl, nebo přidej nový: Shift+A");
  await expect(tour, "it would be here by now").toBeHidden();
  await page.locator("[data-add=box]").evaluate((add: HTMLElement) => add.click());
  await expect(tip).toHaveText("Chyť díl a táhni po podložce · dvojklik = vybrat plochu");
  await page.keyboard.press("r");
  await expect(tip, "a key changes what the resting mouse can do").toHaveText(/^Táhni kroužek/);

  await page.getByRole("button", { name: "Nápověda" }).click();
  await page.getByRole("menuitemcheckbox", { name: "Bubliny s nápovědou u kurzoru" }).click();
  await expect(page.locator("#toast")).toHaveText("Bubliny s nápovědou vypnuty.");
  await page.getByRole("button", { name: "Nápověda" }).click();
  await page.getByRole("menuitem", { name: "Prohlídka pro začátečníky" }).click();
  await expect(tour).toContainText("1 / 5");
});

test("the page speaks of clicks to a mouse and of taps to a finger, but never changes a person's own words", async ({
  page,
}) => {
  await makeProject(page, "Klepni prstem");
  const note = page.locator("#selection-empty");
  await expect(note).toContainText("Nejprve klikni na díl");
  await expect(page.locator("#project-title")).toHaveText("Klepni prstem");
  await page.setViewportSize({ width: 900, height: 800 });
  await expect(note).toContainText("Nejprve klepni na díl");
  await page.setViewportSize({ width: 1280, height: 800 });
  await expect(note).toContainText("Nejprve klikni na díl");

  const language = page.locator("#setting-language");
  await goTo(page, "settings");
  await page.locator("[data-settings-tab=about]").click();
  await language.selectOption("en");
  await expect(note).toContainText("First tap a part");
  await goTo(page, "editor");
  await chooseInMenu(page, "Help", "Tour for beginners");
  await expect(page.locator("#pc-tour-next"), "on a phone the same word means More").toHaveText("Next");
  await goTo(page, "settings");
  await language.selectOption("cs");
  await expect(note).toContainText("Nejprve klikni na díl");
});
