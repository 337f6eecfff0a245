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
  // Only the hidden part is counted; the reference is not. With a scope the count is skipped
  // altogether.
  expect(half.inspect().warnings).toEqual(["Skryté díly se netisknou ani neukládají: 1."]);
  expect(half.inspect("a").warnings).toEqual([]);
  // The part covers x 45 to 55 and its twin -55 to -45, which makes 110 across.
  const mirrored = readingsOf(box("a", { pos: [50, 5, 0], mirrorX: true }));
  expect(mirrored.inspect()).toMatchObject({ count: 2, errors: [], warnings: [], dimensions: [110, 10, 10] });
  expect(mirrored.inspect("somebody else").count).toBe(0);
  // The first part reaches down to y -1, and the second starts at x 4, inside the first, which
  // ends at 5.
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
