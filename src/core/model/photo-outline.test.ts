import { expect, test } from "vitest";
import {
  bounds,
  calibrationSize,
  holesError,
  homography,
  outlineError,
  photoRecipe,
  shapeOutline,
} from "./photo-outline.ts";
import type { PhotoDraft, Vec2 } from "./types.ts";

const square: Vec2[] = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
];
const [a, b, c, d] = square as [Vec2, Vec2, Vec2, Vec2];

const tinyLoop: Vec2[] = [a, [0.5, 0], [0.5015, 0.002], [0.5, 0.002], [0.5015, 0], b, c, d];

const POINTS = "Obrys potřebuje 3 až 64 platných bodů.";
const AREA = "Obrys nemá plochu. Rozmísti body kolem dílu.";
const NEIGHBOURS = "Dva sousední body obrysu jsou příliš blízko.";
const CROSSING = "Obrys se kříží. Posuň nebo odeber křížící se body.";

test.each<[string, unknown, string]>([
  ["a square", square, ""],
  ["a square the other way round", square.toReversed(), ""],
  ["nothing", null, POINTS],
  ["65 points", Array(65).fill(a), POINTS],
  ["a far point", [a, b, [1001, 5]], POINTS],
  ["a line", [a, [0.5, 0], b], AREA],
  ["a doubled corner", [a, b, [1, 0.000001], c], NEIGHBOURS],
  ["a lopsided bow tie", [a, b, [0, 1], [0.7, 1]], CROSSING],
  ["a corner that touches a side", [a, b, c, [0.5, 0], d], CROSSING],
  ["a loop too small to matter on a photo", tinyLoop, ""],
])("%s as an outline", (_, points, error) => expect(outlineError(points)).toBe(error));

test("holes keep a tenth of a millimetre from the outline and from each other", () => {
  const plate = square.map(([x, y]): Vec2 => [x * 60 - 30, y * 60 - 30]);
  const hole = (x: number, z = 0, diameter = 10) => ({ x, z, diameter });
  expect(holesError(plate, [hole(24.8)])).toBe("");
  expect(holesError(plate, [hole(24.95)])).toBe("Otvor musí ležet uvnitř obrysu s okrajem nejméně 0,1 mm.");
  expect(holesError(plate, [hole(90)])).toBe("Otvor musí ležet uvnitř obrysu s okrajem nejméně 0,1 mm.");
  expect(holesError(plate, [hole(0), hole(10.2)])).toBe("");
  expect(holesError(plate, [hole(0), hole(10.05)])).toBe("Otvory se nesmí dotýkat nebo překrývat.");
  expect(holesError(plate, [hole(0, 0, 0.5)])).toBe("Průměr otvoru musí být 1 až 1 000 mm.");
  expect(holesError(plate, Array(13).fill(hole(0)))).toBe("Díl může mít nejvýše 12 otvorů.");
});

test.each([
  ["circle", 48],
  ["rounded", 24],
  ["rectangle", 4],
])("the starting outline «%s» has %i points, fills its region and is accepted", (shape, count) => {
  const region = { x: 0.1, y: 0.2, w: 0.5, h: 0.25 };
  const points = shapeOutline(shape, region);
  expect(points).toHaveLength(count);
  expect(outlineError(points)).toBe("");
  for (const [key, value] of Object.entries(bounds(points))) expect(value).toBeCloseTo(region[key as "x"], 12);
});

const draft: PhotoDraft = {
  ...{ intent: "copy", notes: "", width: 40, depth: 20, height: 5, clearance: 0.3 },
  outline: shapeOutline("rectangle"),
};

test("a copy is the outline in millimetres, raised to its height", () => {
  const holes = [{ x: 0, z: 0, diameter: 4 }];
  const recipe = photoRecipe({ ...draft, holes });
  expect(recipe).toMatchObject({ kind: "photo-profile", height: 5, holes });
  expect(recipe.kind === "photo-profile" && bounds(recipe.points)).toEqual({ x: -20, y: -10, w: 40, h: 20 });
});

test("a holder is a block with an open pocket above its floor", () => {
  expect(photoRecipe({ ...draft, intent: "holder", wall: 2, floor: 3, clearance: 0.5 })).toMatchObject({
    kind: "boolean",
    op: "cut",
    left: { type: "box", size: [45, 8, 25] },
    right: { pos: [0, 2, 0], source: { height: 6, offset: 0.5, holes: [] } },
  });
});

