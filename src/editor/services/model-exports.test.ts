import type { WebGLRenderer } from "three";
import { expect, test, vi } from "vitest";
import type { Body } from "../../core/model/types.ts";
import type { ColorMeshPart } from "../../exchange/exchange-interface.ts";
import type { EditorContext } from "../editor-context.ts";
import { centimetre as box, createSampleScene } from "../scene/sample-scene.ts";
import { createModelExports } from "./model-exports.ts";

function exportsOf(...bodies: Body[]) {
  const { store, meshes, show } = createSampleScene();
  show(...bodies);
  const written = vi.fn(async (_parts: readonly ColorMeshPart[]) => new Uint8Array());
  const ctx = { store, meshes: meshes.all, exact: () => ({ isBusy: () => false }) };
  const writers = { export3MF: written, exportMeshesToGLB: () => new Uint8Array(), slice: vi.fn() };
  const exports = createModelExports(ctx as unknown as EditorContext, writers, {} as WebGLRenderer);
  return { ...exports, written };
}

const range = (values: ArrayLike<number>, axis: number) => {
  const own = Array.from(values).filter((_, i) => i % 3 === axis);
  return [Math.min(...own), Math.max(...own)];
};

test("files for slicers have Z up; hidden and reference parts stay at home", async () => {
  const { exportSTL, export3MF, written, printTriangles } = exportsOf(
    box("a", { pos: [0, 5, 30] }),
    box("b", { hidden: true }),
    box("c", { reference: true }),
  );
  const stl = new DataView(exportSTL().buffer);
  expect([stl.getUint32(80, true), stl.byteLength]).toEqual([12, 84 + 12 * 50]);
  const corners = Array.from({ length: 12 * 9 }, (_, i) =>
    stl.getFloat32(84 + Math.floor(i / 9) * 50 + 12 + (i % 9) * 4, true),
  );
  await export3MF("Box");
  const [part] = written.mock.lastCall?.[0] ?? [];
  for (const positions of [corners, part?.positions ?? []]) {
    expect([0, 1, 2].map((axis) => range(positions, axis))).toEqual([
      [-5, 5],
      [-35, -25],
      [0, 10],
    ]);
  }
  expect(range(printTriangles("a"), 2)).toEqual([25, 35]);
  expect(printTriangles("b")).toHaveLength(0);
});

test("painted faces keep their colours, and a mirrored twin takes the part's own", async () => {
  const { export3MF, written } = exportsOf(
    box("a", { color: "#111111", faceColors: { "m:0": "#ff0000" }, pos: [20, 5, 0], mirrorX: true }),
  );
  await export3MF("Box");
  const [part, twin] = written.mock.lastCall?.[0] ?? [];
  expect(part?.colors.filter((color) => color === "#ff0000")).toHaveLength(2);
  expect(new Set(twin?.colors)).toEqual(new Set(["#111111"]));
});

test("nothing leaves the editor while an exact surface is being computed", async () => {
  const { exportSTL, export3MF } = exportsOf(box("a", { type: "cad" }));
  expect(() => exportSTL()).toThrow("Nejdřív dokonči načtení přesné geometrie.");
  await expect(export3MF("Box")).rejects.toThrow("Počkej na dokončení geometrie.");
});
