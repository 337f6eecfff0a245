/*
 * Measures what the display geometry builds: its volume, extent, orientation, shading and caching.
 * Bodies come from small makers that fill in defaults, and the tests of shape read them through
 * `corners`, in millimetres, so that expected values follow by arithmetic from a body's size. The
 * caching tests compare `userData.source` by identity instead. All tests share the cache of the
 * module under test, so what an earlier one asked for is still known to a later one.
 */
import { Box3, type BufferAttribute, Vector3 } from "three";
import { describe, expect, test } from "vitest";
import { sampleBody } from "../model/body-samples.ts";
import { encodePositions } from "../model/mesh-data.ts";
import { PRESETS, presetBody, presetDefaults } from "../model/preset-schema.ts";
import type { Body, Hole, PresetParams, Vec3 } from "../model/types.ts";
import { displayedTriangles, geometry, passingGeometry } from "./display-geometry.ts";
import { fromTriangles, isClosed, volume } from "./mesh-ops.ts";
import { looseTriangles, sphere } from "./mesh-samples.ts";
import { flatNormals } from "./normals.ts";

/**
 * The default size gives the 8000 mm³ from which many expected volumes start; a change replaces
 * whole fields, never a part of `size`.
 */
const part = (change: Parameters<typeof sampleBody>[0]) =>
  sampleBody({ size: [20, 10, 40], pos: [0, 0, 0], ...change });

const preset = (shape: string, size: Vec3, params: PresetParams = {}) =>
  presetBody(shape, size, { ...presetDefaults(shape), ...params });

/** The corners of a body's triangles in millimetres. */
function corners(body: Body): ArrayLike<number> {
  const shape = geometry(body);
  // Without an index each triangle has nine numbers of its own, which the callers rely on. Scaling
  // in place is allowed because `geometry` hands out a copy.
  return (shape.index ? shape.toNonIndexed() : shape).scale(...body.size).getAttribute("position").array;
}

/** The area of a regular polygon with radius 1. */
const polygon = (sides: number) => (sides / 2) * Math.sin((2 * Math.PI) / sides);

const ballTriangles = looseTriangles(sphere(24, 24, 0.5));
const ball = part({
  type: "mesh",
  mesh: { encoding: "float32-le", triangles: ballTriangles.length / 9, positions: encodePositions(ballTriangles) },
});

/** Six rows of four, so that cap triangles have every chance to run along a whole row of rims. */
const holes = Array.from(
  { length: 24 },
  (_, i): Hole => ({ x: (i % 6) * 10 - 25, z: Math.floor(i / 6) * 10 - 15, diameter: 8 }),
);

describe("a body's triangles are closed and enclose its volume", () => {
  // The exact polygon matters: 48 · sin(2π/96) is about 3.1394, and with π in its place the ratio
  // below would be off by 0.0007, more than its tolerance of 0.0005.
  const round = polygon(96);
  test.each<[string, Body, number]>([
    ["box", part({}), 8000],
    ["cylinder", part({ type: "cylinder" }), round * 10 * 20 * 10],
    ["cone", part({ type: "cone" }), (polygon(48) * 10 * 20 * 10) / 3],
    ["rectangle sketch", part({ type: "extrusion", profile: "rectangle" }), 8000],
    ["round sketch", part({ type: "extrusion", profile: "circle" }), round * 10 * 20 * 10],
    ["box with a hole", part({ holes: [{ x: 5, z: -10, diameter: 4 }] }), 8000 - round * 4 * 10],
    ["plate full of holes", part({ size: [60, 10, 40], holes }), 24_000 - 24 * round * 16 * 10],
    ["tapered box", part({ taper: 0.5 }), (8000 * (1 + 0.5 + 0.25)) / 3],
    ["exact part without its result", part({ type: "cad", taper: 0.5, mods: { twist: 90 } }), 8000],
    ["prow", preset("prow", [32, 16, 50]), (polygon(64) * 16 * 8 * 50) / 3],
    ["wedge", preset("wedge", [40, 25, 30]), 15_000],
    ["tube", preset("tube", [30, 40, 20], { wall: 2 }), round * 40 * (15 * 10 - 13 * 8)],
    ["ring", preset("torus", [40, 8, 40], { tube: 8 }), 2 * round * 16 * polygon(24) * 16],
    ["square", preset("polygon", [40, 10, 40], { sides: 4 }), 8000],
    ["hexagon", preset("polygon", [40, 10, 40], { sides: 6 }), 12_000],
    ["twisted box", part({ size: [20, 10, 20], mods: { twist: 90 } }), 4000],
    ["row of boxes", part({ mods: { array: { count: 3, dx: 30 } } }), 24_000],
  ])("%s", (_, body, expected) => {
    expect(displayedTriangles(body)).toBe(corners(body).length / 9);
    const mesh = fromTriangles(corners(body));
    expect(isClosed(mesh)).toBe(true);
    // Dividing makes the tolerance relative, so that 4000 and 24 000 are held to the same
    // precision. A surface wound inwards would give a negative ratio.
    expect(volume(mesh) / expected).toBeCloseTo(1, 3);
  });
});

