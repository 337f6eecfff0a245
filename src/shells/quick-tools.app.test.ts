import { expect, makeProject, test } from "../../tests/app.ts";

test("the shelf opens tools for the selected part, and each person chooses what stands on it", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await makeProject(page, "Krabička");
  const toggle = page.locator("#quick-tools-toggle");
  const fan = page.locator("#quick-tools-fan");
  const shortcuts = (place: string) => page.locator(`${place} [data-quick-tool]`);
  await toggle.click();
  await expect(fan.getByRole("button", { name: "Díra" })).toBeDisabled();
  await expect(fan.getByRole("button", { name: "Zrcadlit X" })).toBeDisabled();

  await page.locator("#mobile-toolbar").getByRole("button", { name: "Přidat" }).click();
  await expect(fan, "a press beside the shelf puts it away").toBeHidden();
  await page.getByRole("button", { name: "Kvádr", exact: true }).click();
  await toggle.click();
  await fan.getByRole("button", { name: "Zrcadlit X" }).click();
  await expect(fan).toBeHidden();
  await expect(page.locator("#count")).toHaveText("2");

  await page.locator("#quick-sculpt-toggle").click();
  await page.getByRole("button", { name: "Zatlačit" }).click();
  await expect(page.locator("#sculpt-dialog")).toBeVisible();
  await page.keyboard.press("Escape");

  await toggle.click();
  await fan.getByRole("button", { name: "Všech 16" }).click();
  await page.getByRole("button", { name: "Upravit zkratky" }).click();
  const options = page.locator("#quick-tools-options");
  await expect(options.getByRole("checkbox", { name: "Kvádr" })).toBeDisabled();
  await options.getByRole("checkbox", { name: "Měření" }).uncheck();
  await options.getByRole("checkbox", { name: "Kvádr" }).check();
  await options.getByRole("button", { name: "Kvádr ve vějíři" }).click();
  // The arrow keeps the focus, so the keyboard can press it again and again.
  await options.getByRole("button", { name: "Rozmnožit díl nahoru" }).focus();
  await page.keyboard.press("Enter");
  await page.keyboard.press("Enter");

  await page.keyboard.press("Escape");
  await expect(toggle).toBeFocused();
  await expect(page.locator("#mobile-toolbar"), "Escape closed nothing but the shelf").toBeVisible();
  await page.reload();
  await toggle.click();
  await expect(shortcuts("#quick-tools-fan")).toContainText(["Rozmnožit díl", "Zrcadlit X", "Na podložku", "Kvádr"]);

  await page.setViewportSize({ width: 1280, height: 800 });
  await expect(toggle, "a PC has other ways").toBeHidden();
  await page.setViewportSize({ width: 390, height: 844 });
  await expect(toggle).toBeVisible();
  await expect(fan, "the shelf is closed when it comes back").toBeHidden();
});
