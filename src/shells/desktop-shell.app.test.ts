/*
 * Plays through the PC workspace in a browser page. The first test walks the menu bar of a new
 * project, without a part, with one and after leaving it, and checks which commands are offered
 * and enabled. The second moves the window back and forth between the PC's and the phone's layout
 * while a name is typed, a face is picked and an edge operation stands open. The steps of a test
 * build on each other, so their order matters.
 */
import type { Page } from "@playwright/test";
import { add, chooseInMenu, expect, makeProject, test } from "../../tests/app.ts";
import { MENUS } from "./pc/menu-entries.ts";

/**
 * Locators look the page up anew at every use, so these still fit once the dropdown shows another
 * menu.
 */
const title = (page: Page, name: string) => page.locator("#pc-menubar").getByText(name, { exact: true });
const entries = (page: Page) => page.locator("#pc-dropdown button");
const entry = (page: Page, command: string) => page.locator(`#pc-dropdown [data-command="${command}"]`);

test("the menus offer what is possible now, and nothing of them reaches a part that is out of sight", async ({
  page,
}) => {
  await makeProject(page, "Krabička");
  await title(page, "Soubor").click();
  const offered = new Set<string>();
  for (const [name] of MENUS) {
    // Once one is open, the mouse leads from menu to menu.
    await title(page, name).hover();
    // Waits until the dropdown really belongs to this menu; `all()` below does not wait and could
    // collect the previous menu's buttons.
    await expect(page.locator("#pc-dropdown")).toHaveAccessibleName(name);
    for (const item of await entries(page).all()) offered.add((await item.getAttribute("data-command")) ?? "");
  }
  const missing = MENUS.flatMap(([, groups]) => groups.flat()).filter((command) => !offered.has(command));
  expect(missing, "commands without their tool").toEqual([]);

  await title(page, "Úpravy").hover();
  await expect(entry(page, "remove")).toBeDisabled();
  // A click on the title of the open menu closes it.
  await title(page, "Úpravy").click();
  await expect(page.locator("#pc-dropdown")).toBeHidden();

  await add(page, "Kvádr");
  await chooseInMenu(page, "Zobrazit", "Zobrazení: Hlína");
  await title(page, "Zobrazit").click();
  // The assertion fails when several elements match, so this also proves that just one shading is
  // ticked.
  await expect(page.locator('#pc-dropdown [data-command^="shade"][aria-checked="true"]')).toHaveText(/Hlína/);
  await title(page, "Úpravy").hover();
  await expect(entry(page, "remove")).toBeEnabled();
  const greyInPlaces = await page.locator("button[data-command]").evaluateAll((buttons) => {
    const states = new Set(
      buttons.map((button) => `${button.dataset.command} ${(button as HTMLButtonElement).disabled}`),
    );
    // A command that is grey in one place and enabled in another leaves both "undo true" and "undo
    // false" in the set; the first of the pair is reported.
    return [...states].filter((state) => state.endsWith("true") && states.has(state.replace("true", "false")));
  });
  expect(greyInPlaces, "a command is possible everywhere or nowhere").toEqual([]);

  // The part still exists in the project, but the design is out of sight. Adding needs no part, so
  // `addBox` shows that this alone greys an entry.
  await page.getByRole("button", { name: "← Projekty" }).click();
  await title(page, "Úpravy").click();
  await expect(entry(page, "remove")).toBeDisabled();
  await title(page, "Vložit").hover();
  await expect(entry(page, "addBox")).toBeDisabled();
});

test("the window changes between a PC's and a phone's while somebody works in it", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page, "Kvádr");
  const name = page.locator("#body-name");
  const part = page.locator("#objects .name");
  // No Enter follows, so the name is still being edited when the window shrinks.
  await name.fill("Víko");
  await page.setViewportSize({ width: 900, height: 800 });
  await expect(page.locator("#pc-right")).toBeHidden();
  await expect(page.locator("#mobile-toolbar")).toBeVisible();
  await expect(part, "what was typed counts though its field went away").toHaveText("Víko");

  await page.locator("#workshop-left-toggle").click();
  await page.getByRole("button", { name: "Další úpravy" }).click();
  await name.fill("Dn");
  await page.setViewportSize({ width: 1280, height: 800 });
  await expect(page.locator("#pc-right")).toContainText("Název tělesa");
  // Goes to whatever has the focus: "Dn" becomes "Dno" only if the field keeps focus and caret
  // through its move.
  await page.keyboard.type("o");
  await page.keyboard.press("Enter");
  await expect(part, "typing goes on in the other workspace").toHaveText("Dno");

  await page.locator("[data-pc-pick=face]").click();
  await page.locator("#cad-faces").selectOption({ index: 1 });
  await expect(page.locator("#pc-status-sel")).toContainText("· plocha vybrána");
  const operations = page.locator("#pc-face-ops button:visible");
  const onPc = await operations.allTextContents();
  expect(onPc).toHaveLength(8);
  await page.setViewportSize({ width: 900, height: 800 });
  await expect(page.locator("#context-actions")).toContainText("Plocha vybraná · zvol úpravu");
  // A trial click checks that the button could be pressed, without starting a sketch.
  await page.getByRole("button", { name: "Skica na ploše" }).click({ trial: true });
  await page.setViewportSize({ width: 1280, height: 800 });
  await expect(operations).toHaveText(onPc);

  // An edge operation stands beside the model: until it is through, nothing else changes the part.
  await page.locator("[data-pc-pick=edge]").click();
  await page.getByText("Hrany ze seznamu").click();
  await page.locator("#cad-edge-list input").first().check();
  await page.locator("#cad-fillet").click();
  await title(page, "Úpravy").click();
  await expect(entry(page, "remove")).toBeDisabled();
  // One Escape closes one layer: the dialog must still be visible after the first has closed the
  // menu.
  for (const open of ["#pc-dropdown", "#cad-edge-dialog"]) {
    await expect(page.locator(open)).toBeVisible();
    await page.keyboard.press("Escape");
    await expect(page.locator(open)).toBeHidden();
  }
});
