/*
 * Checks the drawing without a browser, from edges or meshes to the layout, the SVG and the DXF.
 * Small shapes made by the helpers have known results, so lines, scales and coordinates can be
 * compared with exact numbers.
 */
import { expect, test } from "vitest";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { type LineEnds, seamsOf } from "../../core/geometry/surface-topology.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { layoutDrawing } from "./drawing.ts";
import { drawingDXF } from "./drawing-dxf.ts";
import { drawingSVG } from "./drawing-svg.ts";
import { modelLines } from "./model-lines.ts";
import { silhouetteOf } from "./silhouette.ts";

/** The edges of a box, each found on both of its faces. */
function boxEdges(w: number, h: number, d: number): LineEnds[] {
  // The bits of a corner's number choose its place: 1 stands for the width, 2 for the height and 4
  // for the depth, so corner 5 is (w, 0, d).
  const at = (corner: number) => [corner & 1 ? w : 0, corner & 2 ? h : 0, corner & 4 ? d : 0] as const;
  // Changing one bit leads to a neighbour. That gives 8 × 3 = 24 pairs, which are the 12 edges,
  // once in each direction.
  const pairs = [0, 1, 2, 3, 4, 5, 6, 7].flatMap((from) => [1, 2, 4].map((side) => [from, from ^ side] as const));
  return pairs.map(([from, to]) => [...at(from), ...at(to)]);
}

/** The upper and the lower rim of a hole; the pieces come in any direction and each rim begins elsewhere. */
const rims = (count: number, radius: number) =>
  [0, 7].flatMap((begin) =>
    Array.from({ length: count }, (_, i): LineEnds => {
      // The remainder makes the last piece end in exactly the numbers that the first began with.
      // The value of begin is both the height of the rim and the corner it starts from.
      const at = (corner: number) => {
        const angle = (2 * Math.PI * ((corner + begin) % count)) / count;
        return [radius * Math.cos(angle), begin, radius * Math.sin(angle)] as const;
      };
      // Every other piece is turned round, so joining them can't rely on their direction.
      return i % 2 ? [...at(i), ...at(i + 1)] : [...at(i + 1), ...at(i)];
    }),
  );

// The height of the isometric view decides here. For 50 × 30 × 20 it is (50 + 20) / 2 + 30 = 65
// mm, which is 0.81 of a cell: within the allowed 0.85 at scale 1, but not at 2.
test.each([
  [[50, 30, 20], 1],
  [[100, 100, 100], 0.25],
  [[1000, 1000, 1000], 0.02],
  [[10, 5, 5], 5],
] as const)("a box of %j mm is drawn at the scale %d", ([w, h, d], scale) => {
  const layout = layoutDrawing(boxEdges(w, h, d));
  expect(layout.scale).toBe(scale);
  expect(layout.dims).toEqual({ w, h, d });
  // From the front, four edges are seen end-on and the other eight fall together in pairs, which
  // leaves four. The isometric view keeps all twelve, those at the back included.
  expect(layout.views.map(({ lines }) => lines.length)).toEqual([4, 4, 4, 12]);
});

test("a mesh is drawn with the edges that its triangles bend at, an exact part with its own", () => {
  const corners = cornersOf(geometry(sampleBody({ size: [30, 40, 50] })), [30, 40, 50]);
  // One line is six numbers, its start and its end.
  const own = Float64Array.of(0, 0, 0, 10, 0, 0);
  expect(modelLines([{ corners }]).edges).toHaveLength(12);
  expect(modelLines([{ corners, edges: own }]).edges).toEqual([[...own]]);
});

test("the sheet names the part as it is called, whatever that is", () => {
  const sheet = drawingSVG(layoutDrawing(boxEdges(12.25, 30, 20)), {
    title: `<Držák> & "víko" \u0001 ${"x".repeat(40)}`,
    date: "1. 2. 2030",
  });
  // Signs that mean something in XML are escaped and the control character is dropped, which
  // leaves two spaces. It counted towards the 40 letters all the same: 19 stand before the x's, so
  // 21 of those remain.
  expect(sheet).toContain(`>&lt;Držák&gt; &amp; &quot;víko&quot;  ${"x".repeat(21)}</text>`);
  expect(sheet).toContain(">Rozměry: 12,3 × 30 × 20 mm</text>");
  expect(sheet).toContain(">Měřítko 1 : 1</text>");
  expect(sheet).toContain(">Zelvorn · 1. 2. 2030</text>");
  expect(sheet).not.toMatch(/NaN|Infinity/);
  // From the side, this single line is a point, so that view has nothing to draw or to measure.
  expect(drawingSVG(layoutDrawing([[0, 0, 0, 10, 0, 0]]))).not.toMatch(/NaN|Infinity/);
});

