/*
 * Slices small solids whose right result can be worked out by hand, and checks the G-code, the
 * layers and the figures that come back. The solids are built with Z up, turned into the editor's
 * axes by `trianglesOf` and sliced with the same library instance. Many tests read the G-code back
 * as moves: filament length times `FILAMENT_AREA` is a volume, which can be held against the
 * solid's own. Unless a test sets another bed, it is 255 mm square, so the model's middle lies at
 * 127.5.
 */
import openLibrary, { type Manifold as Solid } from "manifold-3d";
import { expect, test } from "vitest";
import { USUAL_PRINTER } from "../../core/model/bed-fit.ts";
import { FILAMENT_AREA } from "../../core/model/materials.ts";
import type { BedPath, SliceOptions } from "../printing-interface.ts";
import { missingTop, missingWalls } from "./left-out.ts";
import { type PrintedMove, printedMoves, travelsOf } from "./printed-moves.ts";
import { onPrinter, sliceSettings } from "./slice-settings.ts";
import { sliceMeshesToGcode } from "./slicer.ts";

const library = await openLibrary();
// The library's classes can be used only after setup, so this has to come before the solids below
// are built.
library.setup();
const { Manifold } = library;

/** The solid's triangles as the editor gives them: Z, which is up here, becomes Y. */
function trianglesOf(solid: Solid): Float32Array {
  // A turn by -90° about X takes (x, y, z) to (x, z, -y): the point (1, 2, 3) becomes (1, 3, -2).
  // The front, where y is small, thus gets the larger Z.
  const { triVerts, vertProperties } = solid.rotate([-90, 0, 0]).getMesh();
  // Writes out three numbers for each corner, so shared corners are repeated. For i = 7 that is
  // corner 2 and its coordinate 1, the height. The step of 3 holds because these solids carry
  // nothing but positions.
  return Float32Array.from({ length: triVerts.length * 3 }, (_, i) => {
    return vertProperties[triVerts[Math.floor(i / 3)]! * 3 + (i % 3)]!;
  });
}
const slice = (solid: Solid, options?: SliceOptions) => sliceMeshesToGcode(library, trianglesOf(solid), options);

const box = (width: number, depth: number, height: number) => Manifold.cube([width, depth, height]);
const cylinder = (radius: number, height: number) => Manifold.cylinder(height, radius, radius, 96);
const ring = cylinder(10, 4).subtract(cylinder(5, 4));
const corner = box(30, 8, 4).add(box(8, 30, 4));
/** Their sides run from 0.3 to 0.7 mm: rounding alone decides what becomes of some. */
const posts = Array.from({ length: 81 }, (_, i) => {
  const side = 0.3 + 0.005 * i;
  // The spacing of 1.1 mm leaves at least 0.4 mm between neighbours, and the last post ends at 8.8
  // + 0.7 = 9.5 mm, still on the plate of 9.6 mm.
  return box(side, side, 8).translate([1.1 * (i % 9), 1.1 * Math.floor(i / 9), 0]);
});

test.each([
  ["a cube", box(20, 20, 20)],
  ["a ring", ring],
  ["a corner", corner],
  ["a ball", Manifold.sphere(8, 48)],
  ["a wall of one line", box(30, 0.4, 10)],
  ["a wall with a little less room than two lines need", box(30, 0.7, 10)],
  ["a wall with a little more room than two lines need", box(30, 0.9, 10)],
  ["a wall of two lines and a half", box(30, 1, 10)],
  ["a wall of almost three lines", box(30, 1.2, 10)],
  ["a block with a thin fin", box(10, 10, 4).add(box(30, 0.5, 4))],
  ["a plate with thin square posts", box(9.6, 9.6, 0.6).add(Manifold.union(posts))],
])("printed solid, %s takes just as much plastic as it has", (_, solid) => {
  // Only with full infill can the plastic equal the volume. The figure in the header leaves out
  // the cleaning line, which would spoil the comparison for small solids.
  const { gcode } = slice(solid, { infillPct: 100 });
  const filament = Number(/filament used \[mm\] = (.+)/.exec(gcode)?.[1]);
  // Two digits mean that the ratio may be off by less than 0.005, so half a percent too much or
  // too little already fails.
  expect((filament * FILAMENT_AREA) / solid.volume()).toBeCloseTo(1, 2);
});

