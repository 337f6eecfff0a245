/*
 * Puts the mesh edits through random rows and through cases worked out by hand. Most cases build a
 * small solid, edit it in place and then ask two things: whether it is still closed, and whether
 * its volume is what geometry predicts. Refused edits are held to a further rule, that the mesh is
 * left exactly as it was, for which a clone taken beforehand serves as the measure. Faces and
 * edges are often chosen by number, so these cases depend on the order in which the samples list
 * their vertices and faces.
 */
import { expect, test } from "vitest";
import { Refusal } from "../model/refusal.ts";
import type { Vec3 } from "../model/types.ts";
import {
  bevelEdges,
  deleteFaces,
  type EdgeKey,
  edgeMap,
  extrudeFaces,
  fromTriangles,
  insetFaces,
  isClosed,
  loopCut,
  PolyMesh,
  subdivide,
  transformVerts,
  turnMirrored,
  volume,
} from "./mesh-ops.ts";
import { box, type Dice, dice, looseTriangles, pick, sphere, trapezohedron } from "./mesh-samples.ts";
import { type Edge, faceCenter, faceNormal } from "./poly-mesh.ts";
import { cross, dot, length, subtract } from "./vectors.ts";

/** The edges of the mesh that lie in the plane of one coordinate. */
function edgesWhere(mesh: PolyMesh, axis: 0 | 1 | 2, value: number): EdgeKey[] {
  // Compared exactly, so it only finds vertices whose coordinate has not been rounded on the way.
  const lies = (vertex: number) => mesh.verts[vertex]![axis] === value;
  return [...edgeMap(mesh)].filter(([, { a, b }]) => lies(a) && lies(b)).map(([key]) => key);
}

const edgesAt = (mesh: PolyMesh, vertex: number): EdgeKey[] =>
  [...edgeMap(mesh)].filter(([, { a, b }]) => a === vertex || b === vertex).map(([key]) => key);

const edgesAround = (mesh: PolyMesh, face: number): EdgeKey[] =>
  [...edgeMap(mesh)].filter(([, { faces }]) => faces.includes(face)).map(([key]) => key);

/** Whole steps, so that faces often come to lie on one another. */
const EDITS: [name: string, edit: (mesh: PolyMesh, roll: Dice) => unknown][] = [
  [
    "extrude",
    (mesh, roll) =>
      extrudeFaces(
        mesh,
        [0, 1, 2].slice(roll(3)).map(() => roll(mesh.faces.length)),
        roll(7) - 3,
      ),
  ],
  ["inset", (mesh, roll) => insetFaces(mesh, [roll(mesh.faces.length)], roll(10) / 10)],
  ["loop cut", (mesh, roll) => loopCut(mesh, pick(roll, [...edgeMap(mesh).keys()]))],
  ["bevel an edge", (mesh, roll) => bevelEdges(mesh, [pick(roll, [...edgeMap(mesh).keys()])], (roll(8) + 1) / 8)],
  ["bevel a corner", (mesh, roll) => bevelEdges(mesh, edgesAt(mesh, roll(mesh.verts.length)), (roll(8) + 1) / 8)],
  ["bevel a face", (mesh, roll) => bevelEdges(mesh, edgesAround(mesh, roll(mesh.faces.length)), (roll(8) + 1) / 8)],
  ["subdivide", (mesh) => (mesh.faces.length < 100 ? subdivide(mesh) : mesh)],
];
// Each seed picks a solid and sends it through five edits, each working on what the last one left.
// The edits include awkward input: the same face chosen twice, an extrusion by 0, an inset by 0.
test("a closed mesh stays closed through any row of edits, and a refused one changes nothing", () => {
  for (let seed = 0; seed < 250; seed++) {
    const roll = dice(seed);
    const mesh = pick(roll, [box(4, 5, 6), sphere(8, 5, 3), trapezohedron(4), trapezohedron(5)]);
    // Goes into the message of a failed check, so that the seed and the edits that led there can
    // be read off.
    const steps = [`seed ${seed}`];
    for (let step = 0; step < 5; step++) {
      const [name, edit] = pick(roll, EDITS);
      steps.push(name);
      const before = mesh.clone();
      try {
        edit(mesh, roll);
      } catch {
        // Any error counts as a refusal here, not just a Refusal; what matters is that nothing was
        // changed before it was thrown.
        expect(mesh, steps.join()).toEqual(before);
      }
      // Stands outside the `try`, so that a failure here is not caught as if the edit had been
      // refused.
      expect(isClosed(mesh), steps.join()).toBe(true);
    }
  }
});

