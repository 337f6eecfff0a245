import { expect, test } from "vitest";
import { analyzeRecipe } from "../cad/kernel/recipe-analyze.ts";
import { loadKernel } from "../cad/kernel/sample-kernel.ts";
import { previewMesh } from "../cad/mesh-csg.ts";
import { library, measured, overlap, recipes } from "../cad/sample-solids.ts";
import { spread } from "../core/geometry/surface.ts";
import { rounded } from "../core/model/numbers.ts";
import type { Vec3 } from "../core/model/types.ts";
import { buildMesh } from "../printing/mesh-slicing.ts";
import { badStarts } from "../printing/mid-air/mid-air.ts";
import { overhangsOf } from "../printing/mid-air/overhangs.ts";
import { type BoxOptions, boxRecipes, type LidType } from "./box-recipes.ts";
import { type DesignTemplate, type FieldValues, initialValues } from "./design-template.ts";
import { DESIGNS } from "./designs.ts";
import { householdDesigns } from "./household-designs.ts";
import { planterDesign } from "./planter-design.ts";
import { block, cylinder, placed } from "./recipe-nodes.ts";
import { shipDesign } from "./ship-design.ts";
import { sizeSet } from "./size-set.ts";
import { threadDesign } from "./thread-design.ts";

const kernel = await loadKernel();

const built = (template: DesignTemplate, values: FieldValues) =>
  recipes(template.build({ ...initialValues(template), ...values }));

const BOX: BoxOptions = { width: 90, depth: 60, height: 35, wall: 2 };

const { hook, clip, cap } = householdDesigns;
const saucer = ["Podmiska", [107.8, 14, 107.8], 113.4];

test.each<[string, DesignTemplate, FieldValues, unknown[]]>([
  ["door hook", hook, {}, [["Háček na dveře", [48, 18, 62.5], 0, 7101]]],
  ["cable clip", clip, {}, [["Kabelová příchytka", [27.8, 10.6, 12], 0, 1874]]],
  ["cap of a square leg", cap, { width: 30 }, [["Krytka nohy židle", [34.6, 18, 29.6], 0, 5901]]],
  [
    "round planter",
    planterDesign,
    {},
    [
      ["Květináč", [101.4, 100, 101.4], 0, 125001],
      [...saucer, 40528],
    ],
  ],
  [
    "square planter, as high as wanted although its edges are round",
    planterDesign,
    { shape: "square", style: "smooth" },
    [
      ["Květináč", [95, 100, 95], 0, 134322],
      [...saucer, 49884],
    ],
  ],
  [
    "ribbed planter",
    planterDesign,
    { style: "ribbed", saucer: "no", drain: "no" },
    [["Květináč", [95, 100, 95], 0, 212787]],
  ],
  [
    "narrowest planter",
    planterDesign,
    { diameter: 40, wall: 10, saucer: "no", drain: "no", style: "smooth" },
    [["Květináč", [40, 100, 40], 0, 97212]],
  ],
])("%s", (_, template, values, parts) => {
  expect(measured(built(template, values))).toEqual(parts);
});

test.each<[FieldValues, string]>([
  [{ diameter: 40, wall: 10.1 }, "Vnitřní prostor květináče musí mít alespoň 20 mm."],
  [{ height: 22 }, "Výška květináče musí být alespoň o 20 mm větší"],
  [{ diameter: 40, wall: 10, drainDiameter: 14 }, "Odtokový otvor musí být menší"],
])("a planter that cannot be made says why: %j", (values, message) => {
  expect(() => built(planterDesign, values)).toThrow(message);
});

test("a cable stays in its clip, whatever the play", () => {
  for (const [diameter, gap] of [
    [2, 0.3],
    [6, 2],
  ] as const) {
    const [part] = built(clip, { count: 1, diameter, gap });
    const height = diameter + 2 * gap + 4;
    const onItsWayOut = cylinder([diameter, 12, diameter], [0, 0.85 * height, 0], [90, 0, 0]);
    expect(overlap(part!.root, onItsWayOut)).toBeGreaterThan(0.1);
  }
});

const BOXES = (["snap", "slide", "latch", "hinge"] as const).map((lidType) => ({
  name: `box with lid ${lidType}`,
  parts: () => boxRecipes({ ...BOX, lidType, dividers: 2 }),
}));
/** A thread is a mesh of its own, and has its own tests. */
const TEMPLATES = Object.values(DESIGNS)
  .flatMap((designs) => Object.values(designs))
  .filter((template) => template !== threadDesign)
  .map((template) => ({ name: template.name, parts: () => built(template, {}) }));

