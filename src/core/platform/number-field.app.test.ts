import type { Locator, Page } from "@playwright/test";
import { describe, inject } from "vitest";
import { add, expect, goTo, makeProject, testInEnglishBrowser, test as usualTest } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

/** Beside the digits; the arrows of the field stand at its end. */
async function besideDigits(field: Locator) {
  const { width } = (await field.boundingBox())!;
  return { position: { x: width - 36, y: 12 } };
}

const isIn = (field: Locator) => field.evaluate((element) => element === document.activeElement);

/** Enter leaves some fields: whoever goes on there comes in again. */
async function enter(page: Page, field: Locator, text: string) {
  await field.click();
  await page.keyboard.type(text);
  await page.keyboard.press("Enter");
  if (!(await isIn(field))) await field.click();
}

/** Firefox tells of a press on an arrow key in these words. */
function stepAsFirefox(element: HTMLElement | SVGElement) {
  const field = element as HTMLInputElement;
  const data = String(field.valueAsNumber + 1);
  const tell = (type: string) =>
    field.dispatchEvent(new InputEvent(type, { inputType: "insertReplacementText", data, bubbles: true }));
  tell("beforeinput");
  field.value = data;
  tell("input");
}

/** The ways into a field, each of which ends in it. */
const WAYS: Record<string, (page: Page, field: Locator) => Promise<unknown>> = {
  async Tab(page, field) {
    await field.focus();
    await page.keyboard.press("Shift+Tab");
    await page.keyboard.press("Tab");
  },
  async "Shift+Tab"(page, field) {
    await field.focus();
    await page.keyboard.press("Tab");
    await page.keyboard.press("Shift+Tab");
  },
  "a click": (_, field) => field.click(),
  "a double click on the digits": (_, field) => field.dblclick({ position: { x: 24, y: 12 } }),
  "a double click beside them": async (_, field) => field.dblclick(await besideDigits(field)),
  "its label": (page, field) =>
    field
      .evaluate((element: HTMLInputElement) => {
        const { x, y } = element.labels![0]!.getBoundingClientRect();
        return [x + 3, y + 3] as const;
      })
      .then(([x, y]) => page.mouse.click(x, y)),
  "a refusal": (page, field) => enter(page, field, "5 q"),
};

/** A field of each kind, with what stands in it. */
const PLACES: readonly {
  name: string;
  value: string;
  open(page: Page): Promise<Locator>;
  /** Where Enter takes the number over, and the field stays. */
  staysAfterEnter?: true;
}[] = [
  {
    name: "a panel that shows rounded numbers",
    value: "-1.25",
    async open(page) {
      await makeProject(page, "Krabička");
      await add(page);
      return page.locator("#rotation input").nth(1);
    },
    staysAfterEnter: true,
  },
  {
    name: "a dialog",
    value: "1250.5",
    async open(page) {
      await goTo(page, "designer");
      await page.locator("#designer-qr-open").click();
      await page.locator("#designer-qr-dialog").getByRole("tab", { name: "QR Platba" }).click();
      return page.locator("#qr-amount");
    },
    staysAfterEnter: true,
  },
  {
    name: "the history",
    value: "-2,5",
    async open(page) {
      await makeProject(page, "Trychtýř");
      await add(page, "🔺 Přechod (loft)");
      await page.locator("#loft-go").click();
      await page.locator(".history-step").click();
      return page.locator(".history-field input").nth(1);
    },
  },
  {
    name: "a form on a screen",
    value: "235.5",
    async open(page) {
      await goTo(page, "settings");
      return page.locator("#printer-form [name=bedY]");
    },
  },
];

usualTest(
  "on an iPhone, too, the keys have a minus where a number may be negative, and letters for a formula",
  async ({ page }) => {
    await makeProject(page, "Trychtýř");
    await add(page, "🔺 Přechod (loft)");
    await page.locator("#loft-go").click();
    await page.locator(".history-step").click();
    const hasDigitsAlone = "[inputmode=decimal], [inputmode=numeric]";
    const ranging = page.locator("#position [min^='-'], #rotation [min^='-']");
    await expect(ranging).toHaveCount(6);
    await expect(page.locator("[min^='-']").and(page.locator(hasDigitsAlone))).toHaveCount(0);
    for (const field of ["#transform-value", "#mesh-edit-amount", ".history-field input"]) {
      await expect(page.locator(field).first()).toBeAttached();
      await expect(page.locator(field).and(page.locator(hasDigitsAlone)), field).toHaveCount(0);
    }
  },
);

