/*
 * Builds recipes with the loaded kernel and compares the solids with volumes and sizes worked out
 * by formula, so that a wrong shape shows up as a wrong number. Small helpers make the recipe
 * nodes, and the checks go through `analyzeRecipe`. Some draft and shell tests call it twice: the
 * first analysis supplies a face reference, which the next recipe then has to find again on the
 * rebuilt solid. Refusals are checked by the Czech sentence that the user reads.
 */
import { expect, test } from "vitest";
import { signedArea } from "../../core/model/photo-outline.ts";
import { profileCommands } from "../../core/model/preset-schema.ts";
import type { EdgeReference, FaceReference, PresetParams, RecipeNode, Vec2, Vec3 } from "../../core/model/types.ts";
import { box, cut, faceTowards, outline, placed, rectangle, rod, union } from "../recipe-samples.ts";
import { analyzeRecipe } from "./recipe-analyze.ts";
import { loadKernel } from "./sample-kernel.ts";

const oc = await loadKernel();
const { PI } = Math;

const preset = (shape: string, size: Vec3, params: PresetParams = {}): RecipeNode => ({
  kind: "preset",
  shape,
  size,
  params,
});
const primitive = (type: "sphere" | "cone" | "cylinder", ...size: [number, number, number]): RecipeNode => ({
  kind: "primitive",
  type,
  size,
});
/**
 * Volume of a square frustum from the sides of its two ends. For 20, 10 and 30 it is 10 · (400 +
 * 100 + 200) = 7000, which the narrowing sketch and the loft below have to reach.
 */
const frustum = (bottom: number, top: number, height: number) => (height / 3) * (bottom ** 2 + top ** 2 + bottom * top);
/**
 * Adds up a flat core, six slabs, twelve quarter cylinders (three whole ones) and eight corners
 * (one whole sphere). With side 20 and radius 3 the flat part is 14 wide.
 */
const roundedCube = (side: number, radius: number) => {
  const flat = side - 2 * radius;
  return flat ** 3 + 6 * flat ** 2 * radius + 3 * PI * radius ** 2 * flat + (4 / 3) * PI * radius ** 3;
};
/**
 * Area in the profile's own units. The table multiplies it by width, depth and height: 40 · 30 · 8
 * = 9600.
 */
const starArea = signedArea(profileCommands("star", { points: 5, inner: 0.4 }).map(([, x, y]): Vec2 => [x, y]));

const TOP: FaceReference = { center: [0, 10, 0], normal: [0, 1, 0] };
const BOTTOM: FaceReference = { center: [0, -10, 0], normal: [0, -1, 0] };
/** The upright edge of a 20 mm cube at +X, +Z. */
const EDGE: EdgeReference = { type: "LINE", start: [10, -10, 10], end: [10, 10, 10], mid: [10, 0, 10], length: 20 };
const cube = box(20, 20, 20);

/**
 * Both kinds take off material along one edge of length 20. A chamfer of 4 removes a triangle of 4
 * · 4 / 2 = 8, so 160 in all; a fillet of 4 removes what a quarter circle leaves of a 4 by 4
 * square.
 */
function rounding(kind: "fillet" | "chamfer", radius: number, edge = EDGE): RecipeNode {
  return { kind, source: cube, radius, edges: [edge] };
}

/**
 * Mode and profile are left to each case. A rectangle takes 8 · 4 · 5 = 160, while a circle uses
 * the width as its diameter and ignores the depth, which gives π · 4² · 5 = 80π.
 */
const FEATURE = { kind: "feature", source: cube, face: TOP, width: 8, depth: 4, height: 5, u: 0, v: 0 } as const;

const square = (side: number, u = 0): Vec2[] => rectangle(side, side).map(([x, y]) => [x + u, y]);
/** A ring with an island in it, and a square beside them. */
const LOOPS = [square(2), square(8), square(6), square(3, 7)];
/**
 * The loops are not sorted by size, so the nesting has to be found from their places: 64 − 36 + 4
 * + 9 = 41 of area, cut 5 deep.
 */
const text = { ...FEATURE, profile: "text", text: "®", loops: LOOPS } as const;

