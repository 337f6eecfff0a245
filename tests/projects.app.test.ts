import type { Page } from "@playwright/test";
import { add, chooseInMenu, expect, goTo, makeProject as makeAndOpen, test } from "./app.ts";

const menuOf = (page: Page, name: string) => page.getByLabel(`Akce projektu ${name}`, { exact: true });

async function nameIt(page: Page, name: string) {
  await page.getByLabel("Název projektu").fill(name);
  await page.locator("#name-submit").click();
  await expect(page.locator("#name-dialog")).toBeHidden();
}

async function makeProject(page: Page, name: string) {
  await makeAndOpen(page, name);
  await goTo(page, "projects");
}

async function addSubProject(page: Page, root: string, name: string) {
  await menuOf(page, root).click();
  await page.locator(".menu").getByText("＋ Podprojekt").click();
  await nameIt(page, name);
  await expect(page).toHaveURL(/#editor$/);
  await goTo(page, "projects");
}

test("projects are named, grouped, found, copied and removed", async ({ page }) => {
  await makeProject(page, "Box");
  await expect(page.locator("#project-search-row")).toBeHidden();
  await makeProject(page, "Držák");
  await addSubProject(page, "Box", "Víko");
  await addSubProject(page, "Box", "Plate 2");
  const cards = page.locator(".project-open:visible b");
  await expect(cards).toHaveText(["Držák", "Box"]);

  await page.locator("#project-search").fill("viko");
  await expect(cards).toHaveText(["Box"]);
  await expect(page.locator(".sub-open:visible b")).toHaveText(["Víko"]);
  await expect(page.locator(".subs-head:visible span")).toHaveText("Podprojekty / platy (2)");
  await page.locator("#project-search").fill("nic takového");
  await expect(page.locator("#search-empty")).toBeVisible();
  await page.locator("#project-search").fill("");

  await menuOf(page, "Držák").click();
  await page.getByRole("button", { name: "Přejmenovat", exact: true }).click();
  await nameIt(page, "BOX");
  await expect(cards).toHaveText(["BOX(1)", "Box"]);
  await menuOf(page, "Plate 2").click();
  await page.getByRole("button", { name: "Kopie", exact: true }).click();
  await expect(page.locator(".sub-open b")).toHaveText(["Plate 2", "Plate 2", "Víko"]);

  // The open project lies under the removed root, so it goes too.
  await expect(page.locator("#project-title")).toHaveText("Plate 2");
  await menuOf(page, "Box").click();
  await page.getByRole("button", { name: "Smazat", exact: true }).click();
  await expect(page.locator("#confirm-description")).toContainText("podprojektů (3)");
  await page.getByRole("button", { name: "Smazat projekt" }).click();
  await expect(cards).toHaveText(["BOX(1)"]);
  await expect(page.locator("#project-title")).toHaveText("Zelvorn");
  await page.reload();
  await expect(page.locator("#project-title")).toHaveText("Zelvorn");
});

test("a card menu stays between the header and the bar at the lower edge", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 640 });
  for (const name of ["A", "B", "C", "D"]) await makeProject(page, name);
  const menu = page.locator(".project-card-menu .menu");
  for (const name of ["A", "B", "C", "D"]) {
    await menuOf(page, name).click();
    await expect(menu).toHaveCount(1);
    const [box, header, bar] = await Promise.all(
      [menu, page.locator(".app-header"), page.locator("#app-nav")].map((part) => part.boundingBox()),
    );
    if (!box || !header || !bar) throw new Error("Nothing is shown.");
    expect(box.y).toBeGreaterThanOrEqual(header.y + header.height);
    expect(box.y + box.height).toBeLessThanOrEqual(bar.y);
    await page.keyboard.press("Escape");
    await expect(menu).toHaveCount(0);
  }
});

