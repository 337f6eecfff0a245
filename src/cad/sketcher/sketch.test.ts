/*
 * Checks the sketcher without a canvas: editing an outline, turning it into a recipe, and finding
 * what a press on the drawing hits. Most tests start from one shared rectangle or from points
 * drawn one by one, edit that sketch and compare the points, constraints, labels or messages that
 * come out. The shared sketches are used again from test to test, which works only as long as an
 * edit returns a new sketch and leaves the old one as it was.
 */
import { expect, test } from "vitest";
import { validRecipe } from "../../core/model/cad-schema.ts";
import type { Vec2 } from "../../core/model/types.ts";
import {
  closed,
  EMPTY,
  fromPoints,
  nextPoint,
  type SideValues,
  type Sketch,
  stepBack,
  withCornerAt,
  withPoint,
  withRounding,
  withSide,
} from "./sketch-edits.ts";
import { arcMid, arcPoints, besideAxis, crosses, outline, problem, recipe, type SketchUse } from "./sketch-profile.ts";
import { pressed, segLabels, toDrawing } from "./sketch-view.ts";

const drawn = (...points: Vec2[]): Sketch => points.reduce(withPoint, EMPTY);
const rectangle = closed(drawn([0, 0], [60, 0], [60, 40], [0, 40]));
/**
 * Describes side 0 of the rectangle as it already is, so a test changes just the value it is
 * about.
 */
const plain: SideValues = { length: 60, h: true, v: false, locked: false };
const extrude: SketchUse = { mode: "extrude", height: 10, taper: 0, angle: 360 };
const revolve: SketchUse = { ...extrude, mode: "revolve" };
/**
 * 640 units for 200 mm make 3.2 units per millimetre, with the origin at (320, 210).
 */
const view = { span: 200, revolve: false, markScale: 1 };

test.each<[string, Vec2, Partial<Parameters<typeof nextPoint>[2]>, Vec2]>([
  ["catches the level line", [30.4, 1.8], {}, [30, 0]],
  ["catches the diagonal, in whole steps along it", [21, 20], {}, [20.506, 20.506]],
  ["stays on the grid at other angles", [30.4, 11.2], {}, [30, 11]],
  ["goes anywhere on the grid with Shift", [30.4, 1.8], { free: true }, [30, 2]],
  ["doesn't add a side when the last point is pressed again", [0.3, 0.02], {}, [0, 0]],
  ["catches the axis of a turned part", [-2, 20], { revolve: true }, [0, 20]],
  ["stays left of the axis when it is meant", [-3, 20], { revolve: true, free: true }, [-3, 20]],
])("the next point %s", (_, pointer, placing, expected) => {
  const placed = nextPoint(drawn([0, 0]), pointer, { snap: 1, free: false, revolve: false, ...placing });
  // Adding 0 turns -0 into 0, which toEqual would otherwise tell apart.
  expect(placed.map((value) => value + 0)).toEqual(expected);
});

test("a typed length is kept, and unticking the lock frees it again", () => {
  const longer = withSide(rectangle, 0, { ...plain, length: 80 });
  expect(longer.points[2]).toEqual([80, 40]);
  expect(longer.constraints).toContainEqual({ type: "len", seg: 0, value: 80 });
  // The length is the one the side now has, so nothing new was typed and only the lock decides.
  const freed = withSide(longer, 0, { ...plain, length: 80 });
  expect(freed.constraints.some(({ type }) => type === "len")).toBe(false);
});

test("in an open outline a new length moves all that comes after the side", () => {
  const bent = withSide(drawn([0, 0], [0, 10], [20, 10], [20, 30]), 0, { ...plain, h: false, length: 15 });
  expect(bent.points).toEqual([
    [0, 0],
    [0, 15],
    [20, 15],
    [20, 35],
  ]);
  // Unlike in the closed rectangle above, the typed length leaves no constraint behind.
  expect(bent.constraints).toEqual([]);
});

// Side 0 is 60 mm long, so its bulge may reach 30, a half circle. Side 3 shares a corner with it
// and can't be parallel; side 2 is level as well and can't be perpendicular.
test.each<[Partial<SideValues>, string]>([
  [{ length: Number.NaN }, "Délka"],
  [{ bulge: 31 }, "mezi 0,05 a 30 mm"],
  [{ bulge: Number.NaN }, "mezi 0,05 a 30 mm"],
  [{ v: true }, "vodorovná i svislá"],
  [{ relation: { type: "par", other: 3 } }, "Sousední strany"],
  [{ relation: { type: "perp", other: 2 } }, "si odporují"],
  [{ relation: { type: "perp", other: 2 }, locked: false }, "si odporují"],
])("a side refuses %j", (values, message) => {
  expect(() => withSide(rectangle, 0, { ...plain, locked: true, ...values })).toThrow(message);
});