// Several sizes are chosen to tell one order or direction from another. The turned box goes from
// 10, 20, 30 to 30, 20, 10 about Y and then to 30, 10, 20 about X; the other order would end at
// 20, 30, 10. The grown outline gains 80 · 2 along its sides and four quarter circles of radius 2
// at its corners, hence 400 + 160 + 4π.
test.each<[string, recipe: RecipeNode, volume: number, size: Vec3]>([
  ["box", box(10, 20, 30), 6000, [10, 20, 30]],
  ["sphere", primitive("sphere", 20, 20, 20), (PI / 6) * 8000, [20, 20, 20]],
  ["ellipsoid", primitive("sphere", 20, 30, 40), (PI / 6) * 24000, [20, 30, 40]],
  ["oval cylinder", primitive("cylinder", 20, 30, 40), (PI / 4) * 24000, [20, 30, 40]],
  ["cone", primitive("cone", 20, 30, 20), (PI / 12) * 12000, [20, 30, 20]],
  [
    "drilled box",
    { kind: "primitive", type: "box", size: [40, 10, 40], holes: [{ x: 5, z: 5, diameter: 8 }] },
    16000 - PI * 160,
    [40, 10, 40],
  ],
  ["star", preset("star", [40, 8, 30], { points: 5, inner: 0.4 }), starArea * 9600, [40, 8, 30]],
  ["prow", preset("prow", [32, 16, 50]), (PI / 12) * 25600, [32, 16, 50]],
  ["wedge", preset("wedge", [40, 25, 30]), 15000, [40, 25, 30]],
  ["tube", preset("tube", [30, 40, 30], { wall: 3 }), PI * 40 * (15 ** 2 - 12 ** 2), [30, 40, 30]],
  ["torus", preset("torus", [40, 8, 40], { tube: 8 }), 2 * PI ** 2 * 16 * 4 ** 2, [40, 8, 40]],
  ["rounded box", preset("rounded", [20, 20, 20], { radius: 3 }), roundedCube(20, 3), [20, 20, 20]],
  ["turned about Y, then about X", placed(box(10, 20, 30), [5, 0, 0], [90, 90, 0]), 6000, [30, 10, 20]],
  ["union", union(cube, placed(cube, [20, 0, 0])), 16000, [40, 20, 20]],
  ["cut", cut(cube, rod(10, 30)), 8000 - PI * 500, [20, 20, 20]],
  ["fillet", rounding("fillet", 4), 8000 - (1 - PI / 4) * 16 * 20, [20, 20, 20]],
  ["chamfer", rounding("chamfer", 4), 8000 - 8 * 20, [20, 20, 20]],
  ["pocket", { ...FEATURE, mode: "cut", profile: "rectangle" }, 8000 - 160, [20, 20, 20]],
  ["boss", { ...FEATURE, mode: "add", profile: "circle" }, 8000 + PI * 80, [20, 25, 20]],
  ["engraved text", { ...text, mode: "cut", u: -2 }, 8000 - (64 - 36 + 4 + 9) * 5, [20, 20, 20]],
  [
    "sketch with round ends",
    { kind: "sketch", profile: outline(rectangle(50, 10), 5), height: 10 },
    4000 + PI * 250,
    [50, 10, 10],
  ],
  [
    "narrowing sketch",
    { kind: "sketch", profile: outline(rectangle(20, 20)), height: 30, taper: 0.5 },
    7000,
    [20, 30, 20],
  ],
  [
    "half turn of a profile with an arc",
    {
      kind: "revolve",
      profile: { start: [0, -10], segs: [{ t: "A", m: [10, 0], p: [0, 10] }] },
      angle: 180,
    },
    (2 / 3) * PI * 1000,
    [20, 20, 10],
  ],
  [
    "loft",
    { kind: "loft", bottom: { shape: "rect", w: 20 }, top: { shape: "rect", w: 10 }, height: 30 },
    7000,
    [20, 30, 20],
  ],
  [
    "traced outline, grown",
    { kind: "photo-profile", points: rectangle(20, 20), height: 5, offset: 2 },
    5 * (400 + 160 + 4 * PI),
    [24, 5, 24],
  ],
  [
    "draft",
    { kind: "draft", source: cube, face: BOTTOM, angle: -10 },
    frustum(20, 20 - 40 * Math.tan(PI / 18), 20),
    [20, 20, 20],
  ],
])("%s", (_, recipe, volume, size) => {
  // Volumes may differ by less than 0.0005 and lengths by less than 0.000005, so the expected
  // values must be exact formulas and not rounded numbers.
  const result = analyzeRecipe(oc, recipe);
  expect(result.volume).toBeCloseTo(volume, 3);
  expect(result.size).toEqual(size.map((length) => expect.closeTo(length, 5)));
});

/** What is left of a cube with a hole when its sides lean by 10°. */
const leaning = (hole: RecipeNode): number => leant(cut(cube, hole));

/**
 * Takes the bottom face from the analysed source, since a fixed reference such as `BOTTOM` no
 * longer fits once a part has been moved. The angle of −10° makes the sides lean inwards on the
 * way up.
 */
