import openLibrary, { type Manifold as Solid } from "manifold-3d";
import { expect, test } from "vitest";
import type { SliceOptions } from "../printing-interface.ts";
import { FILAMENT_AREA } from "./slice-settings.ts";
import { sliceMeshesToGcode } from "./slicer.ts";

const library = await openLibrary();
library.setup();
const { Manifold } = library;

/** The solid's triangles as the editor gives them: Z, which is up here, becomes Y. */
function trianglesOf(solid: Solid): Float32Array {
  const { triVerts, vertProperties } = solid.rotate([-90, 0, 0]).getMesh();
  return Float32Array.from({ length: triVerts.length * 3 }, (_, i) => {
    return vertProperties[triVerts[Math.floor(i / 3)]! * 3 + (i % 3)]!;
  });
}
const slice = (solid: Solid, options?: SliceOptions) => sliceMeshesToGcode(library, trianglesOf(solid), options);

const box = (width: number, depth: number, height: number) => Manifold.cube([width, depth, height]);
const cylinder = (radius: number, height: number) => Manifold.cylinder(height, radius, radius, 96);

test.each([
  ["a cube", box(20, 20, 20)],
  ["a tube", cylinder(10, 10).subtract(cylinder(5, 10))],
])("printed solid, %s holds just as much plastic as the model", (_, solid) => {
  const { gcode } = slice(solid, { infillPct: 100 });
  const filament = Number(/filament used \[mm\] = (.+)/.exec(gcode)?.[1]);
  expect((filament * FILAMENT_AREA) / solid.volume()).toBeCloseTo(1, 2);
});
