/*
 * Checks how parts are copied, mirrored at X = 0 or set beside the original, and how boxes,
 * presets and kits become parts. Simple cases have their expected numbers written out. For
 * presets, the display geometry of copy and original is measured along a set of directions, so
 * that test needs no knowledge of how a shape is mirrored.
 */
import { expect, test } from "vitest";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { enclosureOf } from "../../core/geometry/enclosure.ts";
import { PolyMesh } from "../../core/geometry/mesh-ops.ts";
import { looseTriangles } from "../../core/geometry/mesh-samples.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { add, dot, turned } from "../../core/geometry/vectors.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import { decodePositions, encodePositions } from "../../core/model/mesh-data.ts";
import { valid } from "../../core/model/parts.ts";
import { PRESETS, presetDefaults } from "../../core/model/preset-schema.ts";
import type { Body, MeshBody, Vec3 } from "../../core/model/types.ts";
import { checkCopies, copyBeside, mirroredCopy, nameOfMirrored } from "./copies.ts";
import { withEnvelopeBox, withPreset } from "./new-bodies.ts";
import { shipKit } from "./ship-kits.ts";

const wing = sampleBody({ name: "Levé křídlo", pos: [-34, 9, 14], rot: [90, 0, 180] });

// The word for the side is exchanged and its ending kept; from LEVÁ only the capital first letter
// carries over, which gives PravÁ.
test.each([
  ["Levé křídlo", "Pravé křídlo"],
  ["Pravý motor", "Levý motor"],
  ["Left wing", "Right wing"],
  ["Díl LEVÁ 2", "Díl PravÁ 2"],
  // The letters stand inside a longer word.
  ["Úlevéčko", "Úlevéčko (zrcadlo)"],
  ["Levéč", "Levéč (zrcadlo)"],
])("the mirrored copy of %s is called %s", (name, mirrored) => {
  expect(nameOfMirrored({ ...wing, name })).toBe(mirrored);
});

test("a copy stands mirrored, or beside a part that stands in the middle", () => {
  expect(mirroredCopy(wing)).toMatchObject({ pos: [34, 9, 14], rot: [90, 0, -180] });
  // Mirrored at X = 0 this part would cover itself, so it moves aside by its width of 20 and 6
  // more. The plain copy below leaves 5: 40 + 5 = 45.
  expect(mirroredCopy(sampleBody({ size: [20, 1, 1], pos: [0, 1, 0] })).pos).toEqual([26, 1, 0]);
  expect(copyBeside(sampleBody({ size: [40, 1, 1], pos: [0, 1, 0] })).pos).toEqual([45, 1, 0]);
  // The suffix takes 6 characters, so the name is cut to 94 and the whole stays at 100.
  expect(copyBeside(sampleBody({ name: "x".repeat(100) })).name).toBe(`${"x".repeat(94)} kopie`);
});

test("the mirrored copy of a part that isn't the same on both sides is mirrored too", () => {
  const drilled = sampleBody({
    holes: [{ x: 5, z: 2, diameter: 3 }],
    mods: { twist: 30, array: { count: 2, dx: 40 } },
  });
  expect(mirroredCopy(drilled)).toMatchObject({
    holes: [{ x: -5, z: 2, diameter: 3 }],
    mods: { twist: -30, array: { count: 2, dx: -40 } },
  });
  const wedge = looseTriangles(new PolyMesh(...WEDGE));
  const mesh = { encoding: "float32-le", triangles: wedge.length / 9, positions: encodePositions(wedge) } as const;
  // Negating x alone would reverse the winding of the triangles and turn the solid inside out, so
  // their corner order must change as well.
  const copy = mirroredCopy(sampleBody({ type: "mesh", mesh })) as MeshBody;
  const corners = decodePositions(copy.mesh);
  // The steep side stands on the other side now, and the outside is still outside.
  expect(enclosureOf(corners)).toEqual({ isClosed: true, volume: expect.closeTo(0.5, 5) });
  // Of each corner's three numbers the filter keeps x, and only where y is positive. The wedge is
  // high at −0.5, so its copy has to be high at +0.5.
  expect(corners.filter((_, i) => i % 3 === 0 && corners[i + 1]! > 0).every((x) => x > 0)).toBe(true);
});

const preset = (shape: string, params = {}): Partial<Body> => ({
  type: "preset",
  preset: { shape, params: { ...presetDefaults(shape), ...params } },
});
test.each<[string, Partial<Body>]>([
  ...PRESETS.map(({ id }): [string, Partial<Body>] => [id, preset(id)]),
  ["row of twisted wedges", { ...preset("wedge"), mods: { twist: 60, array: { count: 2, dx: 50, dz: 30 } } }],
  ["bent blade", preset("blade", { bend: 0.8 })],
  ["bent spike", preset("spike", { bend: 0.8 })],
  ["star with an odd number of points", { ...preset("star"), mods: { bend: 40 }, taper: 0.3 }],
])("a %s becomes its mirror image", (_, shape) => {
  const body = sampleBody({ size: [40, 20, 30], pos: [50, 10, 5], rot: [20, 30, 40], ...shape });
  const copy = mirroredCopy(body);
  for (const [x, y, z] of DIRECTIONS) expect(reach(copy, [x, y, z])).toBeCloseTo(reach(body, [-x, y, z]), 2);
});

