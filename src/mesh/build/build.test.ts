/*
 * Checks the two builders that make new meshes: a shell from a part, and a tube from a curve.
 * Results are measured as solids in the geometry library, so a volume stands for both the right
 * walls and a closed surface. The expected volumes come from plain formulas where there are some.
 * Refusals are compared by the Czech sentence that a person reads.
 */
import openLibrary from "manifold-3d";
import { expect, test } from "vitest";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { solidInside, withSolids } from "../../core/geometry/solids.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import { decodePositions } from "../../core/model/mesh-data.ts";
import { valid } from "../../core/model/parts.ts";
import { presetBody, presetDefaults } from "../../core/model/preset-schema.ts";
import type { Body, MeshBody } from "../../core/model/types.ts";
import { buildShellMeshBody } from "./shell-body.ts";
import { buildTubeMeshBody } from "./tube-body.ts";

const library = await openLibrary();
// The library has to be set up once before solids can be made with it.
library.setup();

/** Fails when the surface has a gap or faces inwards. */
function volumeOf({ mesh, size }: MeshBody): number {
  // The mesh is stored relative to the size of its part, so x, y and z are multiplied in turn by
  // the three sides to get millimetres.
  const corners = decodePositions(mesh).map((value, i) => value * size[i % 3]!);
  return withSolids(library, (shop) => solidInside(shop, corners).volume());
}
const cube = sampleBody({ size: [40, 40, 40], pos: [10, 20, 0], rot: [0, 90, 0], name: "Krabička", mirrorX: true });
const shell = (body: Body, options: Parameters<typeof buildShellMeshBody>[2]) =>
  buildShellMeshBody(body, geometry(body), options);

// Walls of 2 leave a cavity of 36 on each side: 64000 - 46656 = 17344. Without a lid the cavity is
// 38 high, which leaves 14752.
test.each([
  ["closed", { wall: 2, openTop: false }, 40 ** 3 - 36 ** 3],
  ["open at the top", { wall: 2, openTop: true }, 40 ** 3 - 36 * 36 * 38],
])("a shell that is %s has walls of the given thickness", (_, options, volume) => {
  const hollow = shell(cube, options);
  expect(volumeOf(hollow)).toBeCloseTo(volume, 0);
  expect(hollow).toMatchObject({ pos: cube.pos, rot: cube.rot, size: cube.size, name: "Krabička (plášť)" });
  expect(hollow.mirrorX).toBe(true);
  expect(hollow.id).not.toBe(cube.id);
  expect(valid([hollow])).toBe(true);
});

test("corners that other programs have rounded a hair apart are one corner of a shell", () => {
  const round = sampleBody({ type: "cylinder", size: [40, 40, 40] });
  const surface = geometry(round).toNonIndexed();
  // Without an index each triangle has its own corners, and the sine shifts equal ones by
  // different amounts. The builder has to join them again, or the surface would be full of gaps.
  surface.getAttribute("position").array.forEach((value, i, all) => {
    all[i] = value + 1e-6 * Math.sin(i);
  });
  expect(volumeOf(buildShellMeshBody(round, surface, { wall: 2 }))).toBeCloseTo(volumeOf(shell(round, { wall: 2 })), 0);
});

test("the shell of a shape that lies beside its own centre stays where the shape is", () => {
  // Three cubes 50 apart are 40 + 2 * 50 = 140 long, and their middle lies 50 from the first.
  const row = { ...cube, mods: { array: { count: 3, dx: 50 } } };
  // Turned by 90° about Y, the row runs towards −Z.
  expect(shell(row, { wall: 2 })).toMatchObject({ size: [140, 40, 40], pos: [10, 20, -50] });
});

// For the tube, a ring of radii 30 and 20 loses a cavity of radii 28 and 22 that is 36 high: about
// 62832 - 33929 = 28903 for true circles, and a little less for a mesh with flat sides.
test.each<[name: string, part: Body, openTop: boolean, volume: number]>([
  ["a tube, whose cavity is a ring", presetBody("tube", [60, 40, 60], { wall: 10 }), false, 28_894],
  ["a heart with its sharp notch", presetBody("heart", [75, 60, 57], presetDefaults("heart")), true, 30_820],
  ["a cone with its tip", sampleBody({ type: "cone", size: [40, 40, 40] }), false, 6875],
])("the wall stays inside %s", (_, part, openTop, volume) => {
  const hollow = shell(part, { wall: 2, openTop });
  // Compared as a ratio, so that small and large parts may both be off by half a percent.
  expect(volumeOf(hollow) / volume).toBeCloseTo(1, 2);
  expect(hollow.size).toEqual(part.size.map((side) => expect.closeTo(side, 1)));
});

