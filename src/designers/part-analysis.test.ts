/*
 * Runs the part analysis against the real mesh library, but with its worker played in the same
 * thread and the exact kernel replaced by a mock. Each test calls `setup` for an empty cache and
 * its own records, and only the loaded library is shared. `asked` lists what reached the worker,
 * so a cache hit shows as a request that is missing there.
 */
import openLibrary from "manifold-3d";
import { expect, test, vi } from "vitest";
import type { CadClient, CsgRequest } from "../cad/cad-interface.ts";
import { previewMesh } from "../cad/mesh-csg.ts";
import type { RecipeNode } from "../core/model/types.ts";
import type { RecipePart } from "./design-template.ts";
import { createPartAnalysis } from "./part-analysis.ts";
import { block } from "./recipe-nodes.ts";
import { meshMetrics, printerPositions } from "./shown-part.ts";

const library = await openLibrary();
// Manifold's classes can't be used before this call.
library.setup();

const part = (root: RecipeNode, x = 0): RecipePart => ({ name: "Díl", root, color: "#78ac9f", x });
const bar = (length: number) => part(block([length, 10, 20], [0, 5, 0]));

/** The analysis with a worker of this thread. It dies when it is asked for a ball. */
function setup() {
  const asked: RecipeNode[] = [];
  const startWorker = () => {
    const worker = {
      terminate() {},
      async postMessage({ id, request }: { id: number; request: CsgRequest }) {
        // The answer must come after `postMessage` has returned, as from a real worker.
        await Promise.resolve();
        asked.push(request.root);
        if (request.root.kind === "primitive") worker.onerror?.({ preventDefault() {} });
        else worker.onmessage?.({ data: { id, answer: previewMesh(library, request.root, request.options) } });
      },
      onmessage: undefined as ((event: unknown) => void) | undefined,
      onerror: undefined as ((event: unknown) => void) | undefined,
    };
    return worker as unknown as Worker;
  };
  // Whatever is asked, this answers with the 1 mm bar, so tests can only count its calls.
  const exact = { analyze: vi.fn(async () => previewMesh(library, bar(1).root)), cancel: vi.fn() };
  return { asked, exact, ...createPartAnalysis(startWorker, () => exact as unknown as CadClient) };
}

test("parts are measured with the gap between them, and lie on the printer with Z up", async () => {
  const { analyzePart } = setup();
  const parts = [await analyzePart(bar(30)), await analyzePart({ ...bar(30), x: 36 })];
  // The bars reach from -15 to 15 and from 21 to 51, hence 66 mm; each holds 30 × 10 × 20 = 6000
  // mm³.
  expect(meshMetrics(parts)).toEqual({
    x: 66,
    y: 10,
    z: 20,
    volumeCm3: 12,
    gramsPla: expect.closeTo(14.88),
    triangles: 24,
  });
  const heights = printerPositions(parts[1]!).filter((_, i) => i % 3 === 2);
  expect([Math.min(...heights), Math.max(...heights)]).toEqual([0, 10]);
});

test("what was computed lately is known at once; the least used goes first", async () => {
  const { asked, known, analyzePart } = setup();
  expect(known(bar(1))).toBeUndefined();
  for (let length = 1; length <= 48; length++) await analyzePart(bar(length));
  // Another colour leaves the key unchanged, so nothing is computed, but the 1 mm bar becomes the
  // latest used. The 49th bar therefore pushes out the 2 mm one.
  await analyzePart({ ...bar(1), color: "#000000" });
  expect(asked).toHaveLength(48);
  await analyzePart(bar(49));
  expect(known(bar(1))).toMatchObject({ color: "#78ac9f" });
  expect(known(bar(2))).toBeUndefined();
});

test("the exact kernel makes what the fast library cannot, also what its worker dies of", async () => {
  const { exact, asked, analyzePart } = setup();
  const ball = part({ kind: "primitive", type: "sphere", size: [10, 10, 10] });
  // The bar is asked for while the ball is still pending, and must not end up at the exact kernel
  // with it.
  await Promise.all([analyzePart(ball), analyzePart(bar(5))]);
  expect(asked).toHaveLength(2);
  expect(exact.analyze).toHaveBeenCalledTimes(1);
});