test("a dragged corner takes the tied sides along; a corner that is tied down stays", () => {
  expect(withCornerAt(rectangle, 2, [70, 50])?.points).toEqual([
    [0, 0],
    [70, 0],
    [70, 50],
    [0, 50],
  ]);
  const locked = withSide(rectangle, 0, { ...plain, locked: true });
  expect(withCornerAt(locked, 1, [-20, 0])?.points[1]).not.toEqual([60, 0]);
});

test("the way back opens the outline first, and then takes points away", () => {
  const opened = stepBack(withSide(rectangle, 0, { ...plain, relation: { type: "eq", other: 2 } }));
  expect([opened.closed, opened.points.length]).toEqual([false, 4]);
  // Side 3 was the closing one; its constraints must go with it.
  expect(opened.constraints.some(({ seg }) => seg === 3)).toBe(false);
  const shorter = stepBack(opened);
  expect(shorter.points).toHaveLength(3);
  // Taking the fourth point away removes side 2, so the equal length that side 0 shared with it
  // may not stay.
  expect(shorter.constraints.some((each) => "other" in each)).toBe(false);
});

test("a press closes the outline before it reaches the label over the first point", () => {
  const small = drawn([0, 0], [4, 0], [4, 4]);
  const first = toDrawing(view, [0, 0]);
  expect(pressed(small, view, first)).toEqual({ what: "close" });
  expect(pressed(closed(small), view, first)).toEqual({ what: "hold", i: 0 });
  // 22.4 units from the first corner and 12.3 from the second, so beyond the 11 within which a
  // corner is held.
  expect(pressed(closed(small), view, [first[0] + 20, first[1] - 10])).toEqual({ what: "side", i: 0 });
  expect(pressed(rectangle, view, [10, 10])).toEqual({ what: "nothing" });
});

test("a finger that draws sets a point right beside a length, and finds the length all the same once the outline is closed", () => {
  const open = drawn([-30, 0], [30, 0], [30, 40]);
  const [x, y] = toDrawing(view, [0, 0]);
  // The label reaches 10 units down from the side, so this lies 7 below it: more than the 3
  // allowed while the outline is open, less than the 7 * 1.5 = 10.5 once it is closed.
  const beside: Vec2 = [x, y + 17];
  expect([open, closed(open)].map((sketch) => pressed(sketch, view, beside, 1.5).what)).toEqual(["plane", "side"]);
});

// The label moves off the short side and its middle ends up about 27.9 units from the first point.
// That is within a finger's 12 * 1.6 * 1.5 = 28.8 but outside the plain 19.2, which counts when
// the press is on a text.
test("a finger on the length beside the first point opens that and closes nothing", () => {
  const phone = { ...view, span: 200, markScale: 1.6 };
  const wall = drawn([0, 0], [4, 0], [4, 30]);
  const { at } = segLabels(wall, phone).find(({ i }) => i === 0)!;
  expect(pressed(wall, phone, at, 1.5)).toEqual({ what: "side", i: 0 });
});

test("labels show length, arc and constraints", () => {
  const arched = withSide(rectangle, 0, { ...plain, bulge: -12.25, locked: true });
  const texts = ["◠ 60 mm  ═ 🔒", "40 mm  ‖", "60 mm  ═", "40 mm  ‖"];
  // Labels come with the longest side first, so they are compared by side number and not by order.
  expect(Object.fromEntries(segLabels(arched, view).map(({ i, text }) => [i, text]))).toEqual({ ...texts });
});

test.each([
  ["with a mouse", 200, 1, 1],
  ["close by", 80, 1, 1],
  ["with a finger on a small screen", 200, 1.8, 1.5],
])("between walls of 8 mm each length that can be read is hit, %s", (_, span, markScale, missed) => {
  const walls = drawn([-40, -30], [-32, -30], [-32, 22], [32, 22], [32, -30], [40, -30], [40, 30], [-40, 30]);
  const sketch = withRounding(closed(walls), 7, 5);
  const labels = segLabels(sketch, { ...view, span, markScale });
  // Eight sides and the one rounded corner: no label may be dropped for want of room.
  expect(labels).toHaveLength(9);
  for (const { what, i, at, reach } of labels) {
    // From near one corner of the box through its middle to near the opposite one.
    const places = [-0.9, 0, 0.9].map((share): Vec2 => [at[0] + share * reach[0], at[1] + share * reach[1]]);
    for (const place of places) {
      expect(pressed(sketch, { ...view, span, markScale }, place, missed)).toEqual({ what, i });
    }
  }
});

// Each side is about 2.1 mm, or 6.7 units at a span of 200, while a label is 20 units high, so
// neighbours push each other out.
test("of many small sides only some have labels, and more when they are drawn larger", () => {
  const corners = Array.from({ length: 60 }, (_, i): Vec2 => {
    const angle = (i * Math.PI) / 30;
    return [20 * Math.cos(angle), 20 * Math.sin(angle)];
  });
  const shown = (span: number) => segLabels(closed(drawn(...corners)), { ...view, span }).length;
  expect(shown(200)).toBeGreaterThan(2);
  expect(shown(200)).toBeLessThan(30);
  expect(shown(60)).toBeGreaterThan(shown(200));
});