test.each<[string, Partial<PhotoDraft>, string]>([
  ["without a height", { height: 0 }, "Doplň šířku, hloubku a výšku v rozsahu 1 až 1 000 mm."],
  ["without an outline", { outline: null }, POINTS],
  ["with a flat outline", { outline: [a, b, [1, 0.004]] }, "Obrys je příliš úzký."],
  ["with a loop that shows only in millimetres", { outline: tinyLoop, width: 200, depth: 200 }, CROSSING],
  ["for a holder without walls", { intent: "holder" }, "Stěna a dno držáku musí mít 1 až 20 mm."],
  [
    "for a holder that is too wide",
    { intent: "holder", width: 991, wall: 3, floor: 3, clearance: 2 },
    "Držák přesahuje maximální rozměr 1 000 mm.",
  ],
  [
    "for a holder with holes",
    { intent: "holder", wall: 3, floor: 3, holes: [{ x: 0, z: 0, diameter: 4 }] },
    "Otvory pro držák přidej až v editoru. Odeber je z obrysu.",
  ],
])("a draft %s is refused", (_, change, message) => {
  expect(() => photoRecipe({ ...draft, ...change })).toThrow(message);
});

test("two measured points give the size, on a photo that isn't square", () => {
  expect(calibrationSize(square, [a, [0, 0.5]], 50, 2000, 1000)).toEqual({ width: 200, depth: 100 });
  expect(() => calibrationSize(square, [a, [0.002, 0]], 50, 2000, 1000)).toThrow("Body měření jsou příliš blízko.");
  expect(() => calibrationSize(square, [a, b], 0, 2000, 1000)).toThrow("Označ dva body");
});

test.each([3, -12, 40])(
  "a part that lies %i degrees askew is as wide and deep as a calliper says, and comes out upright",
  (degrees) => {
    const photo = { width: 1200, height: 900 };
    const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
    const angle: Vec2[] = [
      [-30, -20],
      [30, -20],
      [30, 0],
      [0, 0],
      [0, 20],
      [-30, 20],
    ];
    const outline = angle.map(
      ([x, y]): Vec2 => [0.5 + (10 * (x * cos - y * sin)) / 1200, 0.5 + (10 * (x * sin + y * cos)) / 900],
    );
    const made = photoRecipe({ ...draft, outline, width: 60, depth: 40, holes: [] }, photo);
    const { points } = made as Extract<typeof made, { kind: "photo-profile" }>;
    expect(points.flat()).toEqual(angle.flat().map((each) => expect.closeTo(each, 6)));
    const side = [outline[0]!, outline[1]!];
    expect(calibrationSize(outline, side, 60, photo.width, photo.height)).toEqual({ width: 60, depth: 40 });
  },
);

test("perspective maps the corners onto the corners and the middle onto the crossing of the diagonals", () => {
  const seen: Vec2[] = [
    [0.2, 0.1],
    [0.8, 0.1],
    [1, 0.9],
    [0, 0.9],
  ];
  const map = homography(seen);
  for (const [index, [u, v]] of square.entries()) {
    expect(map(u, v)[0]).toBeCloseTo(seen[index]?.[0] ?? 0, 9);
    expect(map(u, v)[1]).toBeCloseTo(seen[index]?.[1] ?? 0, 9);
  }
  expect(map(0.5, 0.5)[0]).toBeCloseTo(0.5, 9);
  expect(map(0.5, 0.5)[1]).toBeCloseTo(0.1 + (0.8 * 0.6) / 1.6, 9);
  expect(() => homography([a, [0.5, 0], b, c])).toThrow("Rohy musí tvořit vypouklý čtyřúhelník.");
});

const half: Vec2[] = [...[-24, -12, 0, 12, 24].map((x): Vec2 => [x, -6]), [28, -4.5], [30, 0], [28, 4.5]];
const strap = [...half, ...half.map(([x, y]): Vec2 => [-x, -y])];
const oval = (width: number, depth: number) =>
  shapeOutline("circle", { x: -width / 2, y: -depth / 2, w: width, h: depth });

const eye = Array.from({ length: 17 }, (_, index): Vec2 => {
  const angle = ((20 * index - 160) * Math.PI) / 180;
  return [20 + 12 * Math.cos(angle), 12 * Math.sin(angle)];
});
const link = [...eye, ...eye.map(([x, y]): Vec2 => [-x, -y])];

test.each<[string, Vec2[], number, number[]]>([
  ["a strap with round ends, traced in short pieces,", strap, 25, [60, 12]],
  ["an oval", oval(60, 30), 25, [60, 30]],
  ["a link of two eyes", link, 25, [64, 23.6]],
  ["a long oval that lies straight", oval(60, 5), 0, [60, 5]],
])("%s is measured along itself", (_, part, degrees, size) => {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
  const outline = part.map(([x, y]): Vec2 => [0.5 + (x * cos - y * sin) / 100, 0.5 + (x * sin + y * cos) / 100]);
  const { width, depth } = calibrationSize(outline, [a, [0.1, 0]], 10, 100, 100);
  expect([width, depth]).toEqual(size.map((length) => expect.closeTo(length, 1)));
});