test.each([...BOXES, ...TEMPLATES])("$name is printed without supports", ({ parts }) => {
  for (const { name, root } of parts()) {
    const { vertices, triangles } = previewMesh(library, root).mesh;
    const mesh = buildMesh(spread(vertices, triangles));
    expect(badStarts(library, [mesh], mesh.lowest[0]!), name).toEqual([]);
    expect(overhangsOf(library, [mesh], mesh.lowest[0]!), name).not.toEqual(expect.any(Number));
  }
});

test("samples are made by the exact kernel, in the same size", () => {
  for (const part of [hook, clip, planterDesign].flatMap((template) => built(template, {}))) {
    const { size, solidCount } = analyzeRecipe(kernel, part.root, { normalizeResult: true });
    expect(solidCount).toBe(1);
    expect(size.map((length) => rounded(length, 1))).toEqual(measured([part])[0]![1]);
  }
});

test("the parts of a ship meet, and its wings are a pair", () => {
  const placedParts = built(shipDesign, {}).map((part) => {
    const { size, origin } = analyzeRecipe(kernel, part.root, { normalizeResult: true });
    const from = (axis: number) => rounded(origin[axis]! - size[axis]! / 2, 2);
    const to = (axis: number) => rounded(origin[axis]! + size[axis]! / 2, 2);
    return [part.name, [from(0), to(0)], [from(2), to(2)]];
  });
  expect(placedParts.slice(0, 5)).toEqual([
    ["Trup", [-16, 16], [-26.4, 60]],
    ["Špičatá příď", [-16, 16], [-60, -26.4]],
    ["Kokpit", [-10.24, 10.24], [-24.24, 6.96]],
    ["Levé křídlo", [-46, -12.48], [-21.6, 40.8]],
    ["Pravé křídlo", [12.48, 46], [-21.6, 40.8]],
  ]);
  expect(built(shipDesign, { engines: "single", cockpit: "no", wings: "no", span: 15 })).toHaveLength(3);
  expect(() => built(shipDesign, { span: 34 })).toThrow("Rozpětí křídel");
});

test.each<[Partial<BoxOptions>, unknown[]]>([
  [
    {},
    [
      ["Krabička", [90, 35, 60], 0, 90 * 35 * 60 - 86 * 33 * 56],
      ["Víko", [90, 5, 60], 96, 24_993],
    ],
  ],
  [{ lidType: "none", dividers: 2.6 }, [["Krabička", [90, 35, 60], 0, 90 * 35 * 60 - 80 * 33 * 56]]],
  [
    { lidType: "slide" },
    [
      ["Krabička", [90, 35, 60], 0, 29_188],
      ["Zasouvací víko", [87.6, 2, 57.7], 96, 10_012],
    ],
  ],
  [
    { lidType: "latch" },
    [
      ["Krabička", [90, 35, 60.9], 0, 30_094],
      ["Víko se západkou", [90, 8.5, 62.3], 98, 25_231],
    ],
  ],
  [
    { lidType: "hinge" },
    [
      ["Krabička s pantem", [90, 36.7, 64.7], 0, 30_617],
      ["Výklopné víko", [90, 5, 64.7], 98, 25_656],
    ],
  ],
])("box with %j", (options, parts) => {
  expect(measured(boxRecipes({ ...BOX, ...options }))).toEqual(parts);
});

test.each<[LidType, Vec3, Vec3]>([
  ["snap", [0, 37, 0], [0, 0, 180]],
  ["hinge", [0, 37, 0], [0, 0, 180]],
  ["latch", [0, 37, 0], [0, 0, 180]],
  ["slide", [0, 31.75, 1.15], [0, 0, 0]],
])("a lid closes over the dividers: %s", (lidType, pos, rot) => {
  const [box, lid] = boxRecipes({ ...BOX, lidType, dividers: 3 }).map(({ root }) => root);
  expect(overlap(box!, placed(lid!, pos, rot))).toBeCloseTo(0, 3);
});

test("the latch holds its lid", () => {
  const [box, lid] = boxRecipes({ ...BOX, lidType: "latch" }).map(({ root }) => root);
  expect(overlap(box!, placed(lid!, [0, 37.2, 0], [0, 0, 180]))).toBeCloseTo(0, 3);
  expect(overlap(box!, placed(lid!, [0, 38, 0], [0, 0, 180]))).toBeGreaterThan(1);
});

