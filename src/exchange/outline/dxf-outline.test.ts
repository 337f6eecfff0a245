/*
 * Builds small DXF drawings as flat lists in which group codes and values take turns, has them
 * read as text, and checks the points, the doubt and the mark for being alone that come back.
 * Numbers are written with y upwards, as a DXF has them, and come back with y downwards, so
 * expected corners have a negative y. Helpers and sample shapes stand between the tests and are
 * used by those below them, so a change to one moves the expected numbers of several tests.
 */
import { expect, test } from "vitest";
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { outlineFromDXF } from "./dxf-outline.ts";
import { area, simplify } from "./outline.ts";
import { boxOf } from "./outline-box.ts";

type Row = string | number;

/**
 * Codes and values are told apart by position alone, so a list with an odd number of entries would
 * shift all that follows it.
 */
const dxf = (...rows: Row[]) => [...rows, 0, "EOF"].join("\r\n");
const line = (x1: number, y1: number, x2: number, y2: number) => [0, "LINE", 10, x1, 20, y1, 11, x2, 21, y2];
const header = (unit: number) => [0, "SECTION", 2, "HEADER", 9, "$INSUNITS", 70, unit, 0, "ENDSEC"];

test("a DXF gives its largest closed shape, with y downwards", () => {
  // The sides are out of order, and two of them run against the others, so they close only if ends
  // are matched by place and lines may be turned round.
  const square = [...line(0, 0, 4, 0), ...line(0, 4, 0, 0), ...line(4, 0, 4, 4), ...line(0, 4, 4, 4)];
  const corners: Vec2[] = [
    [0, 0],
    [4, 0],
    [4, -4],
    [0, -4],
  ];
  // It stands before the square in the file, so area must decide and not order: about 3.14 against
  // 16.
  const small = [0, "CIRCLE", 10, 5, 20, 5, 40, 1];
  expect(outlineFromDXF(dxf(...small, ...square))).toMatchObject({ points: corners, mm: true });

  // Writing -y undoes the flip of the reader. `toEqual` tells 0 from -0, so the reader has to flip
  // with `0 - y`; a plain minus would turn the corner at 0 into -0.
  const polyline = corners.flatMap(([x = 0, y = 0]) => [10, x, 20, -y]);
  expect(outlineFromDXF(dxf(0, "LWPOLYLINE", 90, 4, ...polyline)).points).toEqual(corners);
  const vertices = corners.flatMap(([x = 0, y = 0]) => [0, "VERTEX", 10, x, 20, -y]);
  expect(outlineFromDXF(dxf(0, "POLYLINE", ...vertices, 0, "SEQEND")).points).toEqual(corners);
  expect(outlineFromDXF(dxf(...small)).points).toHaveLength(64);

  // With a number for "x" this would be a triangle. A point that isn't finite keeps the whole line
  // out of the strokes, so no shape is left.
  const broken = [0, "LWPOLYLINE", 10, "x", 20, 0, 10, 9, 20, 0, 10, 9, 20, 9];
  for (const nothing of ["", dxf(...line(0, 0, 4, 0), ...line(4, 0, 4, 4)), dxf(...broken)]) {
    expect(() => outlineFromDXF(nothing)).toThrow("V DXF jsem nenašel uzavřený obrys");
  }
});

/**
 * Width and height, rounded to hundredths. They are differences, so the flip of y doesn't show in
 * them.
 */
const sizeOf = (points: readonly Vec2[]) =>
  ([0, 1] as const).map((axis) => {
    const values = points.map((point) => point[axis]);
    return Math.round(100 * (Math.max(...values) - Math.min(...values))) / 100;
  });

