/*
 * Exercises the sculpting chain from displayed triangles to a changed surface, with numbers worked
 * out from the brush constants. Sample meshes are welded into a geometry, a brush state is built
 * on it, and dabs, grabs or trims follow. Brushes write into the geometry's own arrays, so the
 * tests read results from the `position` they took at the start, and take a copy first where they
 * compare. A trim gives back a new geometry instead, which needs its own arrays and state.
 */
import { type BufferGeometry, Ray, Vector3 } from "three";
import { expect, test } from "vitest";
import type { Vec3 } from "../model/types.ts";
import { isClosed, PolyMesh, volume } from "./mesh-ops.ts";
import { box, dice, displayed, pick, sphere } from "./mesh-samples.ts";
import { createSculptBrushState } from "./sculpt-brush-state.ts";
import { applyGrabBrush, applySculptBrush, BRUSHES, type SculptSymmetry, type SurfaceBrush } from "./sculpt-brushes.ts";
import {
  createSculptGeometry,
  refreshSculptGeometry,
  sculptArrays,
  subdivideSculptGeometry,
} from "./sculpt-geometry.ts";
import { trimmedGeometry } from "./trim.ts";
import { turned } from "./vectors.ts";

/**
 * Taken from the table itself, so a new brush joins the random dabs and the test on a cut without
 * further work.
 */
const KINDS = Object.keys(BRUSHES) as SurfaceBrush[];
const UP = { x: 0, y: 1, z: 0 };

/**
 * The spread arrays are the live ones behind `geometry`: they show each later dab without being
 * fetched again.
 */
function sculpture(mesh: PolyMesh) {
  const geometry = createSculptGeometry(displayed(mesh), [1, 1, 1]);
  return { geometry, state: createSculptBrushState(geometry), ...sculptArrays(geometry) };
}

/**
 * A snapshot in plain triples; later dabs do not reach it, so volumes before and after can be
 * compared.
 */
function asMesh(geometry: BufferGeometry): PolyMesh {
  const { position, index } = sculptArrays(geometry);
  const triples = (list: ArrayLike<number>) =>
    Array.from({ length: list.length / 3 }, (_, i): Vec3 => [list[3 * i]!, list[3 * i + 1]!, list[3 * i + 2]!]);
  return new PolyMesh(triples(position), triples(index));
}

test("displayed triangles weld into one closed surface, fine enough to sculpt", () => {
  const source = displayed(box());
  const coarse = createSculptGeometry(source, [20, 40, 100], false);
  expect([coarse.getAttribute("position").count, coarse.index?.count]).toEqual([8, 36]);
  const mesh = asMesh(createSculptGeometry(source, [20, 40, 100]));
  // Four splits of the 12 triangles give 3072, still under the target of 4200, so a fifth follows
  // and gives 12,288.
  expect(mesh.faces).toHaveLength(12 * 4 ** 5);
  expect(isClosed(mesh)).toBe(true);
  expect(volume(mesh)).toBeCloseTo(80_000, 2);
});

test("surfaces that are too fine or have no area are refused", () => {
  const tooFine = displayed(sphere(200, 152));
  expect(() => createSculptGeometry(tooFine, [1, 1, 1])).toThrow(
    "Pro tvarování vyber díl s nejvýše 60 000 trojúhelníky.",
  );
  // Two sides of 0.00001 mm shrink into single weld cells of 0.001 mm, which leaves no triangle
  // with three distinct corners.
  expect(() => createSculptGeometry(displayed(box()), [1e-5, 1e-5, 1])).toThrow(
    "Díl nemá povrch, který by šel tvarovat.",
  );
  // 15,200 triangles may be sculpted, but splitting them would give 60,800, just over the limit.
  const fine = createSculptGeometry(displayed(sphere(100, 77)), [50, 50, 50]);
  expect(() => subdivideSculptGeometry(fine)).toThrow("Síť už má 15\u00a0200 trojúhelníků (limit 60\u00a0000).");
});

test("a search from outside finds the near side of a ball, with its soft normal", () => {
  const { state } = sculpture(sphere(96, 48, 20));
  const toward = new Vector3(-1, -2, 3).normalize();
  // The ray starts 50 mm from the middle of a ball of radius 20 and runs through it, so it enters
  // at 30 and leaves at 70.
  const ray = new Ray(toward.clone().multiplyScalar(-50), toward);
  const [hit, another] = state.search(ray, "outside");
  expect(another).toBeUndefined();
  expect(hit?.distance).toBeCloseTo(30, 1);
  expect(hit?.softNormal.dot(toward)).toBeCloseTo(-1, 4);
  expect(state.search(ray, "inside")[0]?.distance).toBeCloseTo(70, 1);
});