test.each<Partial<BoxOptions>>([
  ...[{}, { wall: 1, height: 8 }, { wall: 5 }, { width: 14, depth: 20 }],
  ...[
    { wall: 1, clearance: 0.05 },
    { depth: 12, clearance: 0.05 },
  ],
])("a hinged lid turns on its pin until it lies behind the box: %j", (options) => {
  const sizes = { ...BOX, ...options };
  const [box, lid] = boxRecipes({ ...sizes, lidType: "hinge" }).map(({ root }) => root);
  const radius = Math.max(2.5, sizes.wall);
  const pin: Vec3 = [0, sizes.height + sizes.wall - radius, -sizes.depth / 2 - radius];
  const closed = placed(lid!, [0, sizes.height + sizes.wall, 0], [0, 0, 180]);
  const opened = (angle: number) => placed(placed(closed, [-pin[0], -pin[1], -pin[2]]), pin, [-angle, 0, 0]);
  for (const angle of [0, 5, 15, 30, 60, 90, 135, 180]) {
    expect(overlap(box!, opened(angle)), `${angle}°`).toBeCloseTo(0, 2);
  }
  const filament = cylinder([1.75, sizes.width, 1.75], pin, [0, 0, 90]);
  expect(overlap(box!, filament)).toBeCloseTo(0, 3);
  expect(overlap(closed, filament)).toBeCloseTo(0, 3);
  expect(overlap(placed(closed, [0, 1, 0]), filament)).toBeGreaterThan(1);
});

test("the walls hold a sliding lid, and nothing hangs above it", () => {
  const [box, lid] = boxRecipes({ ...BOX, lidType: "slide", dividers: 3 }).map(({ root }) => root);
  expect(overlap(box!, placed(lid!, [0, 32.5, 1.15]))).toBeGreaterThan(50);
  expect(overlap(box!, block([86, 3, 58], [0, 33.2, 1]))).toBeCloseTo(0, 3);
});

test.each<[Partial<BoxOptions>, string]>([
  [{ width: 20, dividers: 6 }, "Příliš mnoho přepážek"],
  [{ depth: 10, wall: 4 }, "Zkontroluj rozměry"],
  [{ height: 10, wall: 9 }, "Zkontroluj rozměry"],
  [{ width: Number.NaN }, "Zkontroluj rozměry"],
  [{ lidType: "slide", clearance: 0.55 }, "jen s vůlí do 0,45 mm"],
  [{ lidType: "hinge", clearance: 1.5 }, "jen s vůlí do 0,65 mm"],
  [{ lidType: "latch", clearance: 0.7 }, "jen s vůlí do 0,5 mm"],
])("a box that cannot be made says why: %j", (options, message) => {
  expect(() => boxRecipes({ ...BOX, ...options })).toThrow(message);
});

test.each<[LidType, number]>([
  ["hinge", 8],
  ["hinge", 20],
  ["latch", 20],
])("the boxes of a set stand apart, whatever stands out of them: %s, walls of %d mm", (lidType, wall) => {
  const { parts } = sizeSet({ width: 200, depth: 90, height: 60, wall, lidType }, 3, 0.05);
  const set = parts.map(({ root, x, z = 0 }) => placed(root, [x, 0, z]));
  for (const [i, part] of set.entries()) {
    for (const other of set.slice(i + 1)) expect(overlap(part, other)).toBeCloseTo(0, 2);
  }
});

test("a set of boxes shrinks step by step and leaves out what is too small", () => {
  const { parts, skipped } = sizeSet(BOX, 3, 0.12);
  expect(measured(parts.filter((_, i) => i % 2 === 0)).map(([name, size]) => [name, size])).toEqual([
    ["Krabička (1)", [90, 35, 60]],
    ["Krabička (2)", [79.2, 30.8, 52.8]],
    ["Krabička (3)", [69.7, 27.1, 46.5]],
  ]);
  expect(parts.map(({ z }) => z)).toEqual([0, 0, 70, 70, 132.8, 132.8]);
  expect(skipped).toEqual([]);
  expect(sizeSet({ ...BOX, dividers: 6, width: 36 }, 4, 0.12)).toMatchObject({ built: 2, skipped: ["#3", "#4"] });
});
