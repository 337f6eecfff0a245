import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { entriesOf } from "../tools/dictionaries.ts";
import { typeset } from "../tools/typesetting.ts";
import { expect, goTo, test } from "./app.ts";
import { linkedDevice } from "./linked-device.ts";

const choose = async (page: Page, language: string) => {
  await goTo(page, "settings");
  await page.locator("[data-settings-tab=about]").click();
  await page.locator("#setting-language").selectOption(language);
};

async function makeProject(page: Page, name: string, submit: string) {
  await page.locator("[data-new-project]").first().click();
  await page.locator("#project-name-input").fill(name);
  await page.getByRole("button", { name: submit }).click();
  await expect(page).toHaveURL(/#editor$/);
}

/**
 * The page's texts and translatable attributes, shown or not, but for the user's own, the names of keys, and what the app
 * reports by itself.
 */
const textsOf = (page: Page) =>
  page.evaluate(() => {
    const texts: string[] = [];
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_ALL, (node) =>
      node instanceof Element && node.matches('[role="status"], [translate="no"], kbd')
        ? NodeFilter.FILTER_REJECT
        : NodeFilter.FILTER_ACCEPT,
    );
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
  // It comes when the app rests, or with its first visit, and has texts of its own.
  await goTo(page, "photo");
  await choose(page, "cs");
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  const czech = await textsOf(page);

  await choose(page, "en");
  await expect(page.locator("html")).toHaveAttribute("lang", "en");
  await expect(page.locator("#app-nav")).toHaveText(
    /^\s*Projects\s*Designer\s*Library\s*Print\s*Upload\s*Settings\s*$/,
  );
  await expect(page.locator("#project-title")).toHaveText("Knihovna");
  await expect(page.locator("#project-search")).toHaveAttribute("placeholder", "Find a project…");

  const known = new Set(entriesOf("i18n-en.json").map(({ czech }) => typeset(czech)));
  const english = await textsOf(page);
  const left = czech.filter((text, i) => text === english[i] && /\p{L}{3}/u.test(text) && !known.has(text.trim()));
  expect(left, "These need an English text").toEqual([]);

  await choose(page, "cs");
  await expect.poll(() => textsOf(page)).toEqual(czech);
});

test("a browser in another language starts in English, and what the app writes later is English too", async ({
  openDevice,
}) => {
  const page = await openDevice({ locale: "de-DE", storageState: await linkedDevice(inject("app")) });
  await expect(page.locator("#add-spool-material option").last()).toHaveText("Other");
  await makeProject(page, "Smazat", "Create and open");
  await goTo(page, "projects");
  await page.getByLabel("Actions for project Smazat").click();
  await page.getByRole("button", { name: "Delete" }).click();
  await expect(page.locator("#confirm-title")).toHaveText("Delete “Smazat”?");
});
