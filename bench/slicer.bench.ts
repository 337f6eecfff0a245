import openLibrary from "manifold-3d";
import { SphereGeometry } from "three";
import { bench, describe } from "vitest";
import { sliceMeshesToGcode } from "../src/printing/slicer/slicer.ts";

const library = await openLibrary();
library.setup();

describe("G-code with 0.2 mm layers and 15 % infill", () => {
  const ball = new SphereGeometry(50, 320, 160).toNonIndexed().getAttribute("position").array;
  bench("a ball of 100 mm and 100,000 triangles", () => {
    sliceMeshesToGcode(library, ball);
  });

  const { Manifold } = library;
  const drill = Manifold.cylinder(60, 3, 3, 64, true);
  const holes = Array.from({ length: 300 }, (_, i) =>
    drill.translate([(i % 20) * 10 - 95, Math.floor(i / 20) * 10 - 70, 0]),
  );
  const plate = Manifold.difference([Manifold.cube([210, 160, 40], true), ...holes])
    .rotate([90, 0, 0])
    .getMesh();
  const soup = Float32Array.from({ length: plate.triVerts.length * 3 }, (_, i) => {
    return plate.vertProperties[plate.triVerts[Math.floor(i / 3)]! * 3 + (i % 3)]!;
  });
  bench("a plate of 40 mm with 300 round holes", () => {
    sliceMeshesToGcode(library, soup);
  });
});
