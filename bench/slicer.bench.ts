import openLibrary from "manifold-3d";
import { bench, describe } from "vitest";
import { sliceMeshesToGcode } from "../src/printing/slicer/slicer.ts";
import { ball, drilledPlate } from "./sample-models.ts";

const library = await openLibrary();
library.setup();

describe("G-code of 0.2 mm layers", () => {
  const round = ball();
  const plate = drilledPlate(library, 4);

  bench("a ball of 100 mm and 100,000 triangles", () => {
    sliceMeshesToGcode(library, round);
  });
  bench("a plate of 4 mm with 300 round holes", () => {
    sliceMeshesToGcode(library, plate);
  });
});