test("a DXF has its true size: in its unit, with scaled blocks and rounded corners, or says that it may not", () => {
  const header = (unit: number) => [0, "SECTION", 2, "HEADER", 9, "$INSUNITS", 70, unit, 0, "ENDSEC"];
  const round = [0, "CIRCLE", 10, 0, 20, 0, 40, 1];
  const inUnit = (unit: number) => outlineFromDXF(dxf(...header(unit), ...round));
  // The circle is 2 units across: 2 × 25.4 = 50.8 for inches, then 2, 20 and 2000 for millimetres,
  // centimetres and metres.
  expect([1, 4, 5, 6].map((unit) => sizeOf(inUnit(unit).points)[0])).toEqual([50.8, 2, 20, 2000]);
  // Unit 0 has no factor, so the numbers stay as they are and the doubt says so.
  expect([4, 0].map((unit) => inUnit(unit).doubt)).toEqual([undefined, "soubor neuvádí jednotky"]);

  const block = [0, "BLOCK", 2, "part", ...round, 0, "ENDBLK"];
  // The scales come before the turn: the circle grows to 6 × 4, and 90 degrees make that 4 × 6.
  // Turned first, it would end as 6 × 4.
  const insert = [0, "INSERT", 2, "part", 10, 5, 20, 5, 41, 3, 42, 2, 50, 90];
  expect(sizeOf(outlineFromDXF(dxf(...block, ...insert)).points)).toEqual([4, 6]);

  // A slot of 30 × 10: two straight sides, two half circles.
  const slot = [10, 0, 20, 0, 10, 20, 20, 0, 42, 1, 10, 20, 20, 10, 10, 0, 20, 10, 42, 1];
  // A bulge of 1 is half a circle, here of radius 5. The last one belongs to the way back to the
  // first corner, though no code 70 closes the line; without it the slot would be only 25 wide.
  expect(sizeOf(outlineFromDXF(dxf(0, "LWPOLYLINE", ...slot)).points)).toEqual([30, 10]);
  // From 270 the end becomes 450 % 360 = 90, so an arc whose end is smaller than its start has to
  // run on through 0.
  const half = (x: number, from: number) => [0, "ARC", 10, x, 20, 5, 40, 5, 50, from, 51, (from + 180) % 360];
  const sides = [...line(0, 0, 20, 0), ...line(0, 10, 20, 10)];
  expect(sizeOf(outlineFromDXF(dxf(...half(20, 270), ...sides, ...half(0, 90))).points)).toEqual([30, 10]);
});

/**
 * It lies in the middle of the 40 × 20 plate. Where the plate can't be read, this is the largest
 * shape left, and the size becomes 6 × 6.
 */
const hole = [0, "CIRCLE", 10, 20, 20, 10, 40, 3];
const polyline = (closed: number, ...points: number[][]) => [
  ...[0, "LWPOLYLINE", 70, closed],
  ...points.flatMap(([x = 0, y = 0]) => [10, x, 20, y]),
];
/**
 * Bare corners without the start of an object, to be put into a filling. In the table below a seed
 * point at 99, 99 follows them, which must not be taken for a fifth corner.
 */
const corners = (width: number, height: number) => [
  10,
  0,
  20,
  0,
  10,
  width,
  20,
  0,
  10,
  width,
  20,
  height,
  10,
  0,
  20,
  height,
];
/**
 * A 3DFACE has four corners, in codes 10 to 13 and 20 to 23, so a triangle names its third one
 * twice.
 */
const triangle = (...points: number[][]) => [
  ...[0, "3DFACE"],
  ...[...points, points[2]!].flatMap(([x = 0, y = 0], i) => [10 + i, x, 20 + i, y]),
];
/**
 * Far larger than the plate, so it would win wherever it counted. Other tests cut off its first
 * two entries with `slice(2)` to put a layer or a sheet in front of the points, so the type must
 * stay first.
 */
const frame = polyline(1, [0, 0], [297, 0], [297, 210], [0, 210]);
/**
 * The tables say "Help" and "Frame" where the objects say "help" and "FRAME", so names of layers
 * have to match whatever their case.
 */
const layer = (name: string, ...settings: Row[]) => [
  ...[0, "SECTION", 2, "TABLES", 0, "LAYER", 2, name, ...settings],
  ...[0, "ENDSEC"],
];
/**
 * The side from 40, 20 to 0, 20 is missing. Rows of the table add it in their own way; alone,
 * these lines stay open.
 */
const threeSides = [...line(0, 0, 40, 0), ...line(40, 0, 40, 20), ...line(0, 20, 0, 0)];
/**
 * Four equal knots at both ends make the curve start and end at its outer control points, so it
 * meets the other sides. Four points of degree 3 need 4 + 3 + 1 = 8 knots.
 */
const knots = [0, 0, 0, 0, 1, 1, 1, 1].flatMap((knot) => [40, knot]);
const controls = [40, 30, 10, 0].flatMap((x) => [10, x, 20, 20]);