function leant(source: RecipeNode): number {
  const face = faceTowards(analyzeRecipe(oc, source), [0, -1, 0]);
  return analyzeRecipe(oc, { kind: "draft", source, face, angle: -10 }).volume;
}
test("tilted sides leave round holes upright, also slots and pockets with round corners", () => {
  // The top side is 20 − 2 · 20 · tan 10° ≈ 12.95. If a hole leaned along with the sides, the
  // volume taken from this solid would no longer be its plain area times 20.
  const whole = frustum(20, 20 - 40 * Math.tan(PI / 18), 20);
  expect(leaning(rod(4, 30))).toBeCloseTo(whole - PI * 80, 3);
  const slot: RecipeNode = { kind: "sketch", profile: outline(rectangle(8, 4), 2), height: 30 };
  expect(leaning(slot)).toBeCloseTo(whole - (16 + 4 * PI) * 20, 3);
});

test("a ring is drilled wherever a person likes", () => {
  const ring = preset("torus", [40, 8, 40], { tube: 8 });
  // Both holes sit on the middle line of the tube, at radius (40 − 8) / 2 = 16 and a quarter turn
  // apart, so by symmetry they must remove the same volume.
  const holes = [rod(3, 20), rod(3, 20)].map((tool, index) => placed(tool, index ? [0, 0, 16] : [-16, 0, 0]));
  const [whole, one, two] = [ring, cut(ring, holes[0]!), cut(cut(ring, holes[0]!), holes[1]!)].map(
    (root) => analyzeRecipe(oc, root).volume,
  );
  // A flat plate 8 thick would lose π · 1.5² · 8 ≈ 56.5. The round tube loses a little less, and
  // 50 still proves that the drill went through.
  expect(whole! - one!).toBeGreaterThan(50);
  expect(whole! - two!).toBeCloseTo(2 * (whole! - one!), 1);
});

test.each<Vec3>([
  [0, 1, 0],
  [0, 0, 1],
])("sides that are tilted leave the letters on them and above them as they are: %s %s %s", (...side) => {
  // Area 2 + 3 = 5, and the engraving is 1 deep, so unchanged letters take exactly 5 from the
  // tilted cube.
  const L: Vec2[] = [
    [0, 0],
    [2, 0],
    [2, 1],
    [1, 1],
    [1, 4],
    [0, 4],
  ];
  const text: RecipeNode = {
    ...{ kind: "feature", source: cube, face: faceTowards(analyzeRecipe(oc, cube), side), mode: "cut", height: 1 },
    ...{ profile: "text", text: "L", loops: [L], width: 2, depth: 4, u: 3, v: 1 },
  };
  // Wraps the engraving in a transform, so that the draft's direct source is not the feature
  // itself and the letters have to be followed through the turn and the shift.
  const moved = placed(text, [5, 0, 0], [0, 90, 0]);
  expect(leant(moved)).toBeCloseTo(frustum(20, 20 - 40 * Math.tan(PI / 18), 20) - 5, 3);
});

test("a shell opens its face even where that has a hole in the middle", () => {
  const drilled = cut(box(40, 40, 40), rod(10, 50));
  // The centre lies in the mouth of the hole, where there is no material, and still has to
  // identify the face.
  const face: FaceReference = { center: [0, 20, 0], normal: [0, 1, 0] };
  const { volume, solidCount } = analyzeRecipe(oc, { kind: "shell", source: drilled, thickness: 2, face });
  expect(solidCount).toBe(1);
  // Four walls, a floor with the hole in it, and a pipe around the hole.
  expect(volume).toBeCloseTo(40 ** 3 - 36 ** 2 * 38 + PI * 7 ** 2 * 38 - PI * 5 ** 2 * 40, 3);
});

/**
 * Radius of the cavity 2 above the open base. The cone narrows by 1 in radius for 2 in height, so
 * a wall of 2 measured square to the slope takes √5 horizontally, and the level itself costs
 * another 1: 20 − 1 − √5.
 */
const coneInside = 19 - Math.sqrt(5);
// `inside` is the volume of the cavity. It is worked out as if the open side had a wall too, plus
// the 2 mm straight through that wall: a rounding of 3 leaves one of 1 inside and an opening of 14
// by 14, while a rounding of 1 leaves sharp inner corners and 16 by 16.
test.each<[string, source: RecipeNode, open: Vec3, inside: number]>([
  [
    "a rounded box, at the flat part of its face",
    preset("rounded", [20, 20, 20], { radius: 3 }),
    [0, 1, 0],
    roundedCube(16, 1) + 14 ** 2 * 2,
  ],
  [
    "a box that is rounded less than its wall is thick",
    preset("rounded", [20, 20, 20], { radius: 1 }),
    [0, 1, 0],
    16 ** 3 + 16 ** 2 * 2,
  ],
  [
    "a prism with small roundings and a hole, which gets a wall too",
    {
      kind: "photo-profile",
      points: rectangle(38, 38),
      offset: 1,
      height: 20,
      holes: [{ x: 5, z: 0, diameter: 10 }],
    },
    [0, 1, 0],
    (36 ** 2 - PI * 7 ** 2) * 18,
  ],
  ["a cone", primitive("cone", 40, 40, 40), [0, -1, 0], PI * coneInside ** 2 * ((2 / 3) * coneInside + 2)],
])("a shell of 2 mm is made of %s", (_, source, open, inside) => {
  const whole = analyzeRecipe(oc, source);
  const shell: RecipeNode = { kind: "shell", source, thickness: 2, face: faceTowards(whole, open) };
  expect(whole.volume - analyzeRecipe(oc, shell).volume).toBeCloseTo(inside, 3);
});

