import openLibrary from "manifold-3d";
import { SphereGeometry } from "three";
import { bench, describe } from "vitest";
import { estimatePrint } from "../src/printing/estimate/print-estimate.ts";
import { KOBRA3V2_PROFILE } from "../src/printing/estimate/profile.ts";
import { buildMesh, sliceMesh } from "../src/printing/mesh-slicing.ts";

const library = await openLibrary();
library.setup();

describe("a ball of 100 mm and 100,000 triangles", () => {
  const ball = new SphereGeometry(50, 320, 160).toNonIndexed().getAttribute("position").array;
  const mesh = buildMesh(ball);

  bench("neighbours of the triangles", () => {
    buildMesh(ball);
  });
  bench("500 cuts", () => {
    for (let layer = 0; layer < 500; layer++) sliceMesh(mesh, -49.9 + layer * 0.2);
  });
  bench("time and filament", async () => {
    await estimatePrint(library, ball, KOBRA3V2_PROFILE);
  });
});

describe("a plate of 40 mm with 300 round holes", () => {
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

  bench("time and filament", async () => {
    await estimatePrint(library, soup, KOBRA3V2_PROFILE);
  });
});
