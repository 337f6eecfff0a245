/*
 * Checks the mesh operations on shapes small enough to work out by hand. Most cases build a mesh,
 * run one operation and compare counts, coordinates or signed volume. Winding matters throughout:
 * it decides whether a surface counts as closed, which way a normal points and the sign of a
 * volume.
 */
import { expect, test } from "vitest";
import {
  compact,
  deleteFaces,
  edgeMap,
  faceNormal,
  fromTriangles,
  isClosed,
  MAX_FACES,
  mirrorPartners,
  PolyMesh,
  subdivide,
  triangulate,
  volume,
} from "./mesh-ops.ts";
import { box, looseTriangles } from "./mesh-samples.ts";

// Twelve triangles bring 36 loose corners; pairs in one plane must merge back into quads.
test("the loose triangles of a box weld into eight vertices and six quads", () => {
  const mesh = fromTriangles(looseTriangles(box()));
  expect(mesh.verts).toHaveLength(8);
  expect(mesh.faces.map((face) => face.length)).toEqual([4, 4, 4, 4, 4, 4]);
  expect(isClosed(mesh)).toBe(true);
  expect(volume(mesh)).toBeCloseTo(1, 12);
});

// The last two columns are the corners of each resulting face and the number of vertices. The
// needle's first two corners lie 1e-6 apart and weld, so two vertices remain and no face.
test.each([
  ["a flat square becomes one quad", [0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 0, 0, 1, 1, 0, 0, 1, 0], [4], 4],
  ["an arrowhead stays two triangles", [0, 0, 0, 2, 0, 0, 0.5, 0.5, 0, 0, 0, 0, 0.5, 0.5, 0, 0, 2, 0], [3, 3], 4],
  ["a fold stays two triangles", [0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 0, 0, 1, 1, 0, 0, 1, 0.1], [3, 3], 4],
  ["a needle is dropped, its vertices stay", [0, 0, 0, 1e-6, 0, 0, 1, 1, 0], [], 2],
])("%s", (_, positions, corners, verts) => {
  const mesh = fromTriangles(positions);
  expect(mesh.faces.map((face) => face.length)).toEqual(corners);
  expect(mesh.verts).toHaveLength(verts);
});

test("a surface is closed only while every edge has two faces that agree", () => {
  const whole = box();
  expect([...edgeMap(whole).values()].every((edge) => edge.faces.length === 2)).toBe(true);
  // Only face 0 is reversed, so its edges run the same way as those of its neighbours.
  const flipped = new PolyMesh(
    whole.verts,
    whole.faces.map((face, i) => (i ? face : face.toReversed())),
  );
  // A mesh without faces has no open edge and therefore counts as closed.
  expect([whole, flipped, deleteFaces(whole.clone(), [0]), new PolyMesh()].map(isClosed)).toEqual([
    true,
    false,
    false,
    true,
  ]);
  // With all faces reversed the neighbours agree again; only the sign of the volume tells.
  const inward = new PolyMesh(
    whole.verts,
    whole.faces.map((face) => face.toReversed()),
  );
  expect(volume(inward)).toBeCloseTo(-1, 12);
});

test("vertices are renumbered in the order of their first use", () => {
  const mesh = new PolyMesh(
    [
      [9, 9, 9],
      [0, 0, 0],
      [1, 0, 0],
      [0, 1, 0],
    ],
    [[3, 1, 2]],
  );
  // Face [3, 1, 2] makes old vertex 3 the new 0, and the unused vertex 0 drops out.
  expect(compact(mesh)).toEqual(
    new PolyMesh(
      [
        [0, 1, 0],
        [0, 0, 0],
        [1, 0, 0],
      ],
      [[0, 1, 2]],
    ),
  );
});

test("mirror partners face each other across X = 0", () => {
  const mesh = new PolyMesh([
    [3, 1, 2],
    [0, 5, 5],
    [-3, 1, 2],
    [4, 0, 0],
  ]);
  // A vertex on the plane is its own partner; -1 marks one without a counterpart.
  expect(mirrorPartners(mesh)).toEqual([2, 1, 0, -1]);
});

test("a dented face is cut into triangles that keep to it", () => {
  const outline = [
    [0, 0],
    [3, 0],
    [3, 1],
    [1, 1],
    [1, 3],
    [0, 3],
  ];
  // The first corner is never a lucky one to fan from for long.
  for (let turn = 0; turn < outline.length; turn++) {
    // Each turn starts the L-shaped outline at another corner. Negating y as z makes the face look
    // up along Y.
    const verts = outline.map((_, i) => outline[(i + turn) % outline.length]!).map(([x, y]) => [x!, 0, -y!] as const);
    const mesh = new PolyMesh([...verts], [[0, 1, 2, 3, 4, 5]]);
    const { indices, faceOfTriangle } = triangulate(mesh);
    expect(faceOfTriangle).toEqual([0, 0, 0, 0]);
    const areas = [0, 3, 6, 9].map((i) => {
      const [a, b, c] = indices.slice(i, i + 3).map((vertex) => verts[vertex]!) as [Point, Point, Point];
      // Half the Y part of the cross product: positive only for a triangle that faces up like the
      // whole.
      return ((b[2] - a[2]) * (c[0] - a[0]) - (b[0] - a[0]) * (c[2] - a[2])) / 2;
    });
    expect(Math.min(...areas)).toBeGreaterThan(0);
    expect(areas.reduce((a, b) => a + b)).toBeCloseTo(5, 12);
    expect(faceNormal(mesh, 0)).toEqual([0, 1, 0]);
  }
});
type Point = readonly [number, number, number];

// 8 corners, 12 edges and 6 faces give 26 vertices; each quad becomes four.
test("subdividing a box rounds it and keeps it closed", () => {
  const mesh = subdivide(box());
  expect([mesh.verts.length, mesh.faces.length]).toEqual([26, 24]);
  expect(isClosed(mesh)).toBe(true);
  expect(mesh.verts[0]).toEqual([-5 / 18, -5 / 18, -5 / 18].map((x) => expect.closeTo(x, 12)));
});

test("the corners of an open sheet round along its border", () => {
  const mesh = new PolyMesh(
    [
      [0, 0, 0],
      [8, 0, 0],
      [8, 8, 0],
      [0, 8, 0],
    ],
    [[0, 1, 2, 3]],
  );
  // Three quarters of the corner itself plus an eighth of each border neighbour: 8 / 8 = 1 on both
  // axes.
  expect(subdivide(mesh).verts[0]).toEqual([1, 1, 0]);
});

test("a mesh too large to subdivide stays as it was", () => {
  const { verts, faces } = box();
  // One quad more than a quarter of the limit, so four times as many would exceed it.
  const mesh = new PolyMesh(verts, Array(MAX_FACES / 4 + 1).fill(faces[0]));
  const before = mesh.clone();
  expect(() => subdivide(mesh)).toThrow("Vyhlazení by překročilo 24000 ploch.");
  expect(mesh).toEqual(before);
});