/**
 * These 3 × 3 × 2 = 18 directions avoid the axes. They aren't of unit length, which does no harm,
 * as a direction and its mirror image are equally long.
 */
const DIRECTIONS = [-1, 0.3, 1].flatMap((x) => [-1, 0.2, 1].flatMap((y) => [-0.7, 1].map((z): Vec3 => [x, y, z])));

/** How far a part reaches into a direction. */
function reach(body: Body, direction: Vec3): number {
  const corners = cornersOf(geometry(body), body.size);
  let most = Number.NEGATIVE_INFINITY;
  for (let i = 0; i < corners.length; i += 3) {
    // Turned first and moved afterwards; the other way round, the position would be turned as
    // well.
    const at = add(turned([corners[i]!, corners[i + 1]!, corners[i + 2]!], body.rot), body.pos);
    most = Math.max(most, dot(at, direction));
  }
  return most;
}

/** Half a box, high at −X. */
const WEDGE: [Vec3[], number[][]] = [
  [
    [-0.5, -0.5, -0.5],
    [0.5, -0.5, -0.5],
    [-0.5, 0.5, -0.5],
    [-0.5, -0.5, 0.5],
    [0.5, -0.5, 0.5],
    [-0.5, 0.5, 0.5],
  ],
  [
    [0, 2, 1],
    [3, 4, 5],
    [0, 1, 4, 3],
    [0, 3, 5, 2],
    [1, 2, 5, 4],
  ],
];

test("copies of meshes have to fit into the project", () => {
  const mesh = (id: string, triangles: number) =>
    ({ ...wing, id, type: "mesh", mesh: { encoding: "float32-le", triangles, positions: "" } }) as Body;
  const bodies = [mesh("a", 200_000), mesh("b", 50_000)];
  // 250,000 triangles and a copy of 50,000 make exactly 300,000, which is still allowed; a copy of
  // the larger mesh would make 450,000.
  expect(() => checkCopies(bodies, bodies.slice(1))).not.toThrow();
  expect(() => checkCopies(bodies, bodies.slice(0, 1))).toThrow("nejvýše 300 000 importovaných trojúhelníků");
});

test("a live mirror image becomes the copy where it stands, also in the middle", () => {
  // Unlike a plain part in the middle, this one isn't pushed aside. The mirrorX field has to go,
  // or the copy would ask for an image of its own.
  const image = mirroredCopy({ ...wing, pos: [0, 9, 14], mirrorX: true });
  expect(image).toMatchObject({ name: "Levé křídlo (zrcadlo)", pos: [0, 9, 14], rot: [90, 0, -180] });
  expect(image).not.toHaveProperty("mirrorX");
});

test("a box is made from a part's envelope, and the part becomes its reference", () => {
  const part = sampleBody({ size: [40, 40, 40], pos: [0, 20, 0] });
  const envelope = { min: [-20, 0, -20], max: [20, 40, 20] } as const;
  const [reference, box] = withEnvelopeBox([part], part, envelope, 0.3);
  expect(reference?.reference).toBe(true);
  // The size is 40 + 2 × 0.3 = 40.6, and y is half of it. In x the part ends at 20, then come a
  // gap of 5 and half the box, 20.3, which makes 45.3.
  for (const [axis, length] of [45.3, 20.3, 0].entries()) expect(box?.pos[axis]).toBeCloseTo(length, 9);
  for (const length of box?.size ?? []) expect(length).toBeCloseTo(40.6, 9);
  // NaN is neither below 0 nor above 100, so a check for those two alone would let it through.
  for (const allowance of [101, -1, Number.NaN]) {
    expect(() => withEnvelopeBox([part], part, envelope, allowance)).toThrow("Přídavek musí být od 0 do 100 mm.");
  }
});

test("shapes of the catalogue and of the kits are valid parts", () => {
  const kits = ["hull", "wings", "engines", "cockpit", "cannons", "reactor", "fin"].map(shipKit);
  expect(kits.map((kit) => kit.length)).toEqual([2, 2, 4, 1, 4, 2, 1]);
  expect(valid(kits.flat())).toBe(true);
  // Plain objects inherit a property of this name, so a simple lookup by key would find something
  // that is no kit.
  expect(shipKit("constructor")).toEqual([]);
  const twice = withPreset(withPreset([], "rounded"), "rounded");
  expect(twice.map(({ name, color }) => [name, color])).toEqual([
    ["Zaoblený box 1", "#63b5a0"],
    ["Zaoblený box 2", "#deb979"],
  ]);
});
