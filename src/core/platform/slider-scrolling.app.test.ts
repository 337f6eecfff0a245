import { inject } from "vitest";
import { expect, goTo, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";

test("a finger that scrolls leaves the slider under it, and one that slides or taps moves it", async ({
  openDevice,
}) => {
  const page = await openDevice({
    storageState: await linkedDevice(inject("app")),
    viewport: { width: 820, height: 560 },
    hasTouch: true,
    isMobile: true,
  });
  const hand = await page.context().newCDPSession(page);
  await goTo(page, "stock");
  await page.getByRole("button", { name: "Přidat cívku" }).first().tap();
  const slider = page.locator("#add-spool-pct");
  const swipe = async (dx: number, dy: number) => {
    await slider.scrollIntoViewIfNeeded();
    const { x, y, width, height } = (await slider.boundingBox())!;
    const touch = (type: "touchStart" | "touchMove", toX = 0, toY = 0) =>
      hand.send("Input.dispatchTouchEvent", {
        type,
        touchPoints: [{ x: x + width * 0.4 + toX, y: y + height / 2 + toY }],
      });
    await touch("touchStart");
    // No finger rests quite still.
    await touch("touchMove", 4);
    for (const share of [0.25, 0.5, 0.75, 1]) await touch("touchMove", dx * share, dy * share);
    await hand.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  };
  const shown = page.locator("#add-spool-pct-text");

  await swipe(3, -120);
  await expect(slider).toHaveValue("100");
  await expect(shown).toHaveText("100 %");
  await swipe(60, 3);
  await expect(shown).not.toHaveText("100 %");
  await swipe(0, 0);
  await expect(shown).toHaveText("40 %");
});