/** A prism 10 mm high over an outline, given clockwise as seen from above, with its faces in pieces as files bring them. */
function prism(...outline: [x: number, z: number][]): PolyMesh {
  const count = outline.length;
  const verts = [0, 10].flatMap((y) => outline.map(([x, z]): Vec3 => [x, y, z]));
  // The lower ring has the numbers 0 to count − 1, the upper one starts at count. Walls and top
  // are reversed so that neighbours run along a shared edge in opposite directions: the bottom
  // goes from 0 to 1, the first wall from 1 to 0. Otherwise the faces would not all look outwards.
  const walls = outline.map((_, i) => [i, (i + 1) % count, count + ((i + 1) % count), count + i].reverse());
  const ends = [[...outline.keys()], outline.map((_, i) => count + i).reverse()];
  // Only pairs of triangles are joined again. A square end comes back as one quad, but one with
  // six corners consists of four triangles and stays in at least two pieces.
  return fromTriangles(looseTriangles(new PolyMesh(verts, [...walls, ...ends])));
}

/**
 * Welds the corners anew by their place. A mesh that is closed by its vertex numbers alone, with
 * separate vertices on one spot, may no longer be closed afterwards.
 */
const reopened = (mesh: PolyMesh) => fromTriangles(looseTriangles(mesh));

test.each([
  ["a box", prism([0, 0], [20, 0], [20, 20], [0, 20])],
  ["an angle", prism([0, 0], [20, 0], [20, 10], [10, 10], [10, 20], [0, 20])],
  ["a channel", prism([0, 0], [30, 0], [30, 20], [20, 20], [20, 10], [10, 10], [10, 20], [0, 20])],
])(
  "a chamfer takes its wedge off any edge of %s, fills that of an inner one, and leaves a closed part for the next",
  (_, part) => {
    /** Of a chamfer 1 mm wide. Beside an inner corner it may end with a mitre. */
    const wedgeOf = (mesh: PolyMesh, { a, b, faces: [left, right] }: Edge) => {
      const [n, m] = [left!, right!].map((face) => faceNormal(mesh, face)) as [Vec3, Vec3];
      // Vertex a lies in the plane of the left face. If the middle of the right face lies in front
      // of that plane, the two enclose a hollow, which a chamfer fills. The small threshold keeps
      // flat neighbours out.
      const isInner = dot(n, subtract(faceCenter(mesh, right!), mesh.verts[a]!)) > 1e-6;
      // The cross-section is a triangle with two sides of 1 mm, whose area is half the sine of the
      // angle between them. A right-angled outer edge of 10 mm gives −5 mm³, an inner one +5, and
      // an edge within a flat side 0.
      return (length(subtract(mesh.verts[a]!, mesh.verts[b]!)) * length(cross(n, m)) * (isInner ? 1 : -1)) / 2;
    };
    const chamfered = (from: PolyMesh, [key, edge]: [EdgeKey, Edge]) => {
      const mesh = bevelEdges(from.clone(), [key], 1);
      expect([mesh, reopened(mesh)].map(isClosed)).toEqual([true, true]);
      return { mesh, off: volume(mesh) - volume(from) - wedgeOf(from, edge) };
    };
    // Edges between the pieces of a flat side take part too: their wedge is 0, so chamfering them
    // must hardly change the volume.
    for (const edge of edgeMap(part)) expect(Math.abs(chamfered(part, edge).off)).toBeLessThan(0.34);
    for (let seed = 0; seed < 40; seed++) {
      const roll = dice(seed);
      let mesh = part;
      for (let step = 0; step < 4; step++) {
        // Leaves out flat and very short edges; a right-angled one has to be longer than 2 mm to
        // be picked.
        const sharp = [...edgeMap(mesh)].filter(([, edge]) => Math.abs(wedgeOf(mesh, edge)) > 1);
        const edge = pick(roll, sharp);
        const next = unlessRefused(() => chamfered(mesh, edge));
        if (!next) break;
        // Wider than the limit for a fresh part, since these chamfers may also end at earlier
        // ones.
        expect(Math.abs(next.off), `seed ${seed}`).toBeLessThan(1);
        mesh = next.mesh;
      }
    }
  },
);