test.each([0.2, 0.6, 0.8, 1])("a nozzle of %d mm lays lines and layers of its own size", (nozzle) => {
  const block = box(20, 10, 6);
  const { gcode, layers } = slice(block, { nozzle, infillPct: 100 });
  // With no layer height given, a layer is half as high as the nozzle is wide: 0.3 mm for 0.6 mm.
  expect(layers[0]?.z).toBeCloseTo(nozzle / 2);
  const lines = printedMoves(gcode).filter(({ filament }) => filament);
  const filament = lines.reduce((sum, line) => sum + line.filament, 0);
  expect((filament * FILAMENT_AREA) / block.volume()).toBeCloseTo(1, 2);
  const [{ from, to, ...outer }] = lines as [PrintedMove];
  // Volume divided by length and by layer height gives the width of the first line laid. It should
  // be 1.05 times the nozzle, so 0.42 mm for the usual 0.4 mm.
  const width = (outer.filament * FILAMENT_AREA) / Math.hypot(to[0] - from[0], to[1] - from[1]) / (nozzle / 2);
  expect(width / nozzle).toBeCloseTo(1.05, 1);
});

const openBox = box(100, 60, 4).subtract(box(96, 56, 4).translate([2, 2, 1]));
const pins = Manifold.union(
  [0, 1, 2, 3, 4, 5, 6, 7, 8].map((i) => cylinder(5, 4).translate([25 * (i % 3), 25 * Math.floor(i / 3), 0])),
);
/**
 * The cut runs from the middle to the back, 4 mm wide. A straight way from one end to the other
 * would cross the gap, though both belong to one piece.
 */
const horseshoe = ring.subtract(box(4, 20, 4).translate([-2, 0, 0]));

test.each([
  ["an open box", openBox, 0],
  ["a plate with holes", box(70, 70, 4).subtract(pins.translate([10, 10, 0])), 0],
  ["a horseshoe", horseshoe, 0],
  ["a horseshoe with a thin tip", horseshoe.add(box(0.35, 5, 4).translate([-5, 7, 0])), 0],
  ["pieces side by side", box(30, 10, 4).add(box(20, 6, 4).translate([4, 10.6, 0])), 1],
  ["nine pins", pins, 8],
])("the way from line to line leaves %s only for another piece", (_, solid, crossings) => {
  // The section is taken at a height of 2 mm and moved to where the slicer puts the model, with
  // the middle of its bounding box at 127.5. Without that shift the ways and the outline wouldn't
  // lie on each other.
  const { gcode, stats } = slice(solid);
  const { min, max } = solid.boundingBox();
  const section = solid
    .slice(2)
    .toPolygons()
    .map((loop) =>
      loop.map(([x, y]): [number, number] => [x + 127.5 - (min[0] + max[0]) / 2, y + 127.5 - (min[1] + max[1]) / 2]),
    );
  // The lowest layers and the last are left out. Of 20 layers 14 remain, so nine pins with 8
  // crossings each must give 112.
  const middle = printedMoves(gcode).filter(({ layer }) => layer > 5 && layer < stats.layerCount);
  expect(travelsOf(middle, () => section).crossings).toBe(crossings * (stats.layerCount - 6));
});

test.each([
  ["PLA", 12, 8],
  ["TPU", 3.5, 10],
])("%s is melted no faster than it can be, and each layer has its time", (material, mostFlow, seconds) => {
  // The open box ends at 4 mm, and only the pillar of 5 × 5 mm goes on to 8 mm. Layer 18 is
  // therefore a wide one and layer 39 a tiny one that has to be slowed down.
  const moves = printedMoves(slice(openBox.add(box(5, 5, 8)), { speed: 300, material }).gcode).filter(
    ({ filament }) => filament,
  );
  const lengthOf = ({ from, to }: PrintedMove) => Math.hypot(to[0] - from[0], to[1] - from[1]);
  // Filament volume over the time of the move gives mm³ per second. Moves up to 1 mm are left out,
  // since positions rounded to hundredths would distort their flow.
  const flows = moves
    .filter((move) => lengthOf(move) > 1)
    .map((move) => (move.filament * FILAMENT_AREA * move.speed) / lengthOf(move));
  expect(Math.max(...flows)).toBeCloseTo(mostFlow, 0);
  for (const layer of [18, 39]) {
    const own = moves.filter((move) => move.layer === layer);
    const length = own.reduce((sum, move) => sum + lengthOf(move), 0);
    const time = own.reduce((sum, move) => sum + lengthOf(move) / move.speed, 0);
    // A layer takes its 8 or 10 seconds, unless that would mean going slower than 20 mm/s. A path
    // of 100 mm needs only 100 / 20 = 5 seconds. The 0.9 leaves room for rounding.
    expect(time / Math.min(seconds, length / 20)).toBeGreaterThan(0.9);
  }
});