/** The lines of a DXF: layer, start and end. */
const linesOf = (dxf: string) => {
  const rows = dxf.split("\n");
  // From the layer on, every second row is a value: the layer, x, y and z of the start, then x and
  // y of the end.
  return rows.flatMap((row, i) => (row === "LINE" ? [rows.slice(i + 2, i + 13).filter((_, j) => j % 2 === 0)] : []));
};

test("a DXF shows every side of the part as it is seen, not as in a mirror", () => {
  // A pole at the left with an arm to the right and one to the front at its upper end.
  const dxf = drawingDXF([
    [0, 0, 0, 0, 20, 0],
    [0, 20, 0, 5, 20, 0],
    [0, 20, 0, 0, 20, 8],
  ]);
  const lines = linesOf(dxf).map(([layer, x1, y1, , x2, y2]) => [layer, ...[x1, y1, x2, y2].map(Number)]);
  // The front view is 5 wide, so the top view begins at 25 and the side view at 50. The side view
  // is 8 wide with the front at its left, which puts the pole at 58.
  expect(lines).toEqual([
    ["FRONT", 0, 0, 0, 20],
    ["FRONT", 0, 20, 5, 20],
    ["TOP", 25, 8, 30, 8],
    ["TOP", 25, 8, 25, 0],
    // From the right, the front of the part lies at the left.
    ["SIDE", 58, 0, 58, 20],
    ["SIDE", 58, 20, 50, 20],
  ]);
});

test("a DXF holds the views side by side in true size", () => {
  const dxf = drawingDXF([[0, 0, 0, 10, 0, 0]]);
  const rows = dxf.split("\n");
  // There is no side view, because the line is seen end-on from there.
  expect(linesOf(dxf)).toEqual([
    ["FRONT", "0.0000", "0.0000", "0", "10.0000", "0.0000"],
    ["TOP", "30.0000", "0.0000", "0", "40.0000", "0.0000"],
  ]);
  expect(rows.slice(-4)).toEqual(["0", "ENDSEC", "0", "EOF"]);
});

// An edge measures about 0.033 mm, below the limit of 0.05, but two together reach it. The 96
// pieces thus become 48 lines, and both rims fall on the same ones.
test("the smallest hole is drawn, though each of its edges is too short", () => {
  const { lines = [] } = layoutDrawing(rims(96, 0.5)).views[1] ?? {};
  expect(lines).toHaveLength(48);
  const ends = lines.flatMap(([x1, y1, x2, y2]) => [
    `${x1.toFixed(3)} ${y1.toFixed(3)}`,
    `${x2.toFixed(3)} ${y2.toFixed(3)}`,
  ]);
  // As many different ends as lines: each point is shared by two, so the rim is closed.
  expect(new Set(ends).size).toBe(48);
});

test("a round part is as wide as its rim, whose outermost pieces are too short to be drawn from the side", () => {
  const { dims } = layoutDrawing(rims(96, 20));
  // Seen from the front, the outermost piece is only 20 × (1 − cos 3.75°) = 0.043 mm long. The
  // size must therefore be taken before such pieces are left out.
  expect(dims).toEqual({ w: 40, h: 7, d: 40 });
});

test("round shapes are drawn with the sides that they have no edges for, in their true size", () => {
  const size: Vec3 = [30, 40, 30];
  const seen = (["box", "cylinder", "cone", "sphere"] as const).map((type) => {
    const surface = cornersOf(geometry(sampleBody({ type, size })), size);
    return layoutDrawing([], silhouetteOf(seamsOf(surface))).views[0]!;
  });
  // The box has no lines here because its bends count as edges, and none were passed in. The ball
  // is left out, as its number of lines depends on its mesh.
  expect(seen.slice(0, 3).map(({ lines }) => lines.length)).toEqual([0, 2, 2]);
  // The box is skipped: with neither edges nor silhouette it has no finite extents.
  for (const { model } of seen.slice(1)) expect([model.w, model.h].map(Math.round)).toEqual([30, 40]);
});
