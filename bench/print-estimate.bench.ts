import openLibrary from "manifold-3d";
import { bench, describe } from "vitest";
import { estimatePrint } from "../src/printing/estimate/print-estimate.ts";
import { KOBRA3V2_PROFILE } from "../src/printing/estimate/profile.ts";
import { buildMesh, sliceMesh } from "../src/printing/mesh-slicing.ts";
import { ball, drilledPlate } from "./sample-models.ts";

const library = await openLibrary();
library.setup();

describe("a ball of 100 mm and 100,000 triangles", () => {
  const soup = ball();
  const mesh = buildMesh(soup);

  bench("neighbours of the triangles", () => {
    buildMesh(soup);
  });
  bench("500 cuts", () => {
    for (let layer = 0; layer < 500; layer++) sliceMesh(mesh, -49.9 + layer * 0.2);
  });
  bench("time and filament", async () => {
    await estimatePrint(library, soup, KOBRA3V2_PROFILE);
  });
});

describe("a plate of 40 mm with 300 round holes", () => {
  const soup = drilledPlate(library, 40);

  bench("time and filament", async () => {
    await estimatePrint(library, soup, KOBRA3V2_PROFILE);
  });
});