test("every preset is closed and fills its size", () => {
  for (const { id, size } of PRESETS) {
    const positions = corners(preset(id, size));
    expect(isClosed(fromTriangles(positions)), id).toBe(true);
    for (const [axis, extent] of size.entries()) {
      // Coordinates run x, y, z in turn, so the remainder picks out one axis.
      const values = Array.from(positions).filter((_, i) => i % 3 === axis);
      expect(Math.max(...values), id).toBeCloseTo(extent / 2, 4);
      expect(Math.min(...values), id).toBeCloseTo(-extent / 2, 4);
    }
  }
});

/** The middle of what reaches furthest in a direction. */
function furthest(body: Body, direction: Vec3): Vec3 {
  const positions = corners(body);
  const points = Array.from({ length: positions.length / 3 }, (_, i) => new Vector3().fromArray(positions, i * 3));
  const reach = (point: Vector3) => point.dot(new Vector3(...direction));
  const outermost = Math.max(...points.map(reach));
  // Several corners can tie for the furthest, as along an edge. The middle of their box counts
  // each place once, whereas a mean would lean towards corners shared by more triangles.
  const found = new Box3().setFromPoints(points.filter((point) => reach(point) > outermost - 0.001));
  return found.getCenter(new Vector3()).toArray();
}

// The bent plate shows the reckoning: 100 mm over 90° is an arc of radius 63.66, whose end lies at
// x = 45.016, y = 18.646. Half the thickness, tilted by 45°, adds 0.354 to x and takes it from y,
// which gives the lower edge at 45.369 and 18.293.
test.each<[string, Body, direction: Vec3, end: Vec3]>([
  ["the heart's tip at +Z", preset("heart", [40, 8, 40]), [0, 0, 1], [0, 0, 20]],
  ["the star's first tip at −Z", preset("star", [40, 8, 40]), [0, 0, -1], [0, 0, -20]],
  ["the prow's tip at −Z", preset("prow", [32, 16, 50]), [0, 0, -1], [0, 0, -25]],
  ["the wedge's upper edge at −X", preset("wedge", [40, 25, 30]), [0, 1, 0], [-20, 12.5, 0]],
  ["the hull's bow at −Z", preset("hull", [30, 14, 90]), [0, 0, -1], [0, -0.636, -45]],
  ["the blade's tip bent to +X", preset("blade", [40, 4, 60]), [1, 0, 0], [20, 0, -30]],
  ["the spike's tip bent up", preset("spike", [8, 8, 40], { bend: 1 }), [0, 1, 0], [0, 4, -20]],
  ["the twisted end at the top", part({ size: [20, 10, 1], mods: { twist: 90 } }), [1, 1, 1], [7.071, 5, 7.071]],
  ["the bent ends lifted", part({ size: [100, 1, 10], mods: { bend: 90 } }), [1, 0, 0], [45.369, 18.293, 0]],
])("nothing is mirrored: %s", (_, body, direction, end) => {
  for (const [axis, value] of furthest(body, direction).entries()) expect(value).toBeCloseTo(end[axis] ?? 0, 2);
});

test.each([
  ["hull", 828],
  ["blade", 372],
  ["spike", 318],
] as const)("a %s keeps its %i triangles, by whose numbers its faces are painted", (shape, triangles) => {
  expect(geometry(preset(shape, [30, 14, 90])).index?.count).toBe(triangles * 3);
});

test("a hole lies where its record says", () => {
  const positions = corners(part({ type: "cylinder", holes: [{ x: 5, z: -10, diameter: 4 }] }));
  // Only every third entry starts a point; the others get 99, which can't win against the hole's
  // radius of 2.
  const distances = Array.from(positions, (x, i) => (i % 3 ? 99 : Math.hypot(x - 5, (positions[i + 2] ?? 0) + 10)));
  expect(Math.min(...distances)).toBeCloseTo(2, 4);
});

