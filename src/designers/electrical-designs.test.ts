/*
 * Checks the wiring designs as finished solids: their sizes, and whether things that belong
 * together fit without running into each other. A design is built from its default fields plus a
 * few changed ones, and the solids then go to `measured` for sizes or to `overlap` for collisions.
 * An overlap near 0 means there is room; one above a threshold means that something holds, presses
 * or blocks. Counterparts are modelled here by hand, such as the plug and the rail, or are parts
 * of the same design moved from their printing position to where they are used. The final table
 * covers values that a design refuses.
 */
import { expect, test } from "vitest";
import { heightOf, measured, overlap, recipes } from "../cad/sample-solids.ts";
import { validRecipe } from "../core/model/cad-schema.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { RecipeNode } from "../core/model/types.ts";
import { type FieldValues, initialValues, isChoice } from "./design-template.ts";
import { hexY } from "./electrical/solids.ts";
import { electricalDesigns } from "./electrical-designs.ts";
import { block, cut, cylinder, join, placed, wedge } from "./recipe-nodes.ts";

/**
 * The collection keeps its literal keys, so a misspelt design in the tables below is a type error.
 */
type Key = keyof typeof electricalDesigns;

/**
 * The given values are spread last and win over the defaults, so a row names just the fields it
 * changes, and `{}` builds the design from its defaults alone.
 */
const built = (key: Key, values: FieldValues = {}) => {
  const template = electricalDesigns[key];
  return recipes(template.build({ ...initialValues(template), ...values }));
};

// Each row has a design, its changed fields, and the name, size and x of every expected part. The
// sizes follow from the build code: the default comb is 6 * (5.5 + 6.5) + 6.5 = 78.5 wide, 5.4 +
// 4.2 + 8 = 17.6 tall and 34 + 5.4 = 39.4 deep.
test.each<[Key, FieldValues, unknown[]]>([
  ["wago", {}, [["Držák WAGO 221-3 (3x)", [90.15, 12.65, 23.9], 0]]],
  [
    "wago",
    { series: "222-3", count: 6, gap: 1.5, wall: 5, screw: 6 },
    [["Držák WAGO 222-3 (6x)", [179.82, 22.6, 33.5], 0]],
  ],
  [
    "xt",
    {},
    [
      ["Držák XT60 (Samice)", [42, 16, 14.3], -26.8],
      ["Držák XT60 (Samec)", [42.15, 18.4, 14.45], 26.8],
    ],
  ],
  ["xt", { type: "anderson", gender: "male" }, [["Držák Anderson Powerpole 30A (Samec)", [42.35, 24.4, 14.35], 0]]],
  [
    "wagoFeedthrough",
    {},
    [
      ["Průchozí WAGO 221-2411 (3x)", [59.4, 21.53, 57], 0],
      ["Krytka páček WAGO", [40.2, 5.2, 47.96], 59.4],
      ["Pojistná matice M16", [28.68, 6.5, 31.18], 104.69],
    ],
  ],
  [
    "conduitConnector",
    {},
    [
      ["Spojka husí krk DN20", [50.3, 48, 31.19], 0],
      ["Pojistný zámek DN20", [39.95, 9, 29.9], 44.3],
    ],
  ],
  [
    "magneticConnector",
    {},
    [
      ["Magnetický konektor 3p (Samec)", [33.58, 13.9, 12], -21.79],
      ["Magnetický konektor 3p (Samice)", [33.58, 11.5, 12], 21.79],
    ],
  ],
  [
    "dupontCover",
    { rows: "2" },
    [
      ["Krytka Dupont 2×4", [14.16, 7.28, 23], 0],
      ["Víčko krytky Dupont", [14.16, 4.68, 23], 22.16],
    ],
  ],
  [
    "ledSolderingJig",
    {},
    [
      ["Pájecí přípravek LED 10mm (3p)", [38, 13.2, 62], 0],
      ["Přítlačná svorka vodičů", [34, 8.84, 7.2], 42],
    ],
  ],
  ["panelMount", {}, [["Panelový rámeček GX16", [46, 8, 34], 0]]],
  ["panelMount", { connector: "rj45", width: 26, depth: 22, screw: 6 }, [["Panelový rámeček RJ45", [42, 8, 28.5], 0]]],
  ["dinClip", { width: 120, thick: 10, gap: 1.2, screw: 6 }, [["Držák DIN 35 mm (120 mm)", [120, 20.9, 54.9], 0]]],
  [
    "junctionBox",
    {},
    [
      ["Elektro krabička", [116, 40, 64], 0],
      ["Šroubovací víko krabičky", [90, 6.3, 64], 117],
    ],
  ],
  ["junctionBox", { height: 24, gland: "8.0", ports: 4, lid: "no" }, [["Elektro krabička", [116, 24, 66.4], 0]]],
  ["pcbMount", { preset: "arduino" }, [["Držák PCB (50.8×48.3 mm)", [85.7, 10.8, 61.2], 0]]],
  ["grommet", { slot: "no", deskT: 7.9 }, [["Průchodka Ø40 mm", [54, 11.1, 54], 0]]],
  ["cableComb", {}, [["Kabelový hřeben (6x)", [78.5, 17.6, 39.4], 0]]],
])("%s with %j", (key, values, parts) => {
  expect(measured(built(key, values)).map(([name, size, x]) => [name, size, x])).toEqual(parts);
});