test("an arc runs through its middle point, whichever side that lies on", () => {
  for (const bulge of [3, -3, 10, -10]) {
    const middle = arcMid([0, 0], [20, 0], bulge);
    const arc = arcPoints([0, 0], [20, 0], middle);
    expect(arc).toHaveLength(25);
    // 24 steps give 25 points, and number 12 is halfway along the arc.
    expect(arc[12]![0]).toBeCloseTo(10);
    expect(arc[12]![1]).toBeCloseTo(bulge);
  }
  // Three points on one line have no circle, so just the two ends come back.
  expect(arcPoints([0, 0], [20, 0], [10, 0])).toHaveLength(2);
});

// A radius is written with the segment that ends at its corner; corner 0 ends no written segment
// when the last side is straight, so its radius goes into startR.
test("arcs and roundings reach the kernel as such; the closing side is written only as an arc", () => {
  const rounded = withRounding(withRounding(rectangle, 0, 2), 2, 3);
  const arched = withSide(rounded, 3, { ...plain, length: 40, h: false, v: true, bulge: 5 });
  expect(recipe(rounded, { ...extrude, taper: 95 })).toEqual({
    kind: "sketch",
    height: 10,
    taper: 0.95,
    profile: {
      start: [0, 0],
      startR: 2,
      segs: [
        { t: "L", p: [60, 0] },
        { t: "L", p: [60, 40], r: 3 },
        { t: "L", p: [0, 40] },
      ],
    },
  });
  const turned = recipe(arched, revolve);
  expect(turned).toMatchObject({ kind: "revolve", profile: { start: [0, 0], segs: { length: 4 } } });
  // Side 3 runs from [0, 40] to [0, 0], so a bulge of 5 puts its middle at [5, 20]. A turned part
  // stands upright, which makes that [5, -20].
  expect(turned.kind === "revolve" && turned.profile.segs[3]).toEqual({ t: "A", p: [0, 0], m: [5, -20] });
  expect(validRecipe(turned)).toBe(true);
});

test("an outline around the middle is put beside the axis, so that it can turn", () => {
  const around = fromPoints([
    [-10, -5],
    [10, -5],
    [10, 5],
    [-10, 5],
  ]);
  // The arc reaches to x = -13.0004. The move is rounded up to 13.001, since 13 would leave it
  // 0.0004 over the axis.
  const bowed = { ...around, bulges: [0, 0, 0, -3.0004] };
  expect([around, bowed].map((sketch) => problem(besideAxis(sketch), revolve))).toEqual(["", ""]);
  expect(besideAxis(around).points[1]).toEqual([20, -5]);
  expect(besideAxis(rectangle)).toBe(rectangle);
});

// The bulge of 4 on side 3 leads to x = 4 and is fine, while -4 crosses the axis although all
// corners lie on or right of it. A taper of 96 passes the checks in `problem` itself and is
// refused by validRecipe.
test.each<[string, Sketch, SketchUse, string]>([
  ["a sound outline", rectangle, extrude, ""],
  [
    "two points",
    fromPoints([
      [0, 0],
      [9, 0],
    ]),
    extrude,
    "aspoň 3 body",
  ],
  [
    "a point left of the axis",
    fromPoints([
      [-0.01, 0],
      [9, 0],
      [9, 9],
    ]),
    revolve,
    "vpravo od osy",
  ],
  ["an arc over the axis", { ...rectangle, bulges: [0, 0, 0, 4] }, revolve, ""],
  ["an arc left of the axis", { ...rectangle, bulges: [0, 0, 0, -4] }, revolve, "vpravo od osy"],
  ["no angle", rectangle, { ...revolve, angle: Number.NaN }, "Úhel otočení"],
  ["no height", rectangle, { ...extrude, height: Number.NaN }, "Výška"],
  [
    "crossing sides",
    fromPoints([
      [0, 0],
      [9, 9],
      [9, 0],
      [0, 9],
    ]),
    extrude,
    "se kříží",
  ],
  [
    "no area",
    fromPoints([
      [0, 0],
      [9, 0],
      [4, 0],
    ]),
    extrude,
    "se kříží",
  ],
  ["too much taper", rectangle, { ...extrude, taper: 96 }, "mimo povolený rozsah"],
])("the check of %s", (_, sketch, use, message) => {
  const found = problem(sketch, use);
  // Every text contains the empty one, so a sound outline needs the exact comparison.
  if (message) expect(found).toContain(message);
  else expect(found).toBe("");
});

// The corner [10, 0] lies on the first side. Its cross product is 0, so the product of the two is
// never below 0 and the pair doesn't count.
test("sides that only touch don't cross", () => {
  expect(
    crosses(
      outline(
        fromPoints([
          [0, 0],
          [20, 0],
          [20, 20],
          [10, 0],
          [0, 20],
        ]),
      ),
    ),
  ).toBe(false);
});