test("parts go into the library under tags, and back into a project", async ({ page }) => {
  await makeProject(page, "Box");
  await goTo(page, "editor");
  await add(page);
  await page.keyboard.press("Control+z");
  await expect(page.locator("#objects")).not.toContainText("Kvádr");
  await page.keyboard.press("Control+y");
  await expect(page.locator("#objects")).toContainText("Kvádr");

  await chooseInMenu(page, "Soubor", "Uložit díly do Knihovny");
  await page.locator("dialog[open]").getByLabel("Název", { exact: true }).fill("Kostka");
  await page.getByLabel("Štítky oddělené čárkou").fill(" Držák, dílna, držák ,, ");
  await page.locator("#library-save").click();
  await goTo(page, "library");
  await expect(page.locator("#library-tags button")).toHaveText(["držák", "dílna"]);
  await page.locator("#library-query").fill("drz");
  await expect(page.locator("#library-list .project-card:visible")).toHaveCount(1);
  await page.getByRole("button", { name: "dílna", exact: true }).click();

  await page.getByLabel("Akce položky Kostka").click();
  await page.getByText("Vložit do projektu Box").click();
  await expect(page.locator("#editor-content")).toBeVisible();
  await expect(page.locator("#objects")).toContainText("Kvádr");
  await expect(page.locator("#count")).toHaveText("2");

  await goTo(page, "library");
  await page.getByLabel("Otevřít kopii projektu Kostka").dblclick();
  await expect(page.locator("#project-title")).toHaveText("Kostka");
  await goTo(page, "projects");
  await expect(page.locator("#project-list .project-card")).toHaveCount(2);

  await goTo(page, "library");
  await page.getByLabel("Akce položky Kostka").click();
  await page.getByLabel("Odebrat z Knihovny Kostka").click();
  await page.getByRole("button", { name: "Odebrat z Knihovny", exact: true }).click();
  await expect(page.locator("#library-empty")).toBeVisible();
});

test("settings last: the form when it is saved, reduced motion at once", async ({ page }) => {
  await goTo(page, "settings");
  await page.getByRole("tab", { name: "Modelování" }).click();
  await page.getByLabel("Výchozí kamera").selectOption("Ortografická (Ortho)");
  await page.getByLabel("Výchozí vůle (mm)").fill("0");
  await page.getByText("Uložit nastavení", { exact: true }).click();
  await expect(page.locator("#cad-settings-status")).toHaveText("✓ Nastavení modelování uloženo");
  await page.getByLabel("Omezit animace a blikání").check();
  await page.reload();
  await expect(page.getByLabel("Výchozí kamera")).toHaveValue("true");
  await expect(page.getByLabel("Výchozí vůle (mm)")).toHaveValue("0");
  await expect(page.locator("body")).toHaveClass(/reduced-motion/);
});

test("a name and tags that are typed in dialogs of two windows both stay, and a name that gave way is named", async ({
  page,
}) => {
  await makeProject(page, "Krabička");
  const other = await page.context().newPage();
  await other.goto("/");
  const choose = async (one: Page, action: string) => {
    await one
      .getByLabel(/^Akce .* Krabička$/)
      .filter({ visible: true })
      .click();
    await one.getByRole("button", { name: action, exact: true }).last().click();
  };
  await choose(page, "Uložit do knihovny");
  await expect(page.locator("#toast")).toContainText("Kopie projektu uložena");
  for (const one of [page, other]) await choose(one, "Přejmenovat");
  await nameIt(other, "Box");
  await nameIt(page, "Bedna");
  const notes = page.locator("#merge-notes-list li");
  await expect(notes).toHaveText(/název: platí „Bedna“, na druhém místě bylo „Box“/);

  for (const one of [page, other]) {
    await goTo(one, "library");
    await choose(one, "Název a štítky");
  }
  await other.locator("#library-labels").fill("dílna");
  await page.locator("#library-name").fill("Krabice");
  for (const one of [other, page]) {
    await one.locator("#library-save").click();
    await expect(one.locator("#library-edit")).toBeHidden();
  }
  await expect(page.locator("#library-list")).toContainText("Krabice");
  await expect(page.locator("#library-tags button")).toHaveText(["dílna"]);
});