test.each<[string, Row[]]>([
  ["a side that is a spline", [...threeSides, 0, "SPLINE", 71, 3, ...knots, ...controls]],
  ["two open polylines", [...polyline(0, [0, 0], [40, 0], [40, 20]), ...polyline(0, [0, 0], [0, 20], [40, 20])]],
  ["every line twice", [...threeSides, ...threeSides, ...line(0, 20, 40, 20), ...line(40, 20, 0, 20)]],
  [
    "a side drawn over in two pieces",
    [...threeSides, ...line(0, 20, 40, 20), ...line(40, 20, 9, 20), ...line(9, 20, 0, 20)],
  ],
  ["bends across it", [...threeSides, ...line(40, 20, 0, 20), ...line(10, 0, 10, 20), ...line(0, 0, 40, 20)]],
  [
    "sides that run on a little",
    [...line(-0.05, 0, 40.05, 0), ...line(40, 0, 40, 20), ...line(40.05, 20, -0.05, 20), ...line(0, 20, 0, 0)],
  ],
  [
    "a frame on the sheet for the printer",
    [...threeSides, ...line(0, 20, 40, 20), 0, "LWPOLYLINE", 67, 1, ...frame.slice(2)],
  ],
  [
    "a frame that only helps to draw",
    [
      ...[...layer("Help", 290, 0), ...threeSides, ...line(0, 20, 40, 20)],
      ...[0, "LWPOLYLINE", 8, "help", ...frame.slice(2), 0, "LWPOLYLINE", 8, "Defpoints", ...frame.slice(2)],
    ],
  ],
  ["nothing but triangles", [...triangle([0, 0], [40, 0], [40, 20]), ...triangle([0, 0], [40, 20], [0, 20])]],
  ["a line that was lost far away", [...threeSides, ...line(0, 20, 40, 20), ...line(1e6, 1e6, 1e6 + 1, 1e6)]],
  [
    "nothing but its filling",
    [
      0,
      "HATCH",
      10,
      0,
      20,
      0,
      91,
      1,
      92,
      3,
      72,
      0,
      73,
      1,
      93,
      4,
      ...corners(40, 20),
      97,
      0,
      75,
      0,
      98,
      1,
      10,
      99,
      20,
      99,
    ],
  ],
])("a plate of 40 × 20 mm with a hole is read whole: %s", (_, rows) => {
  const { points, doubt } = outlineFromDXF(dxf(...header(4), ...hole, ...rows));
  // The box alone would still fit if a corner were cut off or a diagonal taken for a side; the
  // area of 800 rules that out.
  expect([sizeOf(points), area(points), doubt]).toEqual([[40, 20], expect.closeTo(800), undefined]);
});

test("half an ellipse and what is drawn on the back of the sheet lie where the program shows them", () => {
  const half = [0, "ELLIPSE", 10, 20, 20, 0, 11, 20, 21, 0, 40, 0.5, 41, 0, 42, Math.PI];
  expect(sizeOf(outlineFromDXF(dxf(...half, ...line(0, 0, 40, 0))).points)).toEqual([40, 10]);
  // Direction -1 in code 230 mirrors x: the centre moves from -40 to 40, and the left half of the
  // circle becomes the right one, reaching 50.
  const back = [0, "ARC", 10, -40, 20, 10, 40, 10, 50, 90, 51, 270, 230, -1];
  const sides = [...line(40, 0, 0, 0), ...line(0, 0, 0, 20), ...line(0, 20, 40, 20)];
  expect(sizeOf(outlineFromDXF(dxf(...back, ...sides)).points)).toEqual([50, 20]);
});

/**
 * No symmetry, so a wrong mirror or base point shows in the box.
 */
const wedge = polyline(1, [0, 0], [30, 0], [0, 10]);
const block = [0, "BLOCK", 2, "part", 10, 5, 20, 2, ...wedge, 0, "ENDBLK"];
const insert = [0, "INSERT", 2, "part", 10, 100, 20, 50];
const halfEllipse = [0, "ELLIPSE", 10, 20, 20, 0, 11, 20, 21, 0, 40, 0.5, 41, 0, 42, Math.PI];
/**
 * The 0 in code 73 makes the arc clockwise, so its angles count the other way, and 0 to 180 runs
 * below the line, down to -20.
 */
