/*
 * Times the editor's everyday work in Chromium: selecting, recolouring, turning the view,
 * exporting and making pictures. A Vite server delivers the app's page, a route swaps its script
 * for the driver, and the benchmarks then send short calls as text to the functions that the
 * driver put on `window`. They all share one page, so what one leaves behind is there for the
 * next.
 */
import { join } from "node:path";
import { chromium } from "@playwright/test";
import { createServer } from "vite";
import { afterAll, bench, describe } from "vitest";

/** The editor in a real browser: the app's page, with a script that drives the editor alone. */
const root = join(import.meta.dirname, "..");
const server = await createServer({
  configFile: join(root, "vite.config.ts"),
  server: { port: 0, fs: { allow: [root] } },
  logLevel: "error",
});
await server.listen();
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? "/usr/bin/chromium" });
const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
await page.route(/\/app\.ts/, (route) =>
  route.fulfill({ contentType: "text/javascript", body: `import "/@fs${root}/bench/editor-page.ts";` }),
);
await page.goto(server.resolvedUrls?.local[0] ?? "");
await page.waitForFunction("window.load");

afterAll(async () => {
  await browser.close();
  await server.close();
});

const runs = { iterations: 10, time: 0, warmupIterations: 2, warmupTime: 0 };
const inPage = (call: string) => async () => void (await page.evaluate(call));

for (const [project, isHeavy] of [
  ["200 parts", false],
  ["the heaviest project: 200 parts and 300,000 mesh triangles", true],
] as const) {
  describe(project, () => {
    for (const [view, hasOutlines] of [
      ["", false],
      [" with outlines", true],
    ] as const) {
      // Selects one part after loading, since `recolor` changes the colour of what is selected.
      const setup = inPage(`load(${isHeavy}, ${hasOutlines}); select(1)`);
      bench(`50 selections${view} (under 400 ms)`, inPage("select(50)"), { ...runs, setup });
      bench(`20 recolours of a box${view} (under 500 ms)`, inPage("recolor(20)"), { ...runs, setup });
    }
  });
}

describe("a turning view", () => {
  bench("60 frames of 200 parts with 300 comments", inPage("turn(60)"), {
    ...runs,
    setup: inPage("load(false, false); document.getElementById('model-dimensions-toggle').click()"),
  });
});

describe("files of the heaviest project", () => {
  for (const form of ["stl", "triangles", "glb", "color3mf"]) {
    // Replaces a promised file by 0, so that sending megabytes from the page to this process isn't
    // timed. A plain result has no `then`, and the call is skipped.
    bench(form, inPage(`exported.${form}().then?.(() => 0)`), {
      ...runs,
      setup: inPage("load(true, false)"),
    });
  }
});

describe("cards", () => {
  bench("30 pictures of 20 parts each", inPage("thumbnails(30)"), runs);
});

describe("the workspace of a PC around 200 parts", () => {
  const setup = inPage("load(false, false); select(1)");
  // Exactly one run without a warm-up, because the setup can't be undone. The two benchmarks below
  // need the workspace that it leaves in the page.
  bench("start", inPage("workspace.start()"), { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0, setup });
  bench("50 selections, without the editor's own work (under 150 ms)", inPage("workspace.select(50)"), {
    ...runs,
    setup,
  });
  bench("the window's width crosses the limit 10 times (under 500 ms)", inPage("workspace.cross(10)"), {
    ...runs,
    setup,
  });
});