/** Where lines begin and end, seen from the middle of the bed. */
const pointsOf = (...paths: BedPath[]) =>
  paths.flatMap((path) =>
    Array.from({ length: path.length / 2 }, (_, i) => [path[2 * i]! - 127.5, path[2 * i + 1]! - 127.5] as const),
  );

test("a material that cracks in a draught gets no fan", () => {
  // Collects each fan command in order. The one that turns the fan off at the end is there for ASA
  // too, so a single "M106 S0" means that it never ran.
  const fan = (material: string) => slice(box(20, 20, 1), { material }).gcode.match(/^M106 \S+/gm);
  expect([fan("PLA"), fan("ASA")]).toEqual([["M106 S255", "M106 S0"], ["M106 S0"]]);
});

test("a stroke that is too narrow for two lines is one line, as wide as it is", () => {
  const stroke = box(30, 0.45, 2).add(box(0.35, 20, 2).translate([12, -10, 0]));
  const moves = printedMoves(slice(stroke).gcode).filter(({ layer, filament }) => layer === 5 && filament);
  // A printer stumbles over many short ones.
  expect(moves.length).toBeLessThan(30);
  const widths = moves
    .map(({ from, to, filament }) => ({ filament, length: Math.hypot(to[0] - from[0], to[1] - from[1]) }))
    .filter(({ length }) => length > 1)
    .map(({ filament, length }) => (filament * FILAMENT_AREA) / length / 0.2);
  // The two strokes are 0.35 and 0.45 mm wide. Two lines squeezed into one stroke would fall below
  // 0.3 mm, and doubled plastic would go beyond 0.55 mm.
  expect(Math.min(...widths)).toBeGreaterThan(0.3);
  expect(Math.max(...widths)).toBeLessThan(0.55);
});

test("a wall is filled also where only a slot is left between its lines", () => {
  // Two lines along each side take 4 × 0.42 = 1.68 mm, which leaves slots from 0.12 to 0.82 mm.
  // The infill stays at its sparse default, so a slot treated as ordinary infill would come out
  // too empty.
  for (const thickness of [1.8, 2, 2.2, 2.5]) {
    const wall = box(60, thickness, 4);
    const filament = Number(/filament used \[mm\] = (.+)/.exec(slice(wall).gcode)?.[1]);
    expect((filament * FILAMENT_AREA) / wall.volume()).toBeCloseTo(1, 1);
  }
});

test.each([
  [1, 0.5],
  [2, 1.2],
  [2, 1.6],
])("a wall of %s mm and its ribs of %s mm each get their own plastic", (thickness, rib) => {
  const ribs = [0, 1, 2, 3, 4, 5, 6, 7].map((i) => box(rib, 20, 1).translate([2 + 6 * i, 0, 0]));
  const { gcode } = slice(Manifold.union([box(50, thickness, 1), ...ribs]));
  // The ribs make the model 20 mm deep, so its front lies at 127.5 - 10 and the wall ends
  // `thickness` behind that. Moves that reach past this border belong to the ribs and aren't
  // counted.
  const front = 127.5 - 10 + thickness;
  const laid = printedMoves(gcode)
    .filter(({ layer, from, to }) => layer === 1 && Math.max(from[1], to[1]) < front)
    .reduce((sum, { filament }) => sum + filament, 0);
  // One layer of the wall should hold its length times thickness times 0.2 mm: 20 mm³ for the wall
  // of 2 mm.
  expect((laid * FILAMENT_AREA) / (50 * thickness * 0.2)).toBeCloseTo(1, 1);
});