const halfDisc = [72, 2, 10, 20, 20, 0, 40, 20, 50, 0, 51, 180, 73, 0, 72, 1, 10, 0, 20, 0, 11, 40, 21, 0];

// The base point 5, 2 lands on 100, 50, so x runs from 100 - 5 = 95 to 95 + 30 = 125. A scale of
// -1 mirrors about the base point and gives 75 to 105. Direction -1 mirrors the placed block about
// the axis of the drawing, giving -125 to -95.
test.each<[string, Row[], number[]]>([
  ["a block with a base point", [...block, ...insert], [95, 48, 125, 58]],
  ["a mirrored insertion", [...block, ...insert, 41, -1], [75, 48, 105, 58]],
  ["an insertion on the back of the sheet", [...block, ...insert, 230, -1], [-125, 48, -95, 58]],
  ["an ellipse seen from behind", [...halfEllipse, 230, -1, ...line(0, 0, 40, 0)], [0, -10, 40, 0]],
  ["a clockwise arc of a filling", [0, "HATCH", 91, 1, 92, 1, 93, 2, ...halfDisc, 97, 0, 75, 0], [0, -20, 40, 0]],
])("what isn't symmetric lies where the program shows it: %s", (_, rows, box) => {
  // Swapping top and bottom with their signs turned gives the box with y upwards again, as the
  // table has it.
  const [left, top, right, bottom] = boxOf([outlineFromDXF(dxf(...rows)).points]);
  expect([left, -bottom, right, -top]).toEqual(box.map((side) => expect.closeTo(side, 1)));
});

// Only the hole is found here, with a diagonal of about 8.49. The line beside it is 9 long and
// doesn't touch its box, so it counts as larger at once; touching, it would need twice the
// diagonal. The wide line covers 4 × 9 = 36, more than the 28.3 of the hole. Objects without a
// known place are named whatever their size.
test.each<[string, Row[], string]>([
  ["lines with a side missing", threeSides, "chybí v něm větší čáry, které na sebe nenavazují"],
  ["a line beside it", line(50, 10, 59, 10), "chybí v něm větší čáry, které na sebe nenavazují"],
  [
    "a wide line",
    [0, "LWPOLYLINE", 43, 9, 10, 18, 20, 10, 10, 22, 20, 10],
    "chybí v něm větší čáry, které na sebe nenavazují",
  ],
  ["a circle seen from the side", [0, "CIRCLE", 10, 9, 20, 9, 40, 9, 210, 1, 230, 0], "chybí v něm objekt typu CIRCLE"],
  ["a kind of object that isn't read", [0, "REGION", 1, "x"], "chybí v něm objekt typu REGION"],
  ["a block of another file", [0, "INSERT", 2, "elsewhere"], "chybí v něm blok z jiného souboru"],
])("what may be larger than the outline and is left out is named: %s", (_, rows, doubt) => {
  const outline = outlineFromDXF(dxf(...header(4), ...hole, ...rows));
  expect([sizeOf(outline.points), outline.doubt]).toEqual([[6, 6], doubt]);
});

test("a binary file is refused for what it is, and data of the program are no shapes", () => {
  expect(() => outlineFromDXF("AutoCAD Binary DXF\r\n\x1a\0")).toThrow("DXF je uložené binárně.");
  // Read as an object of the drawing, the record would be named in the doubt as something left
  // out.
  const data = [0, "SECTION", 2, "ACDSDATA", 0, "ACDSRECORD", 90, 1, 0, "ENDSEC"];
  expect(outlineFromDXF(dxf(...header(4), ...hole, ...data))).toMatchObject({ doubt: undefined, isAlone: true });
});

test("a thick ring is larger than the line in its middle", () => {
  const ring = (width: number) => [0, "LWPOLYLINE", 43, width, 70, 1, 10, -9, 20, 0, 42, 1, 10, 9, 20, 0, 42, 1];
  // The line in the middle has radius 9. At width 0.2 the ring covers (9.1 / 9)² = 1.02 times its
  // area, at width 9 (13.5 / 9)² = 2.25 times; the limit is 1.2.
  const doubts = [0.2, 9].map((width) => outlineFromDXF(dxf(...header(4), ...ring(width))).doubt);
  expect(doubts).toEqual([undefined, "je nakreslený širokou čárou"]);
});