test("the wall probe leaves a thirtieth of the thinnest side", () => {
  const { state } = sculpture(box(20, 40, 100));
  const right = { x: 1, y: 0, z: 0 };
  expect(state.minimumWall).toBeCloseTo(0.7, 5);
  // Inwards from x = 10 lie 20 mm of material; 0.7 stay reserved, and one dab may take 0.18 of the
  // other 19.3, about 3.47 mm.
  expect(state.inwardLimit({ x: 10, y: 1, z: 2 }, right)).toBeCloseTo((20 - 0.7) * 0.18, 5);
  // A copy of the stroke need not lie on the surface: it is looked for nearby.
  expect(state.inwardLimit({ x: 12, y: 1, z: 2 }, right, true, 5)).toBeCloseTo((20 - 0.7) * 0.18, 5);
  // The face at x = 10 is 6 mm away, beyond the search distance of 5, so this copy may not press
  // at all. From x = 12 it was only 2 mm.
  expect(state.inwardLimit({ x: 16, y: 1, z: 2 }, right, true, 5)).toBe(0);
  // Without the search for a nearby surface, a line along Y at x = 16 passes beside the box and
  // meets no wall that could limit it.
  expect(state.inwardLimit({ x: 16, y: 1, z: 2 }, { x: 0, y: 1, z: 0 })).toBe(Number.POSITIVE_INFINITY);
});

test("no row of dabs folds a triangle, and a dab that answers no changes nothing", () => {
  for (let seed = 0; seed < 6; seed++) {
    const roll = dice(seed);
    const { geometry, state, position, normal, index } = sculpture(
      pick(roll, [box(40, 40, 40), box(60, 4, 60), sphere(32, 20, 25)]),
    );
    // Read before the first dab, as the reference that the final triangles are held against.
    const first = state.initialNormals;
    for (let dab = 0; dab < 40; dab++) {
      const vertex = 3 * roll(position.length / 3);
      const center = new Vector3().fromArray(position, vertex);
      const direction = new Vector3().fromArray(normal, vertex);
      const before = position.slice();
      const kind = pick(roll, [...KINDS, "grab" as const]);
      const options = {
        radius: 2 + roll(20),
        strength: (1 + roll(10)) / 10,
        symmetry: pick(roll, ["none", "x", "y", "z", "r4", "r6", "r8"] as const),
      };
      // The factor runs from −4 to 4, so grabs pull, push and sometimes have no length; the last
      // must answer false.
      const hasMoved =
        kind === "grab"
          ? applyGrabBrush(geometry, state, center, direction.multiplyScalar(roll(9) - 4), options)
          : applySculptBrush(geometry, state, center, direction, { ...options, kind });
      expect(position.some((value, i) => value !== before[i])).toBe(hasMoved);
    }
    const now = createSculptBrushState(geometry).initialNormals;
    // `i` steps by three both in the index, three corners a triangle, and in these normals, three
    // components a triangle. A product of zero or less means a turn of 90 degrees or more.
    const facing = (i: number) => now[i]! * first[i]! + now[i + 1]! * first[i + 1]! + now[i + 2]! * first[i + 2]!;
    const folded = index.filter((_, i) => i % 3 === 0 && facing(i) <= 0);
    expect(folded, `seed ${seed}`).toHaveLength(0);
    expect(volume(asMesh(geometry))).toBeGreaterThan(0);
  }
});

/** How far the surface reaches from the origin in a direction where one of its vertices lies. */
function reach(position: Float32Array, direction: Vec3): number {
  const ray = new Ray(new Vector3(), new Vector3(...direction).normalize());
  const point = new Vector3();
  let farthest = 0;
  for (let i = 0; i < position.length; i += 3) {
    point.fromArray(position, i);
    // For points behind its origin a ray measures the distance to the origin itself, so vertices
    // on the opposite side do not count. With no vertex on the ray the answer stays 0.
    if (ray.distanceToPoint(point) < 1e-3) farthest = Math.max(farthest, point.length());
  }
  return farthest;
}