test("a stored edge is found in either direction, but not beside its place", () => {
  // A found edge gives 8000 − 160 = 7840. Swapped ends must give the same, whereas a middle that
  // is off by 0.001 must already be refused.
  const volume = (edge: EdgeReference) => analyzeRecipe(oc, rounding("chamfer", 4, edge)).volume;
  expect(volume({ ...EDGE, start: EDGE.end, end: EDGE.start })).toBeCloseTo(7840, 6);
  expect(() => volume({ ...EDGE, mid: [10.001, 0, 10] })).toThrow("Hranu nelze jednoznačně obnovit. Vyber ji znovu.");
});

const ELSEWHERE: FaceReference = { center: [0, 10.001, 0], normal: [0, 1, 0] };
// Many cases sit close to ones that work. Cubes 20 apart touch and can be joined, but 21 leaves a
// gap; cutting at 20 removes nothing. A draft of −30° would need 2 · 20 · tan 30° ≈ 23.1 of a side
// that is 20 long.
test.each<[message: string, recipe: RecipeNode]>([
  ["Neplatná nebo příliš složitá CAD operace.", box(0, 1, 1)],
  ["Odečítané těleso nezasahuje do vybraného dílu.", cut(cube, placed(cube, [20, 0, 0]))],
  ["Pro spojení se tělesa musí dotýkat nebo překrývat.", union(cube, placed(cube, [21, 0, 0]))],
  ["Operace by odstranila celé těleso.", cut(cube, box(30, 30, 30))],
  ["Pracovní plochu nelze obnovit. Vyber ji znovu.", { ...FEATURE, mode: "cut", profile: "circle", face: ELSEWHERE }],
  ["Skica neleží nad materiálem. Posuň ji na vybranou plochu.", { ...FEATURE, mode: "cut", profile: "circle", u: 50 }],
  ["Vytažení musí navazovat na vybrané těleso.", { ...FEATURE, mode: "add", profile: "circle", u: 50 }],
  ["Otevřenou plochu nelze obnovit. Vyber ji znovu.", { kind: "shell", source: cube, thickness: 2, face: ELSEWHERE }],
  ["Skořepina se nepovedla. Zkus menší tloušťku stěny.", { kind: "shell", source: cube, thickness: 15, face: TOP }],
  [
    "Skořepina se nepovedla. Zkus menší tloušťku stěny. Nebo díl nejdřív vydlab a teprve pak zaobli a popiš.",
    {
      kind: "shell",
      source: { ...FEATURE, mode: "add", profile: "circle", width: 2, u: 4 },
      thickness: 2,
      face: BOTTOM,
    },
  ],
  ["Výchozí plochu úkosu nelze obnovit. Vyber ji znovu.", { kind: "draft", source: cube, angle: 5, face: ELSEWHERE }],
  [
    "Boky tu přecházejí do zaoblení, a tak je naklonit nejde. Nejdřív je nakloň a teprve pak zaobli.",
    {
      ...{ kind: "draft", angle: 5, face: BOTTOM },
      source: { ...rounding("fillet", 2), edges: [{ ...EDGE, start: [10, 10, -10], mid: [10, 10, 0] }] } as RecipeNode,
    },
  ],
  ["Úkos se nepovedl. Zkus menší úhel.", { kind: "draft", source: cube, angle: -30, face: BOTTOM }],
  [
    "Kolem vybrané plochy není žádný rovný bok k naklonění. Vyber jinou plochu.",
    { kind: "draft", source: rod(20, 20), angle: 5, face: BOTTOM },
  ],
])("%s", (message, recipe) => {
  // A string given to `toThrow` has to be contained in the message, not equal to it.
  expect(() => analyzeRecipe(oc, recipe)).toThrow(message);
});

test("an impossible rounding that the kernel accepts is refused", () => {
  const { edges } = analyzeRecipe(oc, cube);
  // Two roundings of 10.5 would need 21 on a face that is 20 wide.
  const swollen: RecipeNode = { kind: "fillet", source: cube, radius: 10.5, edges };
  expect(() => analyzeRecipe(oc, swollen)).toThrow("Operace nevytvořila platné uzavřené těleso.");
});
