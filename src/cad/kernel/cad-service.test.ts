import { expect, test, vi } from "vitest";
import type { CadQuestion } from "../cad-interface.ts";
import { box, cut } from "../recipe-samples.ts";
import { createCadService } from "./cad-service.ts";
import { compileKernel } from "./sample-kernel.ts";

const REFUSED = "CAD jádro operaci odmítlo. Zmenši poloměr nebo uprav geometrii.";

test("only Czech refusals get through, and none keeps the kernel from the next request", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const kernel = await compileKernel();
  const answer = createCadService();
  const cube = box(20, 20, 20);
  const edges = [{ type: "LINE", start: [10, -10, 10], end: [10, 10, 10], mid: [10, 0, 10], length: 20 }] as const;
  const questions: CadQuestion[] = [
    { type: "analyze", root: cut(cube, box(30, 30, 30)), options: {} },
    { type: "analyze", root: { kind: "fillet", source: cube, edges, radius: 50 }, options: {} },
    { type: "import-step", root: new TextEncoder().encode("ISO-10303-21;").buffer },
    { type: "volume", root: cube },
    { type: "analyze", root: cube, options: { exportStep: true } },
  ];
  const outcomes: unknown[] = [];
  for (const question of questions) {
    outcomes.push(await answer({ ...question, kernel }).catch((error: Error) => error.message));
  }
  expect(outcomes).toEqual([
    "Operace by odstranila celé těleso.",
    REFUSED,
    expect.stringContaining("Soubor STEP je poškozený"),
    expect.closeTo(8000, 6),
    expect.any(Blob),
  ]);
});

test("a kernel whose heap has grown too large is exchanged", async () => {
  const kernel = await compileKernel();
  const started = vi.spyOn(WebAssembly, "instantiate");
  const answer = createCadService(1);
  const cube = box(10, 10, 10);
  for (const root of [cube, cut(cube, cube), cube]) await answer({ type: "volume", root, kernel }).catch(() => {});
  expect(started).toHaveBeenCalledTimes(3);
});