test("what is switched off in the drawing is no part of it", () => {
  const onLayer = [0, "LWPOLYLINE", 8, "FRAME", ...frame.slice(2)];
  const widthOf = (flags: number, colour: number) =>
    sizeOf(outlineFromDXF(dxf(...layer("Frame", 70, flags, 62, colour), ...onLayer, ...hole)).points)[0];
  // Flag 1 freezes a layer and a negative colour switches it off, so the hole is left, 6 wide. The
  // last case shows that the frame does win when its layer is on.
  expect([widthOf(1, 7), widthOf(0, -7), widthOf(0, 7)]).toEqual([6, 6, 297]);
});

test("a filling may have round edges, also ones that run clockwise", () => {
  // A plate of 40 × 20 with half a circle cut out of one end and one put on the other.
  const side = (x1: number, y: number, x2: number) => [72, 1, 10, x1, 20, y, 11, x2, 21, y];
  const half = (x: number, from: number, isCounted: number) => [
    ...[72, 2, 10, x, 20, 10, 40, 10, 50, from, 51, from + 180, 73, isCounted],
  ];
  const edges = [...side(0, 0, 40), ...half(40, -90, 1), ...side(40, 20, 0), ...half(0, 270, 0)];
  const { points } = outlineFromDXF(dxf(0, "HATCH", 91, 1, 92, 1, 93, 4, ...edges, 97, 0, 75, 0));
  // The half circle added on the right and the one cut out on the left are equal, so the area
  // stays 800. Taken the wrong way round, the left one would stick out and make the plate 60 wide.
  expect([sizeOf(points), area(points)]).toEqual([[50, 20], expect.closeTo(800)]);
});

test("an outline says whether the drawing shows anything else", () => {
  const plate = polyline(1, [0, 0], [40, 0], [40, 20], [0, 20]);
  const filling = [0, "HATCH", 91, 1, 92, 2, 73, 1, 93, 4, ...corners(40, 20)];
  const text = [0, "TEXT", 10, 5, 20, 5, 1, "40"];
  const isAlone = (...rows: Row[]) => outlineFromDXF(dxf(...plate, ...rows)).isAlone;
  // The filling repeats the plate and the text only explains. A hole is another shape. The REGION
  // is already named by the doubt, so it doesn't count against being alone.
  expect([isAlone(...filling, ...text), isAlone(...hole), isAlone(0, "REGION")]).toEqual([true, false, true]);
});

test("the axes of a disc aren't anything larger that is missing", () => {
  // Their four ends span an area of 50, more than the hole. They are passed over because their
  // ends lie outside its box and their middle inside, yet they still count as something else in
  // the drawing.
  const axes = [...line(15, 10, 25, 10), ...line(20, 5, 20, 15)];
  expect(outlineFromDXF(dxf(...header(4), ...hole, ...axes))).toMatchObject({ doubt: undefined, isAlone: false });
});

test("the lines of dimensions and notes aren't anything larger that is missing, but an open outline that has some is", () => {
  const text = (x: number, y: number) => [0, "TEXT", 10, x, 20, y, 40, 3, 1, "40"];
  const dimension = [...line(0, -1, 0, -27), ...line(40, -1, 40, -27), ...line(0, -25, 40, -25), ...text(16, -24)];
  // It starts inside the plate and bends once, with its text 1 away from the line; letters of
  // height 3 reach 6. With two corners, as in `threeSides`, lines are no note.
  const note = [...line(22, 12, 40, 40), ...line(40, 40, 120, 40), ...text(42, 41)];
  const outlines = [polyline(1, [0, 0], [40, 0], [40, 20], [0, 20]), threeSides];
  const doubts = outlines.map(
    (rows) => outlineFromDXF(dxf(...header(4), ...rows, ...hole, ...dimension, ...note)).doubt,
  );
  expect(doubts).toEqual([undefined, "chybí v něm větší čáry, které na sebe nenavazují"]);

  // A writing at its lines doesn't make a note of a plate: neither with two sides missing, nor beside another view of it.
  const strip = polyline(1, [0, 30], [40, 30], [40, 33], [0, 33]);
  // In the first the two sides meet nothing, and a note needs lines that meet. In the second the
  // sides meet at two corners, one too many for a note.
  const plates = [
    [...line(0, 0, 40, 0), ...line(0, 20, 40, 20), ...hole, ...text(16, 22)],
    [...threeSides, ...strip],
  ];
  for (const plate of plates) {
    expect(outlineFromDXF(dxf(...header(4), ...plate, ...text(16, 2))).doubt).toBe(doubts[1]);
  }
});

