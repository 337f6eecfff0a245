import { loadOpenCV } from "@opencvjs/web";
import { expect, test } from "vitest";
import { bounds, inside, outlineError, signedArea } from "../../../core/model/photo-outline.ts";
import type { Vec2 } from "../../../core/model/types.ts";
import { findOutline, withoutSpikes } from "./contour.ts";
import type { ContourRequest } from "./contour-request.ts";
import { type Color, METAL, samplePhoto, TABLE } from "./sample-photo.ts";

const cv = await loadOpenCV();
const WIDTH = 240;
const HEIGHT = 180;

const photo = (colorAt: (point: Vec2) => Color, noise?: number) => samplePhoto(WIDTH, HEIGHT, colorAt, noise);

const BRACKET: Vec2[] = [
  [0.25, 0.25],
  [0.75, 0.25],
  [0.75, 0.5],
  [0.5, 0.5],
  [0.5, 0.75],
  [0.25, 0.75],
];
const isWithin = (center: Vec2, radius: number, [x, y]: Vec2) =>
  Math.hypot((x - center[0]) * WIDTH, (y - center[1]) * HEIGHT) < radius;

function bracketWithHole(point: Vec2): Color {
  if (inside(point, BRACKET)) return isWithin([0.37, 0.37], 10, point) ? TABLE : METAL;
  const inShadow = inside([point[0] - 0.015, point[1] - 0.02], BRACKET);
  return inShadow ? [TABLE[0] * 0.93, TABLE[1] * 0.93, TABLE[2] * 0.93] : TABLE;
}

test("an outline lies on the part's edge, with noise, a shadow and a hole, and is the same each time", () => {
  const found = findOutline(cv, photo(bracketWithHole));
  expect(outlineError(found.points)).toBe("");
  const share = Math.abs(signedArea(BRACKET));
  expect(Math.abs(signedArea(found.points)) / share).toBeCloseTo(1, 1);
  expect(found.areaRatio / share).toBeCloseTo(1, 1);
  for (const [key, value] of Object.entries(bounds(found.points))) {
    expect(Math.abs(value - bounds(BRACKET)[key as "x"])).toBeLessThan(0.01);
  }
  expect(found.warnings.join(" ")).toContain("Uvnitř jsou možné otvory.");
  expect(findOutline(cv, photo(bracketWithHole))).toEqual(found);
});

test("a shadow is told from the part by its colour, and named where it can't be", () => {
  const shadowed = (part: Color, table: Color) =>
    photo((point) => {
      if (inside(point, BRACKET)) return part;
      const light = inside([point[0] - 0.04, point[1] - 0.05], BRACKET) ? 0.6 : 1;
      return [table[0] * light, table[1] * light, table[2] * light];
    });
  const share = Math.abs(signedArea(BRACKET));
  expect(findOutline(cv, shadowed(METAL, TABLE)).areaRatio / share).toBeCloseTo(1, 1);
  const grey = shadowed([190, 190, 190], [235, 235, 235]);
  const found = findOutline(cv, grey);
  expect(found.areaRatio / share).toBeGreaterThan(1.1);
  expect(found.warnings.join(" ")).toContain("Obrys může zahrnovat stín.");
  const background = [0, 0.05, 0.1, 0.15].flatMap((step) => [
    { x: 0.77, y: 0.31 + step },
    { x: 0.55 + step, y: 0.525 },
    { x: 0.3 + step, y: 0.775 },
  ]);
  expect(findOutline(cv, { ...grey, background }).areaRatio / share).toBeCloseTo(1, 1);
});

test.each<[string, Color, Color, (point: Vec2) => number]>([
  ["a window beside it", [70, 78, 90], [128, 130, 132], ([x, y]) => 0.45 + 0.4 * x + 0.35 * y],
  [
    "a lamp beside it",
    [70, 78, 90],
    [232, 230, 226],
    ([x, y]) => 0.45 + 0.8 * Math.exp(-((x - 0.9) ** 2 + (y - 0.1) ** 2) / 0.35),
  ],
  [
    "a lamp above it",
    [70, 78, 90],
    [70, 100, 150],
    ([x, y]) => 0.6 + 0.55 * Math.exp(-((x - 0.45) ** 2 + (y - 0.5) ** 2) / 0.12),
  ],
])("one part in the light of %s is found as one part", (_, part, table, lightAt) => {
  const lit = photo((point) => {
    const light = lightAt(point);
    const [red, green, blue] = inside(point, BRACKET) ? part : table;
    return [red * light, green * light, blue * light];
  });
  expect(findOutline(cv, lit).areaRatio / Math.abs(signedArea(BRACKET))).toBeCloseTo(1, 1);
});

test("a hair that sticks out of the part is no part of its outline, wherever the walk around it begins", () => {
  const body: Vec2[] = [
    [2, 2],
    [4, 2],
    [4, 4],
    [0, 4],
    [0, 2],
  ];
  const [tip, middle]: Vec2[] = [
    [2, 0],
    [2, 1],
  ];
  expect(withoutSpikes([tip!, middle!, ...body, body[0]!, middle!])).toEqual(body);
  expect(withoutSpikes([...body.slice(1), body[0]!, middle!, tip!, middle!, body[0]!])).toEqual([
    ...body.slice(1),
    body[0],
  ]);
});

const disc = (center: Vec2, radius: number) => photo((point) => (isWithin(center, radius, point) ? METAL : TABLE));
const mark = { x: 0.5, y: 0.5 };

test.each<[string, ContourRequest, string]>([
  ["a photo that misses a byte", { ...disc([0.5, 0.5], 40), height: 181 }, "Neplatná fotografie"],
  [
    "a region beyond the photo",
    { ...disc([0.5, 0.5], 40), roi: { x: 0.1, y: 0.1, w: 0.95, h: 0.8 } },
    "Vyber větší oblast",
  ],
  ["a narrow region", { ...disc([0.5, 0.5], 40), roi: { x: 0.1, y: 0.1, w: 0.045, h: 0.8 } }, "Oblast je příliš malá."],
  ["an empty table", photo(() => TABLE, 0), "V oblasti není dost kontrastu."],
  ["a part that reaches out of the region", disc([0.15, 0.5], 40), "Díl se dotýká okraje oblasti."],
  [
    "two parts",
    photo((point) => (isWithin([0.3, 0.5], 24, point) || isWithin([0.7, 0.5], 20, point) ? METAL : TABLE)),
    "V oblasti je více výrazných předmětů.",
  ],
  [
    "a mark on the part outside the region",
    { ...disc([0.5, 0.5], 40), foreground: [{ x: 0.02, y: 0.5 }] },
    "Zelené označení musí být uvnitř",
  ],
  ["too many marks", { ...disc([0.5, 0.5], 40), background: Array(1601).fill(mark) }, "Příliš mnoho opravných bodů."],
])("%s is refused with a reason", (_, request, reason) => {
  expect(() => findOutline(cv, request)).toThrow(reason);
});