test("the rim of a wall is chamfered where the flat sides beside it lie in pieces", () => {
  const part = prism([0, 0], [20, 0], [20, 10], [10, 10], [10, 20], [0, 20]);
  // The wall at x = 20 is a square of 10 × 10 mm. Chamfering its rim shrinks the outer face to 8 ×
  // 8, hence the 100 and 64 below, with 80 as the root of their product.
  const mesh = bevelEdges(part.clone(), edgesWhere(part, 0, 20), 1);
  expect(isClosed(mesh)).toBe(true);
  // A frustum 1 mm high is left of the wall's last millimetre.
  expect(volume(part) - volume(mesh)).toBeCloseTo(100 - (100 + 64 + 80) / 3, 5);
});

function unlessRefused<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch (thrown) {
    // Only a Refusal may end a row of chamfers early; any other error is a failure of the test.
    if (thrown instanceof Refusal) return undefined;
    throw thrown;
  }
}

/** A box 10 mm wide, its top at y = 5; vertex 7 is a corner up there, and face 3 the top. */
test.each<[name: string, edit: (mesh: PolyMesh) => unknown, verts: number, faces: number, volume: number]>([
  ["extrude the top by 5", (mesh) => extrudeFaces(mesh, [3], 5), 12, 10, 1500],
  ["extrude the top by −5", (mesh) => extrudeFaces(mesh, [3], -5), 12, 10, 500],
  ["extrude every face", (mesh) => extrudeFaces(mesh, [0, 1, 2, 3, 4, 5], 5), 16, 6, 1000],
  ["inset the top", (mesh) => insetFaces(mesh, [3], 2), 12, 10, 1000],
  ["cut around it", (mesh) => loopCut(mesh, "0_1"), 12, 10, 1000],
  ["bevel one edge", (mesh) => bevelEdges(mesh, ["6_7"], 1), 10, 7, 995],
  ["bevel the rim of the top", (mesh) => bevelEdges(mesh, edgesWhere(mesh, 1, 5), 1), 12, 10, 900 + 244 / 3],
  ["bevel a corner", (mesh) => bevelEdges(mesh, edgesAt(mesh, 7), 1), 13, 10, 986.5 - 5 / 6],
])("%s of a box", (_, edit, verts, faces, expected) => {
  const mesh = box(10, 10, 10);
  edit(mesh);
  expect([mesh.verts.length, mesh.faces.length]).toEqual([verts, faces]);
  expect(isClosed(mesh)).toBe(true);
  // A chamfered edge costs 10 × ½ = 5 mm³. The three edges at a corner would cost 15, but their
  // wedges overlap there, so 14⅓ goes. Extruding every face builds no walls: the volume stays at
  // 1000, and the 8 old vertices remain in the list unused, which makes 16.
  expect(volume(mesh)).toBeCloseTo(expected, 9);
});

test("faces that touch in one corner are lifted each for itself", () => {
  const mesh = subdivide(box(10, 10, 10));
  // Around the middle of the top lie four quads; two of them face each other.
  const center = mesh.verts.findIndex(([x, y, z]) => Math.abs(x) + Math.abs(z) < 1e-9 && y > 0);
  const [first, ...others] = [...mesh.faces.keys()].filter((face) => mesh.faces[face]!.includes(center));
  // Neighbours around the middle share two vertices with the first quad, the opposite one only the
  // middle itself.
  const opposite = others.find(
    (face) => mesh.faces[face]!.filter((v) => mesh.faces[first!]!.includes(v)).length === 1,
  )!;
  const before = volume(mesh);
  extrudeFaces(mesh, [first!, opposite], 3);
  expect(isClosed(mesh)).toBe(true);
  expect(volume(mesh)).toBeGreaterThan(before + 10);
});