/** Lids are printed upside down. */
const turnedOver = (solid: RecipeNode, height: number) => placed(solid, [0, height, 0], [0, 0, 180]);
/** The head of a screw on its way down to an ear. */
const head = (diameter: number, x: number, ear: number) => cylinder([diameter, 40, diameter], [x, ear + 19, 0]);

/** The front of an XT60 plug, which has two cut corners. */
const plug = cut(
  block([15.8, 13, 8.1], [0, 6.5, 0]),
  wedge([2.8, 2.8, 14], [6.5, 6.5, 2.65], [90, 0, 180]),
  wedge([2.8, 2.8, 14], [6.5, 6.5, -2.65], [90, 0, 90]),
);

/** A piece of a 35 mm rail on the steps of its clip. */
const rail = (above = 0) =>
  placed(
    join(
      block([40, 1, 4.5], [0, 0.5, -15.25]),
      block([40, 1, 4.5], [0, 0.5, 15.25]),
      cut(block([40, 7.5, 27], [0, 3.75, 0]), block([50, 6.5, 25], [0, 3.25, 0])),
    ),
    [0, 9.7 + above, 0],
  );

/** Snapped on, with the wires between it and their grooves. */
const onJig = (clamp: RecipeNode) => placed(turnedOver(clamp, 16.04), [0, 0, 21]);

/** The first part of a template, and what has to find room in or on it: often the second part. */
test.each<[string, Key, (second: RecipeNode) => RecipeNode, FieldValues?]>([
  ["a clamp in its holder", "wago", () => block([18.7, 20, 18.6], [0, 12.4, 0])],
  ["a screw beside the rib of an ear", "wago", () => head(6, 38.325, 4)],
  ["a plug in its sleeve", "xt", () => plug],
  ["a screw beside a sleeve", "xt", () => head(5.9, 13.85, 3.6)],
  ["an inline clamp on its way down", "wagoFeedthrough", () => block([8.1, 30, 35.5], [11, 17.4, 0])],
  ["the wires of inline clamps in front of the neck", "wagoFeedthrough", () => block([30, 3, 3], [0, 6.9, 19.7])],
  ["the cover of inline clamps", "wagoFeedthrough", (cover) => turnedOver(cover, 24.1)],
  ["the lock ring on its coupler", "conduitConnector", (ring) => placed(ring, [0, 32, 0])],
  ["the other half of a magnetic connector", "magneticConnector", (half) => turnedOver(half, 23)],
  ["a housing in its cover", "dupontCover", () => block([10.16, 2.54, 14], [0, 3.27, 6.5])],
  ["the lid of that cover", "dupontCover", (lid) => turnedOver(lid, 6.54)],
  ["the wire clamp on its jig", "ledSolderingJig", (clamp) => onJig(clamp)],
  ["a rail in its clip", "dinClip", () => rail()],
  ["the wall behind that rail", "dinClip", () => block([60, 10, 60], [0, 22.2, 0])],
  // Printed parts come out a little larger: without play on every side the lid wouldn't go in.
  ["the lid of a junction box", "junctionBox", (lid) => placed(turnedOver(lid, 43.4), [0.4, 0, 0.4])],
  ["that lid on the other side", "junctionBox", (lid) => placed(turnedOver(lid, 43.4), [-0.4, 0, -0.4])],
  ["the lid of a low one", "junctionBox", (lid) => turnedOver(lid, 28.4), { height: 25 }],
  [
    "the nut of a gland below that lid",
    "junctionBox",
    () => cylinder([22, 5, 22], [-39.7, 13.9, 0], [0, 0, 90]),
    { height: 25 },
  ],
  [
    "the nut of a gland between the posts of a narrow one",
    "junctionBox",
    () => cylinder([23.2, 5, 23.2], [-39.7, 21.4, 0], [0, 0, 90]),
    { depth: 40 },
  ],
])("there is room for %s", (_, key, other, values) => {
  // A design with one part has no second; the first stands in for it, so that the callback still
  // gets a solid, which those rows ignore.
  const [first, second = first] = built(key, values);
  // Three digits mean less than 0.0005, which leaves room for rounding but not for a real
  // collision.
  expect(overlap(first!.root, other(second!.root))).toBeCloseTo(0, 3);
});

