import { PerspectiveCamera } from "three";
import { expect, test } from "vitest";
import type { Body } from "../../core/model/types.ts";
import { createModelReadings } from "./model-readings.ts";
import { centimetre as box, createSampleScene } from "./sample-scene.ts";

function readingsOf(...bodies: Body[]) {
  const { store, meshes, show } = createSampleScene();
  show(...bodies);
  return createModelReadings({
    store,
    meshes: meshes.all,
    camera: () => new PerspectiveCamera(),
    canvas: {} as HTMLElement,
    size: () => ({ width: 300, height: 150 }),
    isBusy: () => false,
    is3DShown: () => true,
    isModelShown: () => true,
  });
}

test("the report measures what is printed, and names what may go wrong", () => {
  expect(readingsOf(box("a", { hidden: true }), box("b", { reference: true })).inspect()).toMatchObject({
    count: 0,
    errors: ["Model zatím neobsahuje žádné těleso."],
    dimensions: [0, 0, 0],
  });
  const half = readingsOf(box("a"), box("b", { hidden: true }), box("c", { reference: true }));
  expect(half.inspect().warnings).toEqual(["Skryté díly se netisknou ani neukládají: 1."]);
  expect(half.inspect("a").warnings).toEqual([]);
  const mirrored = readingsOf(box("a", { pos: [50, 5, 0], mirrorX: true }));
  expect(mirrored.inspect()).toMatchObject({ count: 2, errors: [], warnings: [], dimensions: [110, 10, 10] });
  expect(mirrored.inspect("somebody else").count).toBe(0);
  const sunk = readingsOf(
    box("a", { pos: [0, 4, 0] }),
    box("b", { pos: [9, 5, 0] }),
    box("c", { pos: [30, 5, 0], type: "cad" }),
  );
  expect(sunk.inspect()).toMatchObject({
    errors: ["Počkej na dokončení výpočtu přesné geometrie.", "Model obsahuje neplatné rozměry."],
    warnings: [expect.stringContaining("pod pracovní rovinou"), expect.stringContaining("se překrývají")],
  });
});

test("only faces that hang above the lowest part count as overhang", () => {
  expect(readingsOf(box("a", { pos: [0, 15, 0] })).overhangStats()).toEqual({ total: 600, over: 0, ratio: 0 });
  const { total, over, ratio } = readingsOf(box("a"), box("b", { pos: [20, 15, 0] })).overhangStats();
  expect([total, over, ratio].map((value) => Math.round(value * 1000) / 1000)).toEqual([1200, 100, 0.083]);
  expect(readingsOf().overhangStats()).toEqual({ total: 0, over: 0, ratio: 0 });
  // Centimetres on a plate: on its top, half beyond its edge, sunk into it.
  const plate = box("plate", { size: [40, 10, 40] });
  const standing = (x: number, y: number) => readingsOf(plate, box("a", { pos: [x, y, 0] })).overhangStats().over;
  expect([standing(0, 15), standing(20, 15), standing(0, 12)].map(Math.round)).toEqual([0, 50, 0]);
  // It stands on one edge, which both triangles of its underside touch.
  const leaning = readingsOf(box("a", { size: [100, 5, 60], pos: [0, 40, 0], rot: [0, 0, 30] }));
  expect(leaning.overhangStats().ratio).toBeCloseTo(0.44, 2);
});
