import { add, expect, goTo, makeProject, test } from "../../../tests/app.ts";

test("what was typed into a dialog is there again after Escape and after the page was left, until it is sent", async ({
  page,
}) => {
  let questions = 0;
  page.on("dialog", (question) => {
    questions++;
    return question.accept();
  });
  await makeProject(page, "Krabička");
  await add(page);
  const wizard = page.locator("#quote-wizard");
  const fields = () => [
    wizard.getByLabel("Zákazník"),
    wizard.getByLabel("Telefon"),
    wizard.getByLabel("Název položky"),
    wizard.getByLabel("Cena za kus (Kč)"),
  ];
  const typed = ["Jana Malá", "777 123 456", "Magnet", "3.5"];
  const open = () => page.locator("#header-quote").click();
  const expectTyped = async () => {
    for (const [i, field] of fields().entries()) await expect(field).toHaveValue(typed[i]!);
  };
  await open();
  await expect(wizard).toBeVisible();
  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  await page.reload();
  expect(questions, "nothing was typed").toBe(0);

  await open();
  await wizard.getByRole("button", { name: "＋ Přidat položku" }).click();
  for (const [i, field] of fields().entries()) await field.fill(typed[i]!);
  await page.keyboard.press("Tab");
  await page.keyboard.press("Escape");
  await open();
  await expectTyped();
  await page.reload();
  expect(questions).toBe(1);
  await open();
  await expectTyped();
  await page.keyboard.press("Escape");

  await makeProject(page, "Jiná zakázka");
  await add(page);
  await open();
  await expect(wizard.getByLabel("Zákazník")).toHaveValue("");
  await page.keyboard.press("Escape");
  await goTo(page, "projects");
  await page.locator("#projects-screen").getByText("Krabička").click();
  await open();
  await expectTyped();
  await wizard.getByRole("button", { name: "Uložit nabídku" }).click();
  await expect(wizard).toBeHidden();
  await page.reload();
  await open();
  await expect(wizard.getByLabel("Zákazník")).toHaveValue("");
});