/** Where the second part belongs, for any values of the fields. */
const JOINED: readonly [Key, (second: RecipeNode, values: Readonly<Record<string, number>>) => RecipeNode][] = [
  ["conduitConnector", (ring, { length }) => placed(ring, [0, length! / 2 + 5.2, 0])],
  ["magneticConnector", (half) => turnedOver(half, 2 * heightOf(half))],
  ["dupontCover", (lid, { rows, gap, wall }) => turnedOver(lid, Number(rows) * 2.54 + 2 * gap! + 2 * wall!)],
  ["junctionBox", (lid, { height, wall }) => turnedOver(lid, height! + Math.max(wall! + 0.6, 3.2))],
];

test.each(JOINED)("the parts of a %s go together at the ends of every field, or are refused", (key, joined) => {
  const template = electricalDesigns[key];
  // One object per end, each changing a single field: a choice gives every one of its values, a
  // range its minimum and maximum. The coupler's `length` becomes `{ length: 28 }` and `{ length:
  // 90 }`.
  const ends = template.fields.flatMap((field) =>
    (isChoice(field) ? field[3].map(([value]) => value) : [field[3], field[4]]).map((end) => ({ [field[0]]: end })),
  );
  for (const end of ends) {
    // The place of the second part depends on fields that this end leaves alone, so the defaults
    // are filled in here too. Choices are still strings despite the cast, which is why `rows` goes
    // through `Number` above.
    const values = { ...initialValues(template), ...end } as Readonly<Record<string, number>>;
    const [first, second] = partsOrRefusal(() => built(key, end));
    // There is no second part after a refusal, nor when the box is built without its lid; both are
    // passed over. The message names the field value that failed.
    if (second) expect(overlap(first!.root, joined(second.root, values)), JSON.stringify(end)).toBeCloseTo(0, 2);
  }
});

/**
 * Only a `Refusal` counts as an answer. Any other error fails the expectation inside the catch, so
 * a crash in a build can't pass for a refused value.
 */
function partsOrRefusal(build: () => ReturnType<typeof built>) {
  try {
    return build();
  } catch (error) {
    expect(error).toBeInstanceOf(Refusal);
    return [];
  }
}

test("a clip holds its rail, and a pocket its inline clamp", () => {
  // The rail's edges lie from 9.7 to 10.7 and the fixed hook begins at 11. Lifted by 1 they reach
  // 11.7, so they must run into the hook.
  expect(overlap(built("dinClip")[0]!.root, rail(1))).toBeGreaterThan(10);
  const overlapAt = (z: number) => overlap(built("wagoFeedthrough")[0]!.root, block([8.1, 8.9, 35.5], [0, 6.9, z]));
  expect(overlapAt(0)).toBeCloseTo(0, 3);
  // The same block shifted by 1 along z has to hit the pocket's end, or the clamp could slide in
  // it.
  expect(overlapAt(1)).toBeGreaterThan(1);
});

test("the clamp of the soldering jig presses the wires and holds on its own", () => {
  const [jig, clamp] = built("ledSolderingJig").map(({ root }) => root);
  // The middle one of three wires, lying on the bottom of its groove: 11 - 0.7 * 1.8 = 9.74, and
  // 0.9 more to its axis.
  const wire = cylinder([1.8, 26, 1.8], [0, 10.64, 20], [90, 0, 0]);
  // The clamp's pad comes down to 16.04 - 3.2 - 1.5 = 11.34, while the wire reaches up to 11.54.
  // That 0.2 is the intended pressure, so here an overlap is wanted.
  expect(overlap(onJig(clamp!), wire)).toBeGreaterThan(0.1);
  // Snapped on, the hooks lie from 7.2 to 8.3 in notches that end at 8.45. Lifted by 1 they must
  // catch on the base above.
  expect(overlap(jig!, placed(onJig(clamp!), [0, 1, 0]))).toBeGreaterThan(1);
});

