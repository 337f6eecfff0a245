import type { Page } from "@playwright/test";
import { expect, goTo, makeProject, test } from "./app.ts";

const LONG_NAME = "Organizér do šuplíku na šroubováky";

// So much to look at takes a busy machine longer than any other test.
test("every screen and dialog fits every window", { timeout: 600_000 }, async ({ page }) => {
  await makeProject(page, LONG_NAME);
  await makeProject(page, "Box");
  await goTo(page, "projects");
  await page.getByLabel(`Akce projektu ${LONG_NAME}`).click();
  await page.getByRole("button", { name: "Uložit do knihovny" }).click();
  const screens = await screenNames(page);

  const found: string[] = [];
  for (const width of [360, 390, 440, 768, 1000, 1440]) {
    await page.setViewportSize({ width, height: 800 });
    for (const screen of screens) {
      await page.evaluate((name) => location.assign(`#${name}`), screen);
      await expect(page.locator(`[data-screen="${screen}"]:not([aria-busy])`)).toBeVisible();
      found.push(...(await page.evaluate<string[]>(`(${faultsOfScreen})("${width} px, ${screen}", ${faults})`)));
    }
    found.push(...(await page.evaluate<string[]>(`(${faultsOfDialogs})("${width} px", ${faults})`)));
  }
  expect(found).toEqual([]);
});

const screenNames = (page: Page) =>
  page
    .locator("[data-screen]:not([data-screen=login])")
    .evaluateAll((elements) => elements.map((element) => (element as HTMLElement).dataset.screen ?? ""));

/** Runs in the page: looks at the shown screen, and at each of its tabs. */
async function faultsOfScreen(place: string, look: () => string[]): Promise<string[]> {
  // What the page fits to its window by script has its size in the next frame but one.
  const settled = () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
  await settled();
  const found = look().map((fault) => `${place}: ${fault}`);
  const headings = [...document.querySelectorAll("h1, [role=heading]")].filter((heading) => heading.checkVisibility());
  if (headings.length !== 1) found.push(`${place}: ${headings.length} main headings`);
  for (const tab of document.querySelectorAll<HTMLElement>("[data-settings-tab], [data-print-tab]")) {
    if (!tab.checkVisibility()) continue;
    tab.click();
    await settled();
    found.push(...look().map((fault) => `${place}, ${tab.textContent}: ${fault}`));
  }
  return found;
}

/** Runs in the page: opens one dialog after the other. */
async function faultsOfDialogs(place: string, look: () => string[]): Promise<string[]> {
  const found: string[] = [];
  for (const dialog of document.querySelectorAll("dialog")) {
    dialog.showModal();
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    found.push(...look().map((fault) => `${place}, ${dialog.id}: ${fault}`));
    dialog.close();
  }
  return found;
}

/** Runs in the page: sideways scrolling, cut texts, fields without a name, and targets too small for a finger. */
function faults(): string[] {
  const root = document.documentElement;
  const found =
    root.scrollWidth > root.clientWidth ? [`the page scrolls sideways by ${root.scrollWidth - root.clientWidth}`] : [];
  const scope = document.querySelector("dialog[open]") ?? document.body;
  for (const fold of scope.querySelectorAll<HTMLDetailsElement>("details:not(.project-card-menu)")) fold.open = true;
  for (const element of scope.querySelectorAll<HTMLElement>("*")) {
    const { width, height, left, right } = element.getBoundingClientRect();
    if (!width || !height || !element.checkVisibility({ visibilityProperty: true })) continue;
    const name = `${element.tagName.toLowerCase()}#${element.id} "${element.textContent.trim().slice(0, 30)}"`;
    if (left < -1 || right > innerWidth + 1) found.push(`${name} lies outside the window`);

    const hasText = [...element.childNodes].some((node) => node instanceof Text && node.data.trim());
    const mayBeShortened = element.matches(".clip, .project-status *, [title]");
    // The width of a drawing's text means nothing.
    const isCut =
      element instanceof HTMLElement && element.clientWidth > 0 && element.scrollWidth > element.clientWidth + 1;
    if (hasText && isCut && !mayBeShortened) found.push(`${name} is cut`);
    const isField = element.matches(":is(input, select, textarea):not([aria-label], [aria-labelledby])");
    if (isField && !(element as HTMLInputElement).labels?.length) found.push(`${name} has no name`);

    if (root.classList.contains("pc") || !element.matches("button, summary, a[href], input, select, textarea"))
      continue;
    // The cube's faces turn with the view; what is inert only shows how something looks.
    if (element.closest(".view-cube, [inert]")) continue;
    const target = (element.matches("[type=checkbox], [type=radio]") && element.closest("label")) || element;
    const size = target.getBoundingClientRect();
    if (Math.min(size.width, size.height) < 43.5) {
      found.push(`${name} is ${Math.round(size.width)} × ${Math.round(size.height)} px`);
    }
  }
  return found;
}
