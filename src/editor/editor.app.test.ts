import { add, chooseInMenu, expect, makeProject, test } from "../../tests/app.ts";

test("a part is added, changed, undone and still there after a restart", async ({ page }) => {
  await makeProject(page, "Krabička");
  const names = page.locator("#objects .name");

  await add(page, "Kvádr");
  await add(page, "Válec");
  await page.locator("#body-name").fill("Víko");
  await page.locator("#body-name").press("Enter");
  await expect(names).toHaveText(["Kvádr 1", "Víko"]);

  await page.locator("#remove").click();
  await expect(names).toHaveText(["Kvádr 1"]);
  await chooseInMenu(page, "Úpravy", "Zpět");
  await chooseInMenu(page, "Úpravy", "Zpět");
  await expect(names).toHaveText(["Kvádr 1", "Válec 2"]);
  await chooseInMenu(page, "Úpravy", "Vpřed");
  await expect(names).toHaveText(["Kvádr 1", "Víko"]);

  // A locked part refuses to go, and says why.
  await page.getByTitle("Zamknout díl").last().click();
  await page.locator("#remove").click();
  await expect(page.locator("#toast")).toHaveText("Díl je zamčený — nejprve ho odemkni v záložce Díly.");

  await expect(page.locator("#saved")).toHaveText("Uloženo v zařízení");
  await page.reload();
  await expect(names).toHaveText(["Kvádr 1", "Víko"]);
});

test("without WebGL the editor says so, and the rest of the app works on", async ({ page }) => {
  await page.addInitScript(() => {
    HTMLCanvasElement.prototype.getContext = () => null;
  });
  await page.reload();
  await makeProject(page, "Krabička");
  await expect(page.locator("#loading")).toContainText("3D zobrazení není dostupné.");
  await expect(page.locator("[data-add=box]")).toBeDisabled();
  await page.getByRole("button", { name: "← Projekty" }).click();
  await expect(page.locator(".project-card")).toContainText("Krabička");
});

test("an editor without its graphics says so until it has them again, and saves no empty picture", async ({ page }) => {
  await makeProject(page, "Krabička");
  await add(page, "Kvádr");
  const graphics = await page.evaluateHandle(() =>
    document
      .querySelector<HTMLCanvasElement>("#viewport canvas")
      ?.getContext("webgl2")
      ?.getExtension("WEBGL_lose_context"),
  );
  await graphics.evaluate((card) => card?.loseContext());
  await page.locator("#header-export").click();
  await page.getByText("EXPORT PRO HRU").click();
  await page.locator("#export-sprite-top").click();
  const reason = "3D náhled se nepodařilo zobrazit. Načti aplikaci znovu.";
  await expect(page.locator("#toast")).toHaveText(reason);
  await expect(page.locator("#export-dialog")).toBeVisible();
  await expect(page.locator("#viewport")).toContainText(reason);
  await graphics.evaluate((card) => card?.restoreContext());
  await expect(page.locator("#viewport")).not.toContainText(reason);
});

test("the view is set by page events, and the choice outlives a restart", async ({ page }) => {
  await makeProject(page, "Krabička");
  const state = () =>
    page.evaluate(() => {
      let detail: unknown;
      document.addEventListener("trelmo:view-state", (event) => (detail = (event as CustomEvent).detail), {
        once: true,
      });
      document.dispatchEvent(new CustomEvent("trelmo:view-request"));
      return detail;
    });
  const set = (detail: object) =>
    page.evaluate((d) => document.dispatchEvent(new CustomEvent("trelmo:view-set", { detail: d })), detail);
  await set({ shading: "material", texture: "wood", lowPower: false });
  await set({ shading: "clay", ortho: true });
  expect(await state()).toMatchObject({ shading: "clay", texture: "wood", ortho: true, lowPower: false, grid: true });
  await set({ shading: "material" });
  await page.reload();
  await expect(page.locator("#viewport canvas")).toBeVisible();
  expect(await state()).toMatchObject({ shading: "material", texture: "wood", ortho: false, lowPower: false });
});