test("a nut goes into the pocket of a rail clip and can't turn there", () => {
  // A pitch of 0 gives a single hole in the middle, where the nut is placed.
  const [clip] = built("dinClip", { screw: 5.5, holePitch: 0 });
  // The nut spans 3.2 to 5.2 and so ends level with the top of the plate, which is 5.2 thick by
  // default.
  const nut = (turned: number) => placed(hexY(9.24, 2, [0, 4.2, 0]), [0, 0, 0], [0, turned, 0]);
  expect(overlap(clip!.root, nut(0))).toBeCloseTo(0, 3);
  // A hexagon looks the same after 60 degrees, so 30 is the turn that brings its corners furthest
  // into the flats of the pocket.
  expect(overlap(clip!.root, nut(30))).toBeGreaterThan(0.5);
});

test("the lock ring fits also on the shortest coupler", () => {
  // At a length of 28 the ring is only 28 / 2 - 8.5 = 5.5 high. Placed at 19.25 it ends at 24.75,
  // just before the thicker end of the coupler, which begins at 25.
  const [coupler, ring] = built("conduitConnector", { length: 28 });
  expect(overlap(coupler!.root, placed(ring!.root, [0, 19.25, 0]))).toBeCloseTo(0, 3);
});

test("the nut snaps onto the neck of inline clamps", () => {
  // The part in between is the cover, which isn't needed here.
  const [body, , nut] = built("wagoFeedthrough");
  // The nut is printed with its axis upright; a quarter turn about x lays it along the neck.
  const overlapAt = (z: number) => overlap(body!.root, placed(nut!.root, [0, 10.55, z], [90, 0, 0]));
  expect(overlapAt(24.1)).toBeCloseTo(0, 3);
  // Moved 1.9 further along z, the nut has to collide with the body: that is what keeps it in
  // place.
  expect(overlapAt(26)).toBeGreaterThan(1);
});

test("a plug goes into its sleeve in one way only", () => {
  // Half a turn about y brings the plug's cut corners to the other side, so its square corners
  // have to hit the sleeve.
  expect(overlap(built("xt")[0]!.root, placed(plug, [0, 0, 0], [0, 180, 0]))).toBeGreaterThan(10);
});

test.each(Object.keys(electricalDesigns) as Key[])("%s can be built at the ends of its fields", (key) => {
  // Some ends don't go together.
  const sound = {
    grommet: { wall: 1.5 },
    junctionBox: { height: 140 },
    ledSolderingJig: { wireDia: 0.8, pins: 4 },
    magneticConnector: { pinDia: 1.7, gap: 0.4 },
  }[key as string];
  // In a range field, index 3 is the minimum and index 4 the maximum, so `end` can be used
  // directly as an index.
  for (const end of [3, 4] as const) {
    // For a choice `end - 4` is -1 or 0: the minimums are built with the last choice, the maximums
    // with the first.
    const values = electricalDesigns[key].fields.map((field) => [
      field[0],
      isChoice(field) ? field[3].at(end - 4)![0] : field[end],
    ]);
    // `sound` is spread last and replaces its fields at both ends. A jig with the most and
    // thickest wires, for example, would be refused.
    const parts = built(key, { ...Object.fromEntries(values), ...sound });
    expect(parts.filter(({ root }) => !validRecipe(root))).toEqual([]);
    // No result is compared: this fails if a recipe that is valid on paper can't be turned into a
    // solid and measured.
    measured(parts);
  }
});

// The rows lie just beyond a limit or on it. A height of 24 equals 2.8 + 15.2 + 6, which is
// already refused, and a grommet with a 14 mm hole and 3.9 mm walls keeps a bore of 5.8, below the
// required 6.
test.each<[Key, FieldValues, string]>([
  ["junctionBox", { depth: 40, gland: "18.6" }, "Krabička je příliš malá pro zvolenou průchodku."],
  ["junctionBox", { height: 24 }, "Krabička je příliš malá pro zvolenou průchodku."],
  ["ledSolderingJig", { pins: 5 }, "jen s průměrem do 1,2 mm"],
  ["magneticConnector", { pinDia: 2.4 }, "nejvýš 2,1 mm"],
  ["magneticConnector", { gap: 0.67, pinDia: 1 }, "nejvýš 0,4 mm"],
  ["grommet", { holeDia: 14, wall: 3.9 }, "Vnitřní otvor průchodky je příliš malý."],
])("a %s that cannot be made says why: %j", (key, values, message) => {
  // A string given to `toThrow` has to occur somewhere in the message, so a row may quote only the
  // part with the limit.
  expect(() => built(key, values)).toThrow(message);
});