test("a frame around the drawing can't be told from a plate, but looks like one", () => {
  const doubtOf = (...rows: Row[]) => outlineFromDXF(dxf(...header(4), ...rows)).doubt;
  // 297 / 210 is the square root of 2 within 0.005, the shape of paper. Alone it raises no doubt,
  // since a frame needs something else in it.
  expect([doubtOf(...frame, ...hole), doubtOf(...frame)]).toEqual([
    "má tvar listu papíru, možná je to rámeček výkresu",
    undefined,
  ]);
  // Inside the margins of the paper, with a box for the title.
  const inner = polyline(1, [10, 10], [287, 10], [287, 200], [10, 200]);
  const title = polyline(1, [187, 10], [287, 10], [287, 40], [187, 40]);
  const bend = line(10, 50, 287, 50);
  // At 277 × 190 it isn't shaped like paper. The title touches just the right and the lower side
  // and covers more than a hundredth; the hole touches none, and the single line makes no shape.
  expect([[...title, ...hole], hole, bend].map((rows) => doubtOf(...inner, ...rows))).toEqual([
    "má v rohu další pole, možná je to rámeček výkresu",
    undefined,
    undefined,
  ]);
});

test("an outline with gaps, or one that was never closed, is read with a doubt", () => {
  // Both gaps are 0.1, and one counts as visible above 0.001 × √800, about 0.028.
  const gaps = [...line(0, 0, 40, 0), ...line(40, 0.1, 40, 20), ...line(40, 20, 0, 20), ...line(0, 20, 0, 0.1)];
  const cases = [gaps, polyline(0, [0, 0], [40, 0], [40, 20], [0, 20])].map((rows) =>
    outlineFromDXF(dxf(...header(4), ...hole, ...rows)),
  );
  expect(cases.map(({ points }) => sizeOf(points))).toEqual([
    [40, 20],
    [40, 20],
  ]);
  expect(cases.map(({ doubt }) => doubt)).toEqual([
    "mezi jeho čarami byly mezery",
    "nebyl uzavřený, konce spojila rovná čára",
  ]);
});

test("a file whose blocks would never end is refused at once", () => {
  const insert = (name: string) => [0, "INSERT", 2, name];
  const block = (name: string, ...rows: Row[]) => [0, "BLOCK", 2, name, ...rows, 0, "ENDBLK"];
  const tenfold = (name: string) => Array.from({ length: 10 }, () => insert(name)).flat();
  const itself = [...block("a", ...insert("B")), ...block("b", ...insert("a")), ...insert("a")];
  expect(() => outlineFromDXF(dxf(...itself))).toThrow(Refusal);
  // Each block inserts the one before ten times, so the last would draw 10¹¹ circles. Only 12
  // deep, it is stopped by the count of points and not by the depth.
  const many = Array.from({ length: 12 }, (_, i) => block(`${i}`, ...(i ? tenfold(`${i - 1}`) : hole))).flat();
  expect(() => outlineFromDXF(dxf(...many, ...insert("11")))).toThrow("příliš složitý");
  // The block is empty, so there are no points to count. Each place in the grid has to count too,
  // or the loop would run about a billion times.
  const grid = [...block("a"), ...insert("a"), 70, 32767, 71, 32767];
  expect(() => outlineFromDXF(dxf(...grid))).toThrow("příliš složitý");
});

test.each([2, 6, 30])(
  "a straight side ends where the round corner begins, also when simplified: radius %d mm",
  (radius) => {
    const [from, to] = [radius, 100 - radius];
    // A bulge is the tangent of a quarter of the arc's angle: 90 / 4 = 22.5 degrees, or π / 8.
    const bulge = [42, Math.tan(Math.PI / 8)];
    const sides = [
      [10, from, 20, 0, 10, to, 20, 0, ...bulge],
      [10, 100, 20, from, 10, 100, 20, to, ...bulge],
      [10, to, 20, 100, 10, from, 20, 100, ...bulge],
      [10, 0, 20, to, 10, 0, 20, from, ...bulge],
    ];
    const points = simplify(outlineFromDXF(dxf(...header(4), 0, "LWPOLYLINE", 70, 1, ...sides.flat())).points);
    const lengths = points.map(([x, y], i) => {
      const [nextX, nextY] = points[(i + 1) % points.length]!;
      return Math.hypot(nextX - x, nextY - y);
    });
    const longest = lengths.sort((a, b) => b - a).slice(0, 4);
    // If simplifying merged a side with the first piece of its arc, the length would change: for
    // radius 6 it must stay 88.000.
    expect(longest.map((length) => length.toFixed(3))).toEqual(Array(4).fill((to - from).toFixed(3)));
  },
);