test("a mesh is shaded flat, smooth, or soft as it was sculpted; a taper makes it flat", () => {
  /** How far the normals lean away from the ball's own, at the most. */
  const lean = (body: Body) => {
    // The geometry stays unscaled here: on a ball around the origin, a corner's own direction is
    // the ideal normal.
    const { position, normal } = geometry(body).attributes;
    const angles = Array.from({ length: position?.count ?? 0 }, (_, i) =>
      new Vector3()
        .fromBufferAttribute(position as BufferAttribute, i)
        .angleTo(new Vector3().fromBufferAttribute(normal as BufferAttribute, i)),
    );
    return Math.max(...angles);
  };
  expect(lean(ball)).toBeGreaterThan(0.1);
  expect(lean({ ...ball, smooth: true })).toBeLessThan(0.1);
  expect(lean(part({ ...ball, sculpted: true }))).toBeLessThan(0.1);
  // So slight a taper hardly moves a corner, so the larger angle comes from the shading.
  expect(lean({ ...ball, smooth: true, taper: 0.01 })).toBeGreaterThan(0.1);
});

test("every call gives a geometry of its own; those with the same triangles name the same source", () => {
  const body = part({ mods: { twist: 30 } });
  const first = geometry(body);
  // Copied before the scaling, or a shared array would change along with its own reference.
  const before = Array.from(first.attributes.position?.array ?? []);
  first.scale(5, 5, 5).dispose();
  const again = geometry({ ...body, name: "Jiný", color: "#000000", pos: [1, 2, 3] });
  expect(Array.from(again.attributes.position?.array ?? [])).toEqual(before);
  expect(again.userData.source).toBe(first.userData.source);
  // Size is part of the key here because the body has a live twist; for a plain box it would not
  // be.
  expect(geometry({ ...body, size: [20, 10, 41] }).userData.source).not.toBe(first.userData.source);
  expect(geometry({ ...ball, taper: 0.1 }).userData.source).not.toBe(geometry(ball).userData.source);
});

test("a mesh for a picture in passing is not kept, and a kept one is used", () => {
  // No other test uses this size. Had it been cached already, `passingGeometry` would find it and
  // the first comparison would fail.
  const mesh = { ...ball, smooth: true, size: [21, 22, 23] } as const;
  const passing = passingGeometry(mesh).userData.source;
  const kept = geometry(mesh).userData.source;
  expect(kept).not.toBe(passing);
  expect(passingGeometry(mesh).userData.source).toBe(kept);
});

test("a damaged mesh is an error, not an empty part", () => {
  expect(() => geometry(part({ type: "mesh" }))).toThrow("Neplatná geometrie importované sítě.");
});

test.each<[string, Body]>([
  ["cylinder", part({ type: "cylinder", size: [30, 40, 30] })],
  ["cone", part({ type: "cone", size: [30, 40, 30] })],
  ["tube", preset("tube", [30, 40, 30], { wall: 2 })],
])("the smoothed side of a %s has no pleats", (_, body) => {
  const smooth = corners({ ...body, mods: { subdiv: 2 } });
  expect(isClosed(fromTriangles(smooth))).toBe(true);
  const normals = flatNormals(Float32Array.from(smooth));
  let leastOutwards = 1;
  for (let i = 0; i < smooth.length; i += 9) {
    // The sum of three corners points the same way as their centre, and its length is divided out
    // below.
    const [x, z] = [smooth[i]! + smooth[i + 3]! + smooth[i + 6]!, smooth[i + 2]! + smooth[i + 5]! + smooth[i + 8]!];
    const sideways = Math.hypot(normals[i]!, normals[i + 2]!);
    // The cosine between the normal's horizontal part and the direction from the axis. It is taken
    // without its sign because a tube's inner wall faces the axis.
    const outwards = Math.abs(normals[i]! * x + normals[i + 2]! * z) / sideways / Math.hypot(x, z);
    // Caps face up or down and are left out; for them the division above may even give NaN, which
    // is never used.
    if (sideways > 0.3) leastOutwards = Math.min(leastOutwards, outwards);
  }
  expect(leastOutwards).toBeGreaterThan(0.97);
});