usualTest(
  "a price with its unit is taken in Safari, too, which asks about the app's own text once more",
  async ({ page }) => {
    await goTo(page, "designer");
    await page.locator("#designer-qr-open").click();
    await page.locator("#designer-qr-dialog [role=tab][value=payment]").click();
    await page.evaluate(() => {
      const insert = document.execCommand.bind(document);
      document.execCommand = (command, withDialog, data = "") => {
        const question = new InputEvent("beforeinput", { inputType: command, data, bubbles: true, cancelable: true });
        return document.activeElement!.dispatchEvent(question) && insert(command, withDialog, data);
      };
    });
    const field = page.locator("#qr-amount");
    for (const [pasted, value] of Object.entries({ "499 Kč": "499", "1 250,50 Kč": "1250.50" })) {
      await field.fill("");
      await field.blur();
      await field.click();
      await page.keyboard.insertText(pasted);
      await page.keyboard.press("Tab");
      await expect(field, pasted).toHaveValue(value);
    }
  },
);

usualTest("a dead key that was hit before a digit adds no digits", async ({ page }) => {
  await goTo(page, "designer");
  await page.locator("#designer-qr-open").click();
  await page.locator("#designer-qr-dialog [role=tab][value=payment]").click();
  const keys = await page.context().newCDPSession(page);
  await page.locator("#qr-amount").click();
  await keys.send("Input.imeSetComposition", { text: "´", selectionStart: 1, selectionEnd: 1 });
  await keys.send("Input.insertText", { text: "´5" });
  await page.keyboard.type("0");
  await expect(page.locator("#qr-amount")).toHaveValue("50");
});