// A cone ends in a point and has nothing to open. The tube's wall of 3 is thinner than the two
// walls of 2 that would have to fit into it.
test.each<[Body, object, string]>([
  [sampleBody({ type: "cone", size: [40, 40, 40] }), { wall: 2, openTop: true }, "Díl nemá nahoře plochu"],
  [
    presetBody("tube", [30, 40, 30], { wall: 3 }),
    { wall: 2, openTop: false },
    "Stěna je příliš silná vůči rozměrům dílu.",
  ],
])("a part without a lid or without room for two walls is refused", (part, options, message) => {
  expect(() => shell(part, options)).toThrow(message);
});

test("the tip of an ear is no opening, and the ear stays when the part is closed", () => {
  const ball = sampleBody({ type: "sphere", size: [40, 40, 40] });
  const surface = geometry(ball).clone();
  const places = surface.getAttribute("position");
  for (let i = 0; i < places.count; i++) {
    // The bump is highest, 0.3, at x = 0.1 and fades with the distance from there. With the ball's
    // top near 0.5, the whole becomes about 1.29 * 40 = 51.6 high.
    const fromEar = Math.hypot(places.getX(i) - 0.1, places.getZ(i)) / 0.25;
    if (places.getY(i) > 0) places.setY(i, places.getY(i) + 0.3 * Math.exp(-(fromEar ** 2)));
  }
  // Leaving out `openTop` asks for an opening, so this is refused while the closed form below
  // passes. The plain ball can be opened and loses less than 1 mm of its height.
  expect(() => buildShellMeshBody(ball, surface, { wall: 2 })).toThrow("Díl nemá nahoře plochu");
  expect(buildShellMeshBody(ball, surface, { wall: 2, openTop: false }).size[1]).toBeGreaterThan(50);
  expect(buildShellMeshBody(ball, geometry(ball), { wall: 2 }).size[1]).toBeGreaterThan(39);
});

// 19.8 is within the allowed range and would even leave a cavity of 0.4 in a cube of 40, yet that
// is refused as too little.
test.each([
  [{ wall: 0.4 }, "Tloušťka stěny musí být od 0,5 do 30 mm."],
  [{ wall: Number.NaN }, "Tloušťka stěny musí být od 0,5 do 30 mm."],
  [{ wall: 19.8 }, "Stěna je příliš silná vůči rozměrům dílu."],
])("a wall that cannot be is refused: %o", (options, message) => {
  expect(() => shell(cube, options)).toThrow(message);
});

/**
 * Three points: both feet at a height of 0, the middle at 35.
 */
const arch = [-50, 0, 50].map((x) => ({ x, y: x ? 0 : 35, z: 0 }));
/**
 * The area of a regular polygon with 20 corners, not of a circle: for a radius of 5 it is 77.25
 * instead of 78.54.
 */
const disc = (radius: number) => 10 * radius ** 2 * Math.sin(Math.PI / 10);

test("a straight tube has the volume of its cross-section, and lies on the bed", () => {
  const line = [
    { x: 0, z: 0 },
    { x: 100, z: 0 },
  ];
  const rod = buildTubeMeshBody(line);
  expect(rod.mesh.triangles).toBe(1960);
  expect(rod.pos[1] - rod.size[1] / 2).toBeCloseTo(0, 3);
  // A precision of -1 allows a difference of 5, here on about 7725. The radius of 5 is the
  // default, and a wall of 2 leaves a bore of 3.
  expect(volumeOf(rod)).toBeCloseTo(100 * disc(5), -1);
  expect(volumeOf(buildTubeMeshBody(line, { wall: 2 }))).toBeCloseTo(100 * (disc(5) - disc(3)), -1);
});

test.each([
  ["open", {}],
  ["closed", { closed: true }],
  ["closed and hollow", { closed: true, wall: 1 }],
])("a bent tube has no gap: %s", (_, options) => {
  const tube = buildTubeMeshBody(arch, options);
  // The bound is low on purpose: measuring already fails on a gap, and a surface turned inside out
  // would not come out above it.
  expect(volumeOf(tube)).toBeGreaterThan(1000);
  // A press that slipped leaves a point twice, also at the end of a loop.
  expect(buildTubeMeshBody([...arch, arch[2]!], options).mesh).toEqual(tube.mesh);
});

// A wall of 4.6 is below the default radius of 5 and is refused all the same, so a bore of 0.4 is
// too narrow.
test.each([
  [arch.slice(0, 1), {}, "Nakresli alespoň 2 body křivky."],
  [arch, { radius: 81 }, "Poloměr trubky musí být od 0,8 do 80 mm."],
  [arch, { wall: 4.6 }, "Stěna musí být menší než poloměr trubky."],
])("a tube that cannot be is refused", (points, options, message) => {
  expect(() => buildTubeMeshBody(points, options)).toThrow(message);
});
