/*
 * Holds the fast mesh preview against the exact kernel. Both libraries are loaded once, then the
 * same recipes go through previewMesh and analyzeRecipe, and volume, size and origin must agree
 * within tolerances. Catalogue shapes are also compared as displayed, and the last test covers
 * parts lying apart and refusals.
 */
import openLibrary from "manifold-3d";
import { expect, test } from "vitest";
import { geometry } from "../core/geometry/display-geometry.ts";
import { volumeInside } from "../core/geometry/enclosure.ts";
import { cornersOf } from "../core/geometry/three-surface.ts";
import { isMeshLike, localRecipe } from "../core/model/cad-schema.ts";
import { PRESETS, presetBody, presetDefaults } from "../core/model/preset-schema.ts";
import type { RecipeNode } from "../core/model/types.ts";
import { analyzeRecipe } from "./kernel/recipe-analyze.ts";
import { loadKernel } from "./kernel/sample-kernel.ts";
import { previewMesh } from "./mesh-csg.ts";
import { box, cut, placed, rod, union } from "./recipe-samples.ts";

const library = await openLibrary();
// The library's classes can't be used before this call.
library.setup();
const oc = await loadKernel();

/** Every shape of the catalogue that exact parts can be made of. */
const SHAPES = PRESETS.map(({ id, size }) => ({ name: id, body: presetBody(id, size, presetDefaults(id)) })).filter(
  ({ body }) => !isMeshLike(body),
);
const holes = [{ x: 5, z: -8, diameter: 6 }];

// The prow is left out because previewMesh refuses it, as the last test shows.
test.each<[string, RecipeNode]>([
  ["drilled box", { kind: "primitive", type: "box", size: [40, 10, 30], holes }],
  ["sphere", { kind: "primitive", type: "sphere", size: [20, 30, 40] }],
  ["cone", { kind: "primitive", type: "cone", size: [20, 30, 40] }],
  ...SHAPES.filter(({ name }) => name !== "prow").map(({ name, body }): [string, RecipeNode] => [
    name,
    localRecipe(body),
  ]),
  ["turned", placed({ kind: "preset", shape: "wedge", size: [40, 25, 30], params: {} }, [1, 2, 3], [20, 50, 70])],
  ["chain of cuts", cut(cut(box(40, 10, 30), placed(rod(6, 20), [10, 0, 0])), placed(rod(8, 20), [-10, 0, 5]))],
])("a preview lies where the exact solid does: %s", (_, recipe) => {
  const preview = previewMesh(library, recipe, { normalizeResult: true });
  const exact = analyzeRecipe(oc, recipe, { normalizeResult: true });
  // Flat facets lie inside the curves, so a preview may lose up to 7 % of the volume but hardly
  // gain any.
  expect(preview.volume / exact.volume).toBeGreaterThan(0.93);
  expect(preview.volume / exact.volume).toBeLessThan(1.02);
  preview.size.forEach((length, axis) => {
    expect(Math.abs(length - exact.size[axis]!)).toBeLessThan(0.5);
    expect(Math.abs(preview.origin[axis]! - exact.origin[axis]!)).toBeLessThan(0.3);
  });
  // A normalised mesh is centred on zero: a longest side of 40 reaches 20, and doubled gives 40
  // again.
  expect(Math.max(...preview.mesh.vertices) * 2).toBeCloseTo(Math.max(...preview.size), 3);
});

test.each(SHAPES)("a $name is the same solid on the screen as in the kernel", ({ body }) => {
  const shown = volumeInside(cornersOf(geometry(body), body.size));
  // One decimal digit lets the ratio be off by less than 0.05.
  expect(shown / analyzeRecipe(oc, localRecipe(body)).volume).toBeCloseTo(1, 1);
});

test("parts may lie apart, and what the library cannot build is named", () => {
  // Cubes centred at x = 0, 20 and 40 reach from -5 to 45, hence the size of 50; solidCount stays
  // 1 though they don't touch.
  const apart = union(union(box(10, 10, 10), placed(box(10, 10, 10), [20, 0, 0])), placed(box(10, 10, 10), [40, 0, 0]));
  expect(previewMesh(library, apart)).toMatchObject({
    root: apart,
    solidCount: 1,
    origin: [0, 0, 0],
    size: [50, 10, 10],
  });
  const rounded: RecipeNode = { kind: "fillet", source: box(10, 10, 10), radius: 1, edges: [] };
  expect(() => previewMesh(library, union(apart, rounded))).toThrow("UNSUPPORTED_NODE:fillet");
  const prow = SHAPES.find(({ name }) => name === "prow")!;
  expect(() => previewMesh(library, localRecipe(prow.body))).toThrow("NO_OUTLINE:prow");
  // The larger box swallows the smaller, and a volume of 0 is under the limit of 0.001.
  expect(() => previewMesh(library, cut(box(10, 10, 10), box(20, 20, 20)))).toThrow(
    "Operace nevytvořila platné těleso.",
  );
});