/** A plate with rounded corners and a hole, as lines and arcs in any order and direction, turned, and rounded like any file. */
function drawnPlate(random: () => number) {
  const [width, height] = [20 + 200 * random(), 20 + 80 * random()];
  const [unit, factor] = [[1, 25.4] as const, [4, 1] as const, [5, 10] as const][Math.floor(3 * random())]!;
  const turn = random() < 0.5 ? 0 : 360 * random();
  const [cos, sin] = [Math.cos((turn * Math.PI) / 180), Math.sin((turn * Math.PI) / 180)];
  const at = (x: number, y: number) => [(cos * x - sin * y) / factor, (sin * x + cos * y) / factor] as const;
  // At most 9.5, so two corners take less than 19 of a side that is at least 20 long, and a
  // straight piece is always left.
  const radii = [0, 1, 2, 3].map(() => 0.5 + 9 * random());
  const corners = [
    [0, 0],
    [width, 0],
    [width, height],
    [0, height],
  ] as const;
  const entities = corners.flatMap(([x, y], i) => {
    const [radius, next] = [radii[i]!, radii[(i + 1) % 4]!];
    const [nextX, nextY] = corners[(i + 1) % 4]!;
    const [dx, dy] = [Math.sign(nextX - x), Math.sign(nextY - y)];
    const side: (readonly number[])[] = [
      at(x + dx * radius, y + dy * radius),
      at(nextX - dx * next, nextY - dy * next),
    ];
    if (random() < 0.5) side.reverse();
    const [ax = 0, ay = 0, bx = 0, by = 0] = side.flat();
    // The inside lies to the left of the direction dx, dy, that is at -dy, dx. The centre is one
    // radius along the side and one inwards from the corner.
    const [cx, cy] = at(x + (dx - dy) * radius, y + (dy + dx) * radius);
    const from = (180 + 90 * i + turn) % 360;
    return [
      [0, "LINE", 10, ax, 20, ay, 11, bx, 21, by],
      [0, "ARC", 10, cx, 20, cy, 40, radius / factor, 50, from, 51, (from + 90) % 360],
    ];
  });
  const [x, y] = at(width / 2, height / 2);
  // Whole objects are shuffled. The odd places after the type hold the numbers, cut to four
  // decimals, so ends that should meet may differ slightly and still have to join without a doubt.
  const rows = [[0, "CIRCLE", 10, x, 20, y, 40, 5 / factor], ...entities]
    .map((entity) => ({ entity, order: random() }))
    .sort((a, b) => a.order - b.order)
    .flatMap(({ entity }) => entity.map((value, i) => (i % 2 && i > 1 ? Number(value).toFixed(4) : value)));
  // A round corner takes away its square less a quarter circle: about 0.86 for radius 2.
  const cut = radii.reduce((sum, radius) => sum + (1 - Math.PI / 4) * radius ** 2, 0);
  return { text: dxf(...header(unit), ...rows), size: width * height - cut };
}

test("plates of lines and arcs keep their area, however they were turned, rounded and shuffled", () => {
  // A fixed start gives the same 300 plates on each run, so a failure can be repeated.
  let seed = 1;
  const random = () => {
    seed = (seed * 48271) % 2147483647;
    return seed / 2147483647;
  };
  for (let i = 0; i < 300; i++) {
    const { text, size } = drawnPlate(random);
    const { points, doubt } = outlineFromDXF(text);
    // The ratio may be off by less than 0.005, as arcs become straight pieces. The text is passed
    // along to show the drawing that failed.
    expect([area(points) / size, doubt], text).toEqual([expect.closeTo(1, 2), undefined]);
  }
});