for (const [language, test] of [
  ["Czech", usualTest],
  ["English", testInEnglishBrowser],
] as const) {
  describe(`in a browser that speaks ${language}`, () => {
    test.for(PLACES)(
      "whoever comes into a field means a new value: $name",
      async ({ value, open, staysAfterEnter }, { page }) => {
        const field = await open(page);
        const ways = staysAfterEnter
          ? {
              ...WAYS,
              Enter: (...[, at]: [Page, Locator]) => enter(page, at, "21"),
              "an arrow key": (_: Page, at: Locator) => at.press("ArrowUp"),
              "an arrow key in Firefox": (_: Page, at: Locator) => at.focus().then(() => at.evaluate(stepAsFirefox)),
            }
          : WAYS;
        for (const [way, comeIn] of Object.entries(ways)) {
          await field.fill(value);
          await field.blur();
          await comeIn(page, field);
          await page.keyboard.type("8");
          await expect(field, `by ${way}`).toHaveValue("8");
        }
        await field.fill(value);
        await field.blur();
        await field.click({ position: { x: 12, y: 12 } });
        await field.click(await besideDigits(field));
        await page.keyboard.type("8");
        await expect(field, "a second click sets the cursor").toHaveValue(`${value}8`);
      },
    );

    test("a dialog that has just opened takes a new value at once", async ({ page }) => {
      await goTo(page, "designer");
      for (const [opener, field] of [
        ["#tolerance-open", "#tolerance-diameter"],
        ["#box-open", "#design-fields [name=width]"],
      ] as const) {
        await page.locator(opener).click();
        await expect(page.locator(field)).toBeFocused();
        await page.keyboard.type("8");
        await expect(page.locator(field)).toHaveValue("8");
        // The first one gives up the number.
        for (const _ of ["number", "dialog"]) await page.keyboard.press("Escape");
      }
    });

    test("letters over a number bring it back with a word; only who deletes it empties the field", async ({ page }) => {
      await goTo(page, "designer");
      await page.locator("#tolerance-open").click();
      const field = page.locator("#tolerance-diameter");
      for (const [keys, value] of [
        [["a", "b"], "12"],
        [["Space"], "12"],
        [["End", "Shift+ArrowLeft", "a"], "12"],
        [["Backspace", "a"], "12"],
        [["a", "Backspace"], ""],
      ] as const) {
        await field.fill("12");
        await field.blur();
        await field.click();
        for (const key of [...keys, "Tab"]) await page.keyboard.press(key);
        await expect(field, keys.join(", ")).toHaveValue(value);
      }
      await expect(page.locator("#toast")).toHaveText("Průměr kolíku (mm): zadej hodnotu od 2 do 20.");
    });

    test("a sign that was typed by mistake and taken back leaves the next number as it is", async ({ page }) => {
      await goTo(page, "designer");
      await page.locator("#tolerance-open").click();
      const field = page.locator("#tolerance-diameter");
      for (const value of ["12", "12.5"]) {
        for (const mistake of ["ř", "*", "/"]) {
          await field.fill(value);
          await field.blur();
          await field.click();
          await page.keyboard.type(mistake);
          for (const key of ["Backspace", "5", "Tab"]) await page.keyboard.press(key);
          await expect(field, `${mistake} over ${value}`).toHaveValue("5");
        }
      }
    });

    test("signs that group thousands aren't taken for decimal ones", async ({ openDevice }) => {
      const storageState = await linkedDevice(inject("app"));
      for (const locale of ["cs-CZ", "en-US"]) {
        const page = await openDevice({ locale, storageState });
        await goTo(page, "designer");
        await page.locator("#designer-qr-open").click();
        await page.locator("#designer-qr-dialog [role=tab][value=payment]").click();
        const field = page.locator("#qr-amount");
        for (const [typed, value] of Object.entries({
          "1,250.50": "1250.50",
          "Kč 1.250,50": "1250.50",
          "1.250.000": "1250000",
          "12.500,-": "12500",
          "1.250": "1.250",
          "12,50": "12.50",
          // Only who reads and writes English means thousands.
          "1,250 Kč": language === "English" && locale === "en-US" ? "1250" : "1.250",
        })) {
          await field.click();
          await field.press("Control+a");
          await page.keyboard.type(typed);
          await expect(field, `${typed} in ${locale}`).toHaveValue(value);
        }
        // What was taken back counts no more.
        for (const [first, keys, next, value] of [
          ["12,5", ["Control+a", "Backspace"], "250,5", "250.5"],
          ["1.250,5", Array(6).fill("Backspace"), "2.500,5", "2500.5"],
          ["1.24", ["Backspace"], "50,5", "1250.5"],
        ] as const) {
          await field.press("Control+a");
          await page.keyboard.type(first);
          for (const key of keys) await page.keyboard.press(key);
          await page.keyboard.type(next);
          await expect(field, `${first}, then ${next} in ${locale}`).toHaveValue(value);
        }
        // In the middle of a number a sign stays where it was typed.
        await field.press("Control+a");
        await page.keyboard.type("1.250");
        for (const key of ["ArrowLeft", ","]) await page.keyboard.press(key);
        await expect(field).toHaveValue("1.250");
      }
    });

    test("the arrows go by one step, for keys, mouse and finger", async ({ openDevice }) => {
      const page = await openDevice({ hasTouch: true, storageState: await linkedDevice(inject("app")) });
      await goTo(page, "designer");
      await page.locator("#tolerance-open").click();
      const field = page.locator("#tolerance-diameter");
      const { width } = (await field.boundingBox())!;
      const littleArrow = { position: { x: width - 18, y: 12 } };
      for (const [way, step] of Object.entries({
        key: () => field.press("ArrowUp"),
        mouse: () => field.click(littleArrow),
        finger: () => field.tap(littleArrow),
      })) {
        await field.fill("12");
        for (const value of ["12.5", "13", "13.5"]) {
          await step();
          await expect(field, way).toHaveValue(value);
        }
      }
      // A busy page is late with its timers.
      await page.evaluate(() => Object.assign(window, { setTimeout: () => 0 }));
      for (const dictated of ["3,5 mm", "3.5 mm"]) {
        await field.press("ArrowUp");
        await page.keyboard.insertText(dictated);
        await expect(field, `${dictated} after a step`).toHaveValue("3.5");
      }
    });
  });
}