test("pictures are as sharp as the screen that the window is moved to", async ({ page }) => {
  await makeProject(page, "Krabička");
  await page.evaluate(() =>
    document.dispatchEvent(new CustomEvent("trelmo:view-set", { detail: { lowPower: false } })),
  );
  await chooseInMenu(page, "Vložit", "Trubka po křivce");
  const screen = await page.context().newCDPSession(page);
  for (const deviceScaleFactor of [2, 1]) {
    const size = { width: 1280 - deviceScaleFactor, height: 800 };
    await screen.send("Emulation.setDeviceMetricsOverride", { ...size, deviceScaleFactor, mobile: false });
    for (const picture of [page.locator("#viewport canvas"), page.locator("#tube-canvas")]) {
      const sharpness = () => picture.evaluate((canvas: HTMLCanvasElement) => canvas.width / canvas.clientWidth);
      await expect.poll(sharpness).toBeCloseTo(deviceScaleFactor);
    }
  }
});

test("a view that rests draws nothing, a drag builds nothing, and many edits leave no more behind than a few", async ({
  page,
}) => {
  await page.addInitScript(() => {
    const counts = { draws: 0, uploads: 0, buffers: 0 };
    const { prototype } = WebGL2RenderingContext;
    function count(
      call: "drawElements" | "drawArrays" | "bufferData" | "createBuffer" | "deleteBuffer",
      notice: () => void,
    ) {
      const original = prototype[call] as (...values: unknown[]) => unknown;
      Object.assign(prototype, {
        [call](...values: unknown[]) {
          notice();
          return original.apply(this, values);
        },
      });
    }
    for (const draw of ["drawElements", "drawArrays"] as const) count(draw, () => counts.draws++);
    count("bufferData", () => counts.uploads++);
    count("createBuffer", () => counts.buffers++);
    count("deleteBuffer", () => counts.buffers--);
    Object.assign(window, { counts });
  });
  await page.reload();
  await makeProject(page, "Krabička");
  await add(page, "Kvádr");
  const counts = () => page.evaluate("({ ...counts })") as Promise<Record<"draws" | "uploads" | "buffers", number>>;
  /** Whatever is still to be drawn comes with the next frame. */
  const rested = async () => {
    for (let last = await counts(); ; ) {
      await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
      const now = await counts();
      if (now.draws === last.draws) return now;
      last = now;
    }
  };

  let before = await rested();
  const view = (await page.locator("#viewport canvas").boundingBox())!;
  const [x, y] = [view.x + view.width / 2, view.y + view.height / 2];
  for (const [from, way] of [
    ["the X arrow", [130, 62]],
    ["the empty bed", [-300, 250]],
  ] as const) {
    await page.mouse.move(x + way[0], y + way[1]);
    await page.mouse.down();
    await page.mouse.move(x + way[0] + 60, y + way[1] + 28, { steps: 5 });
    const dragged = await rested();
    expect(dragged.draws, from).toBeGreaterThan(before.draws);
    expect(dragged.uploads, from).toBe(before.uploads);
    await page.mouse.up();
    before = await rested();
  }

  await page.evaluate(async () => {
    const context = document.querySelector<HTMLCanvasElement>("#viewport canvas")?.getContext("webgl2");
    const fate = context?.getExtension("WEBGL_lose_context");
    fate?.loseContext();
    await new Promise((resolve) => setTimeout(resolve, 100));
    fate?.restoreContext();
  });
  await expect(
    async () => expect((await counts()).draws).toBeGreaterThan(before.draws),
    "the view comes back",
  ).toPass();

  const edit = async (times: number) => {
    await page.evaluate(async (edits) => {
      const press = (id: string) => document.getElementById(id)?.click();
      for (let i = 0; i < edits; i++) {
        for (const id of ["transform-plus", "duplicate", "remove"]) press(id);
        if (i % 5 === 0) await new Promise(requestAnimationFrame);
      }
    }, times);
    return (await rested()).buffers;
  };
  const afterFew = await edit(10);
  expect(await edit(60)).toBe(afterFew);
});
