import { add, chooseInMenu, expect, goTo, makeProject, test } from "../../../tests/app.ts";

test("keys run commands in the editor and nowhere else, and a person can choose them", async ({ page }) => {
  await makeProject(page, "Krabička");
  const tool = (id: string) => page.locator(`#pc-tools [data-tool="${id}"]`);
  const { keyboard } = page;
  await keyboard.press("r");
  await expect(tool("rotate")).toHaveAttribute("aria-pressed", "true");
  await page.locator("#pc-object-search").focus();
  await keyboard.press("g");
  await expect(page.locator("#pc-object-search")).toHaveValue("g");
  await expect(tool("rotate")).toHaveAttribute("aria-pressed", "true");
  await page.locator("#pc-object-search").fill("");
  await page.locator("#pc-object-search").blur();
  await keyboard.press("Shift+A");
  await expect(page.locator("#pc-add")).toBeVisible();
  await keyboard.press("Escape");
  await expect(page.locator("#pc-add")).toBeHidden();

  await keyboard.press("Shift+?");
  await page.getByRole("button", { name: "Změnit zkratky…" }).click();
  const keyOf = (id: string) => page.locator(`#pc-keys-list [data-bind="${id}"]`);
  const note = page.locator("#pc-keys-note");
  await keyOf("measure").click();
  await expect(keyOf("measure")).toHaveText("Stiskni klávesu…");
  await keyboard.press("Escape");
  await expect(keyOf("measure")).toHaveText("M");
  await keyOf("measure").click();
  await keyboard.press("g");
  await expect(note).toHaveText("G předtím patřilo k „Nástroj Posun“ – tam je teď zkratka prázdná.");
  await expect(keyOf("translate")).toHaveText("—");
  await keyOf("fit").click();
  await keyboard.press("Backspace");
  await expect(note).toHaveText("Zkratka smazána.");
  // Who turns to something else does not choose a key there.
  await keyOf("hole").click();
  await page.locator("#setting-gizmo").focus();
  await expect(keyOf("hole")).toHaveText("H");

  await page.reload();
  await goTo(page, "editor");
  await expect(page.locator("#editor-content")).toBeVisible();
  await keyboard.press("g");
  await expect(tool("measure")).toHaveAttribute("aria-pressed", "true");
  await keyboard.press("Shift+?");
  await expect(page.locator("#pc-shortcuts")).toContainText("—Nástroj Posun");
  await keyboard.press("Escape");
  // So do the menus and the tools themselves.
  await expect(tool("measure")).toHaveAttribute("title", "Měřit (G)");
  await expect(page.locator('#gizmo-bar [data-command="translate"]')).toHaveAttribute("title", "Posun po osách (—)");
  await page.getByRole("button", { name: "Nástroje", exact: true }).click();
  await expect(page.locator('#pc-dropdown [data-command="measure"] kbd')).toHaveText("G");
});