// The bed is 250 × 210 mm here. A model of 240 × 190 mm begins at Y = 10, so the line moves
// forward to Y = 3. One of 220 × 208 mm leaves 1 mm in front but 15 mm at the side, so the line
// runs along X = 10. With 1 mm all round there is no line.
test.each<[width: number, depth: number, line: string | undefined]>([
  [100, 60, "G1 X90 Y10 E12"],
  [240, 190, "G1 X90 Y3 E12"],
  [220, 208, "G1 X10 Y90 E12"],
  [248, 208, undefined],
])("the cleaning line keeps away from a model of %i × %i mm", (width, depth, line) => {
  const { gcode } = slice(box(width, depth, 0.2), { bedX: 250, bedZ: 210 });
  expect(/G1 .* E12(?= .*cistici)/.exec(gcode)?.[0]).toBe(line);
});

test("every line keeps within the model, which stands in the middle of the bed", () => {
  for (const { outer, inner, infill } of slice(ring).layers) {
    const distances = pointsOf(...outer, ...inner, infill).map(([x, y]) => Math.hypot(x, y));
    // A path marks the middle of its line, so it stays half a width, 0.21 mm, inside the edge: at
    // 9.79 mm outside and 5.21 mm around the hole.
    expect(Math.max(...distances)).toBeCloseTo(10 - 0.21, 1);
    expect(Math.min(...distances)).toBeCloseTo(5 + 0.21, 1);
  }
  for (const [x, y] of pointsOf(...slice(corner).layers.flatMap(({ inner }) => inner))) {
    // Adding 15 counts from the front left corner of the 30 mm model. A point lies in one of the 8
    // mm wide arms only if its smaller coordinate is below 8; otherwise a wall cuts across the
    // empty corner.
    expect(Math.min(x, y) + 15).toBeLessThan(8);
  }
});

test("a round bed has its 0 in the middle, and the cleaning line keeps to it", () => {
  const { gcode } = slice(box(100, 60, 1), { bedX: 260, bedZ: 260, isDelta: true });
  const places = [...gcode.matchAll(/^G[01] X(\S+) Y(\S+)/gm)].map(([, x, y]) => [Number(x), Number(y)] as const);
  // Takes in all places the head is sent to, also the cleaning line and the way out, and not only
  // the model. 130 mm is the radius of this bed.
  expect(Math.max(...places.map(([x, y]) => Math.hypot(x, y)))).toBeLessThan(130);
  const printed = printedMoves(gcode).map(({ to }) => to);
  expect(Math.max(...printed.map(([x]) => x)) + Math.min(...printed.map(([x]) => x))).toBeCloseTo(0, 1);
  expect(gcode).toContain("cistici cara");
});

test("a model that fits only by a quarter turn is turned, and not mirrored", () => {
  const long = box(205, 240, 0.2).add(box(20, 20, 0.6));
  // 240 mm is too deep for 210, but turned the model takes 240 × 205 mm on a bed of 250 × 210. The
  // reported size stays that of the model as it was given.
  const { layers, isTurned, stats } = slice(long, onPrinter({ ...USUAL_PRINTER, bedX: 250, bedY: 210 }));
  const points = pointsOf(...layers[0]!.outer).map(([x, y]) => [x + 127.5, y + 127.5]);
  expect(points.every(([x, y]) => x! > 0 && x! < 250 && y! > 0 && y! < 210)).toBe(true);
  expect([isTurned, stats.sizeMm]).toEqual([true, [205, 0.6, 240]]);
  // What stood at the front left stands at the front right, as on a table that is turned to the left.
  const [[x, y] = [0, 0]] = pointsOf(...layers[2]!.outer);
  // Only the small block reaches the third layer. After the turn it covers X 225 to 245 and Y 2.5
  // to 22.5; a mirrored model would have it in another corner.
  expect([x + 127.5 > 220, y + 127.5 < 30]).toEqual([true, true]);
  expect(slice(box(100, 60, 0.2), { bedX: 250, bedZ: 210 }).isTurned).toBe(false);
});

test("the model's front side lies at the front of the bed", () => {
  const [layer] = slice(box(20, 4, 1).add(box(4, 20, 1))).layers;
  // In the half with x above 0 there is only the arm at the front, at y from -10 to -6. If front
  // and back were swapped, these values would be positive.
  const left = pointsOf(...layer!.outer).filter(([x]) => x > 0);
  expect(Math.max(...left.map(([, y]) => y))).toBeLessThan(0);
});

