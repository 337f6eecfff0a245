import { expect, test } from "../../tests/app.ts";
import type * as Engines from "../../tests/engines.ts";

test("nothing of the kernel is loaded before the first wish; then a part, a text and a preview are computed", async ({
  page,
}) => {
  const loaded: string[] = [];
  page.on("request", (request) => loaded.push(request.url()));
  await page.reload();
  await expect(page.locator("#boot")).toBeHidden();
  expect(loaded.filter((url) => /\.(wasm|ttf)$/.test(url))).toEqual([]);

  const engines = await page.evaluateHandle<typeof Engines>('import("/engines.js")');
  const answers = await engines.evaluate(async ({ createCADClient, loadFont, startMeshCsgWorker, textLoops }) => {
    const text = "Zelvorn";
    const { loops, width, height } = textLoops(await loadFont(), text, 8);
    const plate = { kind: "primitive", type: "box", size: [60, 5, 20] } as const;
    const face = { center: [0, 2.5, 0], normal: [0, 1, 0] } as const;
    const sizes = { width, depth: height, height: 1, u: 0, v: 0 };
    const client = createCADClient();
    const engraved = await client.analyze(
      { kind: "feature", source: plate, face, mode: "cut", profile: "text", text, loops, ...sizes },
      { normalizeResult: true },
    );
    const file = await client.analyze(plate, { exportStep: true });

    const worker = startMeshCsgWorker();
    const preview = await new Promise((resolve) => {
      worker.onmessage = ({ data }) => "isReady" in data || resolve(data);
      worker.postMessage({ id: 1, request: { root: plate } });
    });
    worker.terminate();
    return { volume: engraved.volume, size: engraved.size, step: (await file.text()).slice(0, 12), preview };
  });
  expect(answers).toMatchObject({
    size: [60, 5, 20],
    step: "ISO-10303-21",
    preview: { id: 1, answer: { volume: 6000 } },
  });
  expect(answers.volume).toBeLessThan(5950);
});