test("a field gives the keys back with Enter, which takes its value, and with Escape, which leaves the old one", async ({
  page,
}) => {
  await makeProject(page, "Krabička");
  await add(page, "Kvádr");
  const width = page.locator("#dimensions input").first();
  const sizes = page.locator("#pc-status-sel");
  const { keyboard } = page;
  await width.fill("60");
  await keyboard.press("Enter");
  await expect(sizes).toContainText("60 × 40 × 40 mm");
  await keyboard.press("Control+z");
  await expect(sizes).toContainText("40 × 40 × 40 mm");
  await width.fill("70");
  await keyboard.press("Escape");
  await expect(sizes).toContainText("40 × 40 × 40 mm");

  // The first click selects, both decimal signs count, and once the field is left, undo belongs to the model.
  await width.click();
  await keyboard.type("62,5");
  await keyboard.press("Tab");
  await keyboard.type("30.5");
  await keyboard.press("Tab");
  await expect(sizes).toContainText("62.5 × 30.5 × 40 mm");
  await keyboard.press("Control+z");
  await expect(sizes).toContainText("62.5 × 40 × 40 mm");
  await keyboard.press("Control+z");
  await expect(sizes).toContainText("40 × 40 × 40 mm");

  // A click into a value that is still marked means another one, and a sum is refused instead of read as 802.
  await width.selectText();
  await width.click();
  await keyboard.type("80/2");
  await expect(page.locator("#toast")).toHaveText("Napiš jedno číslo, pole samo nepočítá.");
  await keyboard.press("Enter");
  await expect(width).toHaveValue("40");
  await width.selectText();
  await width.click();
  await keyboard.type("2 cm");
  await keyboard.press("Enter");
  await expect(page.locator("#toast")).toHaveText("Šířka X: napiš jen číslo, bez jednotky.");
  await expect(width).toHaveValue("40");
  await width.selectText();
  await width.click();
  await keyboard.type("45 mm");
  await keyboard.press("Enter");
  await expect(sizes).toContainText("45 × 40 × 40 mm");
  await keyboard.press("Control+z");
  await width.selectText();
  await width.click();
  await keyboard.type("3");
  await expect(width).toHaveValue("3");
  await keyboard.press("Escape");

  // The same in a dialog, which does nothing with the old value either.
  await page.getByRole("button", { name: "⠿ Rozmnožit do řady / kruhu" }).click();
  const step = page.locator("#pattern-step");
  await step.click();
  await keyboard.type("80/2");
  await keyboard.press("Enter");
  await expect(step).toHaveValue("45");
  await expect(page.locator("#pattern-dialog")).toBeVisible();
  await keyboard.press("Escape");

  // A field at rest shows few decimals; whoever steps on from it loses none.
  await width.fill("62.25");
  await keyboard.press("Tab");
  await expect(width).toHaveValue("62.3");
  await keyboard.press("Shift+Tab");
  await keyboard.press("ArrowUp");
  await expect(width).toHaveValue("63.25");
  // What is marked before the click, Safari takes away after it: the next digit would be one more.
  await keyboard.press("Tab");
  const marked = () => page.evaluate(() => String(getSelection()));
  await width.hover();
  await page.mouse.down();
  await expect(width).toHaveValue("63.25");
  expect(await marked()).toBe("");
  await page.mouse.up();
  expect(await marked()).toBe("63,25");
  for (const _ of [1, 2]) await keyboard.press("Control+z");

  // The wheel scrolls over the field that has the focus.
  await width.focus();
  await width.hover();
  await page.mouse.wheel(0, 60);
  await expect.poll(() => page.locator("#pc-pane-object").evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0);
  await expect(width).toHaveValue("40");
  // A trackpad turns it on for a second, and what is typed by then comes in.
  const isWritten = await width.evaluate((field) => {
    field.dispatchEvent(new WheelEvent("wheel", { bubbles: true }));
    field.dispatchEvent(new KeyboardEvent("keydown", { key: "5", bubbles: true }));
    return !(field as HTMLInputElement).readOnly;
  });
  expect(isWritten).toBe(true);

  // A size that is pressed on the model is edited, wherever its field has gone.
  await chooseInMenu(page, "Zobrazit", "Kóty rozměrů");
  await page.getByRole("button", { name: "Poloha, otočení a rozměr" }).click();
  await keyboard.press("n");
  await page.getByRole("button", { name: "Šířka 40 mm" }).click();
  await expect(width).toBeFocused();
  await width.click();
  await keyboard.type("50");
  await keyboard.press("Enter");
  await expect(sizes).toContainText("50 × 40 × 40 mm");
});

test("a part is added by keys alone: what a key opens has the focus, and keeps it until it is closed", async ({
  page,
}) => {
  await makeProject(page, "Krabička");
  const { keyboard } = page;
  const focused = page.locator("#pc-add :focus");
  await keyboard.press("Shift+A");
  await expect(focused).toHaveText("Kvádr");
  await keyboard.press("Shift+Tab");
  await expect(focused).toBeVisible();
  await keyboard.press("Tab");
  await keyboard.press("Enter");
  await expect(page.locator("#objects .name")).toHaveText(["Kvádr 1"]);
  await expect(page.locator("#pc-add")).toBeHidden();

  // The tab key is a command until it has led to a control.
  await keyboard.press("Tab");
  await expect(page.locator("#mesh-edit-dialog")).toBeVisible();
  await keyboard.press("Escape");
  await page.locator("#rotation input").last().focus();
  for (const _ of [1, 2, 3]) await keyboard.press("Tab");
  await expect(page.locator("#mesh-edit-open")).toBeFocused();
});

test("Enter does what a dialog is for that a key has opened", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page);
  for (const key of ["h", "Enter"]) {
    // Held for a moment too long, it types nothing into the dialog that it has opened.
    for (const _ of [1, 2]) await page.keyboard.down(key);
    await page.keyboard.up(key);
  }
  await expect(page.locator("#toast")).toHaveText("Průchozí díra vytvořena");
  // The browser takes the focus out of a closed dialog with its next picture.
  await expect(page.locator("body")).toBeFocused();
  await page.keyboard.press("Control+e");
  await expect(page.getByRole("button", { name: "↓ Barevný 3MF" })).toBeFocused();
});
