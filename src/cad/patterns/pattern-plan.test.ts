/*
 * Tests where the copies of a pattern stand, how they are turned and named, and which plans are
 * refused. `patternCopies` is called directly for places, turns and names, `planPattern` for the
 * limits of the whole project. The cases vary a row and a circle of four pieces around the same
 * small box.
 */
import { expect, test } from "vitest";
import { length, subtract, turned } from "../../core/geometry/vectors.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import { CAD_ENGINE } from "../../core/model/cad-schema.ts";
import { encodePositions } from "../../core/model/mesh-data.ts";
import type { Bodies, Body, RecipeNode, Vec2, Vec3 } from "../../core/model/types.ts";
import { type PatternOptions, patternCopies, planPattern } from "./pattern-plan.ts";

/**
 * Stands 40 mm from the Y axis, which gives the circles below their radius.
 */
const box = sampleBody({ name: "Nožka", size: [20, 20, 20], pos: [40, 10, 0] });
const row: PatternOptions = {
  mode: "linear",
  count: 4,
  axis: 0,
  step: 25,
  center: [0, 0, 0],
  angle: 360,
  rotate: false,
};
const circle: PatternOptions = { ...row, mode: "circular", axis: 1 };
const places = (options: Partial<PatternOptions>, base = circle) =>
  patternCopies(box, { ...base, ...options }).map(({ pos }) => pos);

test("a row leads on from its source, and turns round with a negative step", () => {
  expect(places({}, row)).toEqual([
    [65, 10, 0],
    [90, 10, 0],
    [115, 10, 0],
  ]);
  // Exact comparison works because each coordinate is rounded to six decimals.
  expect(places({ step: -0.1, axis: 1, count: 3 }, row)).toEqual([
    [40, 9.9, 0],
    [40, 9.8, 0],
  ]);
});

test("a full circle is shared evenly, an arc ends at its angle", () => {
  // Four pieces share 360° in four gaps of 90°. Rounding removes the tiny remainders of sine and
  // cosine, and adding 0 turns −0 into 0, which toEqual would tell apart.
  expect(places({})).toEqual([
    [0, 10, -40],
    [-40, 10, 0],
    [0, 10, 40],
  ]);
  expect(places({ angle: -360, count: 2 })).toEqual([[-40, 10, 0]]);
  // An arc has one gap fewer than pieces: 180° / 3 = 60°, so the third copy stands at the full
  // 180°.
  expect(places({ angle: 180 }).at(-1)).toEqual([-40, 10, 0]);
  // Seen from the centre the source lies at z = −20; a quarter turn brings it to x = −20, hence 40
  // − 20 = 20.
  expect(places({ angle: 90, center: [40, 0, 20], count: 2 })).toEqual([[20, 10, 20]]);
});

test("copies of a circle turn with it, however their source was turned", () => {
  const tilted: Body = { ...box, rot: [30, 40, 50] };
  const copies = patternCopies(tilted, { ...circle, rotate: true });
  // Different angles can describe the same rotation, so the test compares where a point ends up
  // instead of the angles.
  const mark: Vec3 = [1, 2, 3];
  copies.forEach(({ rot }, i) => {
    const expected = turned(turned(mark, tilted.rot), [0, 90 * (i + 1), 0]);
    expect(length(subtract(turned(mark, rot), expected))).toBeLessThan(1e-5);
  });
  // The third copy is turned by 270°, which comes back as −90.
  expect(patternCopies(box, { ...circle, axis: 2, rotate: true, center: [0, 10, 0] }).map(({ rot }) => rot[2])).toEqual(
    [90, 180, -90],
  );
});

test("copies have names and ids of their own, and the rest of their source", () => {
  // The source's name is cut to 83 characters to leave room for the ending. Numbering starts at 2,
  // as the source is the first piece.
  const [copy] = patternCopies({ ...box, name: "N".repeat(100), reference: true }, row, () => "new");
  expect(copy).toMatchObject({ id: "new", name: `${"N".repeat(83)} · pole 2`, reference: true, size: box.size });
});

/**
 * Only the first body has the id "a", under which the plans look for their source.
 */
const many = (count: number, body = box): Bodies =>
  Array.from({ length: count }, (_, i) => ({ ...body, id: i ? `${i}` : "a" }));

/** Fills the unit box with one triangle over and over. */
function mesh(triangles: number): Body {
  const corners = Array.from({ length: triangles }, () => [-0.5, -0.5, -0.5, 0.5, 0.5, 0.5, 0.5, -0.5, 0.5]).flat();
  return { ...box, type: "mesh", mesh: { encoding: "float32-le", triangles, positions: encodePositions(corners) } };
}

// An empty message means that the plan must succeed, so limits are tried from both sides: 199
// bodies and one copy make 200, two copies 201. With a step of 1000 the fifth copy would stand at
// 40 + 5000 = 5040 mm, outside the workspace.
test.each<[string, Bodies, Partial<PatternOptions>, string]>([
  ["a part that is gone", [], {}, "už v projektu není"],
  ["one piece", [box], { count: 1 }, "od 2 do 60"],
  ["an empty count", [box], { count: Number.NaN }, "od 2 do 60"],
  ["200 bodies", many(199), { count: 2 }, ""],
  ["201 bodies", many(199), { count: 3 }, "limit 200 těles"],
  ["no step", [box], { step: 0 }, "Rozteč"],
  ["a part on the axis", [box], { ...circle, center: [40, 0, 0] }, "mimo osu"],
  ["copies outside the workspace", [box], { step: 1000, count: 7 }, "±5 000 mm"],
  ["300,000 triangles", [mesh(100_000)], { count: 3 }, ""],
  ["400,000 triangles", [mesh(100_000)], { count: 4 }, "300 000"],
])("the plan with %s", (_, bodies, options, message) => {
  const plan = () => planPattern(bodies, "a", { ...row, ...options });
  if (message) expect(plan).toThrow(message);
  else expect(plan().next).toHaveLength(bodies.length + plan().copies.length);
});

test("a project that would be too large for its backup is refused", () => {
  // These fractions have long decimals, which makes the part's JSON large enough to reach the
  // backup limit before the limit of 60 pieces.
  const loop = Array.from({ length: 40_000 }, (_, i): Vec2 => [i / 77_777, i / 99_999]);
  const root: RecipeNode = {
    kind: "feature",
    source: { kind: "primitive", type: "box", size: [20, 20, 20] },
    face: { center: [0, 10, 0], normal: [0, 1, 0] },
    mode: "add",
    ...{ profile: "text", text: "ř", loops: [loop] },
    ...{ width: 1, depth: 1, height: 1, u: 0, v: 0 },
  };
  const engraved: Body = { ...box, type: "cad", cad: { version: 1, engine: CAD_ENGINE, root } };
  // The largest number of pieces, source included, whose JSON fits into 29,900,000 characters; one
  // piece more must be refused.
  const count = Math.floor(29_900_000 / JSON.stringify(engraved).length);
  expect(planPattern([engraved], "a", { ...row, count }).copies).toHaveLength(count - 1);
  expect(() => planPattern([engraved], "a", { ...row, count: count + 1 })).toThrow("pro zálohu");
});