/**
 * Each line has two ends of two numbers, so four numbers make a line.
 */
const infillLines = ({ infill }: { infill: BedPath }) => infill.length / 4;

test("bottoms and tops are closed, also inside a model; in between the infill is sparse", () => {
  const tray = box(20, 20, 10).subtract(box(16, 16, 10).translate([2, 2, 2]));
  // The floor under the hollow is 2 mm thick, so 10 layers: three solid ones from below, three
  // solid ones under the hollow and four sparse ones between.
  const floor = slice(tray).layers.slice(0, 10).map(infillLines);
  expect(floor.map((lines) => lines > 50)).toEqual([true, true, true, false, false, false, false, true, true, true]);
  const counts = (infillPct: number) => slice(box(20, 20, 4), { infillPct }).layers.map(infillLines);
  expect(counts(0).map(Boolean)).toEqual(Array.from({ length: 20 }, (_, i) => i < 3 || i > 16));
  // Lines of 0.42 mm at 4.2 mm from one another, across the diagonal of what the walls leave.
  expect(counts(10)[8]).toBe(Math.round(((20 - 4 * 0.42) * Math.SQRT2) / 4.2));
});

test("the brim touches the model, and stays on the bed", () => {
  // The bed's width moves its middle, so x is measured from bedX / 2; the depth stays 255 mm.
  const radii = (bedX: number) =>
    slice(cylinder(10, 1), { brim: true, bedX }).layers[0]!.brim.map((loop) =>
      Math.max(...pointsOf(loop).map(([x, y]) => Math.hypot(x + 127.5 - bedX / 2, y))),
    );
  // Loop k runs at 10 + 0.42 × (k - 0.5) mm: the first at 10.21 mm, touching the model. The
  // formula turns each radius back into its number.
  expect(radii(255).map((radius) => Math.round((radius - 10) / 0.42 + 0.5))).toEqual([1, 2, 3, 4, 5, 6]);
  // The bed ends 11 mm from the middle. The second loop reaches 10.84 mm, the third would reach
  // 11.26 mm.
  expect(radii(22)).toHaveLength(2);
});

test("the G-code: heating, two layers, and the way out", () => {
  // 0.84 mm is just two lines, so a layer is one loop without infill. The line break in the name
  // must become a space, or M112 would stand on a line of its own and be a command.
  const { gcode, stats } = slice(box(10, 0.84, 0.4), { material: "PETG", modelName: "Loď\nM112", bedZ: 30, speed: 60 });
  expect(gcode).toMatchInlineSnapshot(`
    "; generated by Zelvorn Offline Slicer
    ; model = Loď M112
    ; printer_model = Anycubic Kobra 3 V2
    ; material = PETG
    ; layer_height = 0.2
    ; wall_loops = 2
    ; sparse_infill_density = 15%
    ; filament used [mm] = 1.4
    ; filament used [m] = 0.00
    ; filament used [g] = 0.1
    ; estimated printing time (normal mode) = 1m
    G90 ; absolutni souradnice
    M82 ; absolutni extruze
    M140 S75 ; nahrati podlozky
    M104 S240 ; nahrati trysky
    G28 ; home vsech os
    M190 S75 ; cekat na podlozku
    M109 S240 ; cekat na trysku
    G92 E0
    G1 Z2.0 F1200
    G1 X10 Y10 Z0.3 F3000
    G1 X90 Y10 E12 F1200 ; cistici cara
    G92 E0
    ;LAYER:0
    G0 Z0.20 F1200
    G0 X132.29 Y15.21 F9000
    G1 X122.71 Y15.21 E0.3279 F1225
    G1 X122.71 Y14.79 E0.3422 F1225
    G1 X132.29 Y14.79 E0.6701 F1225
    G1 X132.29 Y15.21 E0.6845 F1225
    ;LAYER:1
    G0 Z0.40 F1200
    M106 S128 ; zapnout chlazeni tisku
    G1 X122.71 Y15.21 E1.0124 F1229
    G1 X122.71 Y14.79 E1.0267 F1229
    G1 X132.29 Y14.79 E1.3546 F1229
    G1 X132.29 Y15.21 E1.3690 F1229
    ; konec tisku
    G92 E0
    G91
    G1 E-1 F1800
    G1 Z10 F1200
    G90
    G0 X10 Y20 F4800
    M106 S0
    M104 S0
    M140 S0
    M84"
  `);
  expect(stats.totalLines).toBe(gcode.split("\n").length);
});

