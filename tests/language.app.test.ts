import type { Page } from "@playwright/test";
import { expect, test } from "./app.ts";

const choose = async (page: Page, language: string) => {
  await page.evaluate(() => location.assign("#settings"));
  await page.locator("[data-settings-tab=about]").click();
  await page.locator("#setting-language").selectOption(language);
};

async function makeProject(page: Page, name: string, submit: string) {
  await page.locator("[data-new-project]").first().click();
  await page.locator("#project-name-input").fill(name);
  await page.getByRole("button", { name: submit }).click();
  await expect(page).toHaveURL(/#editor$/);
}

/** Every text and translatable attribute of the page, shown or not. */
const textsOf = (page: Page) =>
  page.evaluate(() => {
    const texts: string[] = [];
    const walker = document.createTreeWalker(document.body);
    for (let node: Node | null = walker.currentNode; node; node = walker.nextNode()) {
      if (node instanceof Text) texts.push(node.data);
      else if (node instanceof Element)
        for (const name of ["title", "placeholder", "aria-label"]) texts.push(node.getAttribute(name) ?? "");
    }
    return texts;
  });

test("the page turns English and back without a trace, but for the user's own words", async ({ page }) => {
  // A project may be called like a button.
  await makeProject(page, "Knihovna", "Vytvořit a otevřít");
  await choose(page, "cs");
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  const czech = await textsOf(page);

  await choose(page, "en");
  await expect(page.locator("html")).toHaveAttribute("lang", "en");
  await expect(page.locator("#app-nav")).toHaveText(/^\s*Projects\s*Library\s*Settings\s*$/);
  await expect(page.locator("#project-title")).toHaveText("Knihovna");
  await expect(page.locator("#project-search")).toHaveAttribute("placeholder", "Find a project…");

  await choose(page, "cs");
  expect(await textsOf(page)).toEqual(czech);
});

test("a browser in another language starts in English, and what the app writes later is English too", async ({
  browser,
  page,
}) => {
  const context = await browser.newContext({ baseURL: page.url(), locale: "de-DE" });
  const foreign = await context.newPage();
  await foreign.goto("/");
  await makeProject(foreign, "Smazat", "Create and open");
  await foreign.evaluate(() => location.assign("#projects"));
  await foreign.getByLabel("Actions for project Smazat").click();
  await foreign.getByRole("button", { name: "Delete" }).click();
  await expect(foreign.locator("#confirm-title")).toHaveText("Delete “Smazat”?");
  await context.close();
});