test.each([
  ["raise", 20.6],
  ["inflate", 20.5],
  ["lower", 19.3],
] as const)("one full dab of 10 mm: %s takes the top from 20 to %d mm", (kind, height) => {
  const { geometry, state, position } = sculpture(box(40, 40, 40));
  const dab = (strength: number) =>
    applySculptBrush(geometry, state, { x: 0, y: 20, z: 0 }, UP, { kind, radius: 10, strength });
  // Strength 0 goes first, while the surface is untouched. At the centre the weight is 1, so the
  // full dab moves the top by depth times radius: 0.06 · 10 = 0.6 for raise.
  expect([dab(0), dab(1)]).toEqual([false, true]);
  expect(reach(position, [0, 1, 0])).toBeCloseTo(height, 4);
});

test("pressing ends at the thinnest wall", () => {
  const { geometry, state, position } = sculpture(box(40, 10, 40));
  const top = asMesh(geometry).verts.findIndex(([x, y, z]) => x === 0 && y === 5 && z === 0);
  const point = () => new Vector3().fromArray(position, 3 * top);
  const press = () => applySculptBrush(geometry, state, point(), UP, { kind: "lower", radius: 15, strength: 1 });
  // The presses shrink as the wall nears its minimum, since each may take only a share of what is
  // left; the loop ends early once one moves nothing.
  for (let i = 0; i < 60 && press(); i++);
  // The underside faces away from the stroke and stays at y = −5, so this sum is the remaining
  // thickness.
  expect(point().y + 5).toBeCloseTo(state.minimumWall, 2);
});

test("a fast grab is cut short and takes both sides of a thin part along", () => {
  const { geometry, state, position } = sculpture(box(40, 2, 40));
  applyGrabBrush(geometry, state, { x: 0, y: 1, z: 0 }, { x: 0, y: 10, z: 0 }, { radius: 20, strength: 1 });
  // The step of 10 is clamped to 0.28 · 20 = 5.6, and at full strength the centre follows it
  // entirely.
  expect(reach(position, [0, 1, 0])).toBeCloseTo(1 + 0.28 * 20, 1);
  // The underside, 2 mm from the centre, has a weight of about 0.97 and rises past the origin, so
  // no vertex is left below.
  expect(reach(position, [0, -1, 0])).toBe(0);
});

/**
 * The first image, turned by 0 degrees, is the stroke itself.
 */
const around = (n: number) => (stroke: Vec3) =>
  Array.from({ length: n }, (_, i) => turned(stroke, [0, (360 * i) / n, 0]));

test.each<[SculptSymmetry, (stroke: Vec3) => Vec3[]]>([
  [
    "x",
    ([x, y, z]) => [
      [x, y, z],
      [-x, y, z],
    ],
  ],
  [
    "y",
    ([x, y, z]) => [
      [x, y, z],
      [x, -y, z],
    ],
  ],
  [
    "z",
    ([x, y, z]) => [
      [x, y, z],
      [x, y, -z],
    ],
  ],
  ["r4", around(4)],
  ["r6", around(6)],
  ["r8", around(8)],
])("the symmetry %s repeats a dab at its images and nowhere else", (symmetry, imagesOf) => {
  // The parameter hides the outer `symmetry`, so the same dab can also be made with "none" as the
  // measure for one image.
  const raised = (symmetry: SculptSymmetry) => {
    const { geometry, state, position } = sculpture(sphere(96, 24, 20));
    const before = volume(asMesh(geometry));
    const center = new Vector3().fromArray(position, 3 * 700);
    const options = { kind: "raise", radius: 3, strength: 1, symmetry } as const;
    applySculptBrush(geometry, state, center, center.clone().normalize(), options);
    return { position, center, growth: volume(asMesh(geometry)) - before };
  };
  const { position, center, growth } = raised(symmetry);
  const images = imagesOf(center.toArray());
  // A radius of 3 raises each image by 0.06 · 3 = 0.18.
  expect(images.map((image) => reach(position, image))).toEqual(images.map(() => expect.closeTo(20.18, 4)));
  expect(growth / raised("none").growth).toBeCloseTo(images.length, 3);
});

test("copies that meet on the mirror plane do not add up", () => {
  const [alone, mirrored] = (["none", "x"] as const).map((symmetry) => {
    const { geometry, state, position } = sculpture(box(40, 40, 40));
    // The centre lies on the plane x = 0, so stroke and copy coincide: the summed move is doubled,
    // then scaled by largest / total = 1/2.
    applySculptBrush(geometry, state, { x: 0, y: 20, z: 0 }, UP, { kind: "raise", radius: 10, strength: 1, symmetry });
    return position;
  });
  expect(mirrored).toEqual(alone);
});