// Rows two and three go past the limits on both sides: too many walls become 6, while NaN falls
// back to the usual 2. Only the fields named in a row are compared.
test.each<[SliceOptions, object]>([
  [{}, { layerHeight: 0.2, walls: 2, infillPct: 15, accel: 3000, bed: { x: 255, z: 255 } }],
  [
    { layerHeight: 0.5, walls: 7, infillPct: 120 },
    { layerHeight: 0.4, walls: 6, infillPct: 100 },
  ],
  [
    { layerHeight: 0.05, walls: Number.NaN, infillPct: 0 },
    { layerHeight: 0.08, walls: 2, infillPct: 0 },
  ],
  [{ speed: 300 }, { accel: 10_000, speeds: { print: 300, outerWall: 180, firstLayer: 45, travel: 420 } }],
  // The print dialog offers it, and at the heat of PLA it would clog the nozzle.
  [{ material: "ASA" }, { material: { nozzle: 255, bed: 100 } }],
  [{ speed: 60 }, { accel: 3000, speeds: { print: 60, outerWall: 36, firstLayer: 27, travel: 150 } }],
])("the settings of %j", (options, settings) => expect(sliceSettings(options)).toMatchObject(settings));

test("a model with too many layers is cut short, and that is said", () => {
  const tower = slice(box(2, 2, 400));
  // 400 mm would need 2000 layers of 0.2 mm; 1800 of them end at 360 mm.
  expect(tower.stats.layerCount).toBe(1800);
  expect(missingTop(tower)).toContain("končí ve výšce 360 mm");
  // 9.9 mm is 49.5 layers, so 50 are made and nothing is missing at the top.
  expect(missingTop(slice(box(2, 2, 9.9)))).toBe("");
});

test("a wall that is too thin for any line is named", () => {
  const fin = box(10, 10, 4).add(box(30, 0.06, 4));
  // The fin is too thin in all its layers, 4 mm in a row, and so well above the 0.5 mm from which
  // it is reported.
  expect(missingWalls(slice(fin))).toContain("tenčí než 0,1 mm");
  const star = Array.from({ length: 24 }, (_, i): [number, number] => {
    const radius = i % 2 ? 5 : 30;
    return [radius * Math.cos((i * Math.PI) / 12), radius * Math.sin((i * Math.PI) / 12)];
  });
  const holes = Array.from({ length: 64 }, (_, i) => cylinder(2.5, 1).translate([6.5 * (i % 8), 6.5 * (i >> 3), 0]));
  const sieve = box(54, 54, 1).subtract(Manifold.union(holes).translate([4, 4, 0]));
  // These must not raise a false alarm: a post of 0.3 mm, tips that run out to nothing, and
  // bridges of 1.5 mm between holes.
  for (const sound of [posts[0]!, library.CrossSection.ofPolygons([star]).extrude(1), sieve]) {
    expect(missingWalls(slice(sound))).toBe("");
  }
  // Without the thick block beside it no line is left at all, so slicing throws instead of naming
  // the wall.
  expect(() => slice(box(30, 0.06, 4))).toThrow("Model neobsahuje žádné tisknutelné plochy.");
});

test("what cannot be printed is refused", () => {
  expect(() => slice(box(20, 20, 4), { nozzle: 0.05 })).toThrow("tiskárny na pryskyřici");
  expect(() => sliceMeshesToGcode(library, [])).toThrow("Ve scéně nejsou žádné díly ke slicování.");
  // The first triangle lies flat at Y = 5 and has no height to cut. The others have NaN or
  // Infinity in various places, and must end in the same refusal rather than in G-code with such
  // numbers.
  for (const triangle of [
    [0, 5, 0, 1, 5, 0, 0, 5, 1],
    [0, 5, 0, 1, Number.NaN, 0, 0, 7, 1],
    [Number.NaN, 5, 0, 1, 5, 0, 0, 7, 1],
    [Infinity, 5, 0, 1, 5, 0, 0, 7, 1],
  ]) {
    expect(() => sliceMeshesToGcode(library, triangle)).toThrow("Model neobsahuje žádné tisknutelné plochy.");
  }
});
