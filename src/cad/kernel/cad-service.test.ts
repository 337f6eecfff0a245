import { expect, test, vi } from "vitest";
import type { CadRequest } from "../cad-interface.ts";
import { box, cut } from "../recipe-samples.ts";
import { createCadService } from "./cad-service.ts";
import { compileKernel } from "./sample-kernel.ts";

const REFUSED = "CAD jádro operaci odmítlo. Zmenši poloměr nebo uprav geometrii.";
const request = (id: number, rest: object) => ({ id, wasmURL: "kernel.wasm", ...rest }) as CadRequest;

test("requests are answered in order, whatever becomes of each; only Czech refusals get through", async () => {
  const { handleCadRequest } = createCadService(() => compileKernel());
  const cube = box(20, 20, 20);
  const edges = [{ type: "LINE", start: [10, -10, 10], end: [10, 10, 10], mid: [10, 0, 10], length: 20 }];
  const finished: number[] = [];
  const answers = await Promise.all(
    [
      { type: "init" },
      { type: "analyze", root: cut(cube, box(30, 30, 30)), options: {} },
      { type: "analyze", root: { kind: "fillet", source: cube, edges, radius: 50 }, options: {} },
      { type: "import-step", root: new TextEncoder().encode("no STEP file").buffer },
      { type: "volume", root: cube },
      { type: "analyze", root: cube, options: { exportStep: true } },
    ].map(async (rest, id) => {
      const reply = await handleCadRequest(request(id, rest));
      finished.push(id);
      return reply;
    }),
  );
  expect(finished).toEqual([0, 1, 2, 3, 4, 5]);
  expect(answers).toEqual([
    { id: 0, result: true },
    { id: 1, error: "Operace by odstranila celé těleso." },
    { id: 2, error: REFUSED },
    { id: 3, error: REFUSED },
    { id: 4, result: expect.closeTo(8000, 6) },
    { id: 5, result: expect.any(Blob) },
  ]);
});

test("a kernel that failed to load is loaded again by the next request", async () => {
  const compile = vi.fn(() => compileKernel()).mockRejectedValueOnce(new Error("Failed to fetch"));
  const { handleCadRequest } = createCadService(compile);
  expect(await handleCadRequest(request(1, { type: "init" }))).toEqual({ id: 1, error: REFUSED });
  expect(await handleCadRequest(request(2, { type: "init" }))).toEqual({ id: 2, result: true });
  expect(await handleCadRequest(request(3, { type: "init" }))).toEqual({ id: 3, result: true });
  expect(compile).toHaveBeenCalledTimes(2);
});

test("a kernel whose heap has grown too large is exchanged, without loading the file again", async () => {
  const compile = vi.fn(() => compileKernel());
  const started = vi.spyOn(WebAssembly, "instantiate");
  const { handleCadRequest } = createCadService(compile, 1);
  const cube = box(10, 10, 10);
  for (const root of [cube, cut(cube, cube), cube]) await handleCadRequest(request(1, { type: "volume", root }));
  expect(started).toHaveBeenCalledTimes(3);
  expect(compile).toHaveBeenCalledTimes(1);
});