test("a trim leaves a flat face and nothing beside it, unless too little would remain", () => {
  const { geometry } = sculpture(box(40, 40, 40));
  const trim = (y: number, normal: Vec3) =>
    trimmedGeometry(geometry, { x: 0, y, z: 0 }, new Vector3(...normal)) as BufferGeometry;
  // The first plane only touches the top and cuts nothing off; the second would leave 3 of 40 mm.
  expect([trim(20, [0, 7, 0]), trim(-17, [0, 7, 0])]).toEqual([undefined, undefined]);
  const flat = trim(10, [0, 7, 0]);
  expect(isClosed(asMesh(flat))).toBe(true);
  // What lies on the side of the normal goes, leaving 40 · 40 · 30. The normal need not have
  // length 1.
  expect(volume(asMesh(flat))).toBeCloseTo(48_000, 0);
  // A slanted cut through the middle takes half, and stays within the cube.
  const slanted = trim(0, [1, 2, 0.5]);
  expect(isClosed(asMesh(slanted))).toBe(true);
  expect(volume(asMesh(slanted))).toBeCloseTo(32_000, 0);
  // The plane x + 2y + 0.5z = 0 is highest at x = z = −20, where y = 15, so the height is 35.
  expect(slanted.boundingBox?.getSize(new Vector3()).toArray()).toEqual(
    [40, 35, 40].map((side) => expect.closeTo(side, 3)),
  );
});

test("a trim through two arms closes each of them", () => {
  const u = [box(10, 40, 10), box(10, 40, 10), box(30, 10, 10)];
  const shift = [-20, 20, 0];
  const verts = u.flatMap(({ verts }, i) => verts.map(([x, y, z]): Vec3 => [x + shift[i]!, y, z]));
  // Each box brings 8 vertices, so the corners of box `i` move up by 8 · i.
  const faces = u.flatMap(({ faces }, i) => faces.map((face) => face.map((corner) => corner + 8 * i)));
  const { geometry } = sculpture(new PolyMesh(verts, faces));
  const rest = asMesh(trimmedGeometry(geometry, { x: 0, y: 10, z: 0 }, new Vector3(0.2, 1, 0.1))!);
  expect(isClosed(rest)).toBe(true);
  // The slanted plane cuts the arms at mean heights of 14 and 6, leaving 3400 and 2600, together 2
  // · 3000. The crossbar stays below it and keeps its 3000.
  expect(volume(rest)).toBeCloseTo(2 * 3000 + 3000, -1);
});

test.each(KINDS)("%s works on a cut and beside it", (kind) => {
  const whole = sculpture(box(40, 40, 40));
  const geometry = trimmedGeometry(whole.geometry, { x: 0, y: 10, z: 0 }, new Vector3(0, 1, 0))!;
  // The state has to belong to the trimmed geometry; the one in `whole` was built for the uncut
  // box.
  const state = createSculptBrushState(geometry);
  const options = { kind, radius: 6, strength: 0.5 };
  const right = { x: 1, y: 0, z: 0 };
  // A little under the surface, so that flattening has something to do.
  expect(applySculptBrush(geometry, state, { x: 15, y: 9.5, z: 0 }, UP, options)).toBe(true);
  // The centre is 3 mm below the cut, so a radius of 6 reaches across its edge.
  expect(applySculptBrush(geometry, state, { x: 19.5, y: 7, z: 0 }, right, options)).toBe(true);
});

test("after an undo the wall is measured anew", () => {
  const { geometry, state, position } = sculpture(box(40, 40, 40));
  const before = position.slice();
  const limit = () => state.inwardLimit({ x: 0, y: -20, z: 0 }, { x: 0, y: -1, z: 0 });
  const whole = limit();
  // Pressing the top down to y = 10 behind the brushes' back thins the wall from 40 to 30 mm.
  // Normals and bounds are stale until the refresh.
  for (let i = 1; i < position.length; i += 3) position[i] = Math.min(position[i]!, 10);
  refreshSculptGeometry(geometry);
  expect(limit()).toBeLessThan(whole - 1);
  position.set(before);
  refreshSculptGeometry(geometry);
  expect(limit()).toBe(whole);
});
