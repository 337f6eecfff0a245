/** What a person waits for when a model of 199,000 triangles comes into the app, and when it leaves it. */
import { bench } from "vitest";
import { binaryStl } from "../src/core/geometry/binary-stl.ts";
import { looseTriangles, sphere } from "../src/core/geometry/mesh-samples.ts";
import { prepareSTLBody } from "../src/core/model/mesh-data.ts";
import { write3MF } from "../src/exchange/color-3mf.ts";
import { layoutDrawing } from "../src/exchange/drawing/drawing.ts";
import { drawingSVG } from "../src/exchange/drawing/drawing-svg.ts";
import { modelLines } from "../src/exchange/drawing/model-lines.ts";
import { parseSTL } from "../src/exchange/import/stl.ts";

/**
 * Nine numbers for each triangle: three corners with three coordinates, none shared with a
 * neighbour.
 */
const corners = Float64Array.from(looseTriangles(sphere(400, 249, 40)));
/**
 * Written and parsed once out here, so that reading the file and making a part of it are each
 * timed alone.
 */
const file = binaryStl([corners]).buffer;
const parsed = parseSTL(file);
/**
 * One colour for each triangle, hence the division by nine.
 */
const colors = new Array<string>(corners.length / 9).fill("#4d8ada");

bench("read its STL", () => void parseSTL(file));
bench("make a part of it", () => void prepareSTLBody(parsed));
bench("write it as a colour 3MF", () => void write3MF([{ name: "Koule", positions: corners, colors }]));
// Covers the whole way from triangles to the SVG: finding the lines, laying them out and writing
// them.
bench("draw it on a sheet", () => {
  const { edges, silhouette } = modelLines([{ corners }]);
  drawingSVG(layoutDrawing(edges, silhouette));
});
