import openLibrary, { type Manifold as Solid } from "manifold-3d";
import { bench, describe } from "vitest";
import { printedMoves, travelsOf } from "../src/printing/slicer/printed-moves.ts";
import { sliceMeshesToGcode } from "../src/printing/slicer/slicer.ts";
import { ball, drilledPlate, trianglesOf } from "./sample-models.ts";

const library = await openLibrary();
library.setup();
const { Manifold } = library;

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

/** The names tell how often the nozzle crosses open air, and how far it runs without printing. */
describe("ways between the lines", () => {
  const openBox = Manifold.cube([100, 60, 30], true).subtract(Manifold.cube([96, 56, 30], true).translate([0, 0, 2]));
  const places = Array.from({ length: 9 }, (_, i) => [25 * (i % 3) - 25, 25 * Math.floor(i / 3) - 25, 0] as const);
  const pins = Manifold.union(places.map((place) => Manifold.cylinder(10, 5, 5, 96, true).translate(place)));

  for (const [name, solid, ofDesktopSlicer] of [
    ["an open box", openBox, "209 and 34 m"],
    ["nine pins", pins, "442"],
  ] as const) {
    const triangles = trianglesOf(solid);
    const { crossings, meters } = travelsOf(
      printedMoves(sliceMeshesToGcode(library, triangles).gcode),
      sectionsOf(solid),
    );
    bench(`${name}: ${crossings} and ${meters.toFixed(1)} m; a common desktop slicer: ${ofDesktopSlicer}`, () => {
      sliceMeshesToGcode(library, triangles);
    });
  }
});

/** The outlines of a solid around the origin in each layer, where they lie on the bed. */
function sectionsOf(solid: Solid) {
  const bottom = solid.boundingBox().min[2];
  const sections = new Map<number, [x: number, y: number][][]>();
  return (layer: number) => {
    const section =
      sections.get(layer) ??
      solid
        .slice(bottom + 0.2 * layer + 0.1)
        .toPolygons()
        .map((loop) => loop.map(([x, y]): [number, number] => [x + 127.5, y + 127.5]));
    sections.set(layer, section);
    return section;
  };
}