test("a solid that is mirrored as a whole keeps its outside", () => {
  const mesh = box(2, 3, 4);
  const all = new Set(mesh.verts.keys());
  const mirror = ([x, y, z]: Vec3): Vec3 => [-x, y, z];
  transformVerts(mesh, all, mirror);
  // Moving the vertices alone turns the solid inside out: 2 × 3 × 4 = 24, with the sign reversed.
  // turnMirrored comes afterwards, with the same vertices and the same mapping, and turns the
  // faces round.
  expect(volume(mesh)).toBeCloseTo(-24);
  turnMirrored(mesh, all, mirror);
  expect([isClosed(mesh), volume(mesh)]).toEqual([true, expect.closeTo(24)]);
});

test("with symmetry, a whole solid turns as one body", () => {
  const ball = sphere(16, 9, 10);
  const before = volume(ball);
  // A pure rotation about y, as 0.8² + 0.6² = 1, so it keeps the volume. Mirroring one half's
  // movement onto the other would distort the ball instead.
  const turn = ([x, y, z]: Vec3): Vec3 => [0.8 * x + 0.6 * z, y, 0.8 * z - 0.6 * x];
  transformVerts(ball, ball.verts.keys(), turn, true);
  expect(volume(ball)).toBeCloseTo(before);
});

const openBox = () => deleteFaces(box(), [0]);
const pyramid = () => sphere(4, 2);
const grid = () => subdivide(box());

test.each<[message: string, mesh: PolyMesh, edit: (mesh: PolyMesh) => unknown]>([
  ["Hrana neexistuje.", box(), (mesh) => loopCut(mesh, "0_7")],
  ["Smyčkový řez potřebuje čtyřúhelníky vedle vybrané hrany.", pyramid(), (mesh) => loopCut(mesh, "0_1")],
  ["Šířka zkosení musí být větší než 0.", box(), (mesh) => bevelEdges(mesh, ["0_1"], Number.NaN)],
  ["Vybraná hrana neexistuje.", box(), (mesh) => bevelEdges(mesh, ["0_1", "0_7"], 1)],
  [
    "Zkosit jde jen hranu mezi dvěma plochami (ne okraj otevřené sítě).",
    openBox(),
    (mesh) => bevelEdges(mesh, edgeMap(mesh).keys(), 1),
  ],
  [
    "Tuto kombinaci hran zatím zkosit neumím. Vyber celé obvody nebo samostatné hrany.",
    grid(),
    // Two neighbouring edges of the four that meet in the middle of a side.
    (mesh) => bevelEdges(mesh, edgesAt(mesh, 8).slice(0, 2), 0.1),
  ],
])("%s", (message, mesh, edit) => {
  const before = mesh.clone();
  expect(() => edit(mesh)).toThrow(message);
  // Holds the edits to making their checks before the first change.
  expect(mesh).toEqual(before);
});

test("with symmetry, the other half follows and the middle stays in the middle", () => {
  const verts = [
    [3, 0, 0],
    [-3, 0, 0],
    [0.00005, 1, 0],
    [5, 5, 5],
  ] as const;
  const move = ([x, y, z]: readonly [number, number, number]) => [x + 1, y + 2, z] as const;
  const moved = (chosen: number[], symmetric?: boolean) => {
    const mesh = new PolyMesh([...verts]);
    transformVerts(mesh, chosen, move, symmetric);
    return mesh.verts;
  };
  // Vertex 1 mirrors vertex 0 and follows it to −4. Vertex 2 is near enough to the middle to be
  // put at exactly 0, and though it is named twice it moves once, to y = 3 and not 5. The last
  // vertex has no partner and stays.
  expect(moved([0, 2, 2], true)).toEqual([[4, 2, 0], [-4, 2, 0], [0, 3, 0], verts[3]]);
  // With both partners chosen, each makes the move itself: −3 + 1 = −2, not the mirrored −4.
  expect(moved([0, 1], true)).toEqual([[4, 2, 0], [-2, 2, 0], verts[2], verts[3]]);
  expect(moved([0])).toEqual([[4, 2, 0], ...verts.slice(1)]);
});
