/*
 * Checks the history and the selection of an edited mesh on boxes whose volume and face count are
 * known beforehand. Operations go through `run`, so each is one step to undo, while selecting and
 * changing the mode are none. The expected numbers can be worked out by hand from the sides of the
 * box.
 */
import { expect, test } from "vitest";
import { compact, extrudeFaces, faceNormal, isClosed, volume } from "../../core/geometry/mesh-ops.ts";
import { box } from "../../core/geometry/mesh-samples.ts";
import { EditedMesh, MAX_STEPS } from "./edited-mesh.ts";
import { holdVertices } from "./held-vertices.ts";
import { OPERATIONS } from "./operations.ts";

const cube = (mode: "vert" | "edge" | "face" = "face") => new EditedMesh(box(10, 10, 10), mode);
const AMOUNTS = { amount: 5, bevelWidth: 1 };

test("steps are undone and redone with their selection; a refused one changes nothing, not even what can be redone", () => {
  const edited = cube();
  edited.select({ selection: [0] });
  edited.run((state) => OPERATIONS.extrude.act(state, AMOUNTS));
  edited.run((state) => OPERATIONS.subdivide.act(state));
  expect([...edited.selection]).toEqual([]);

  edited.undo();
  // The cube's 1000 and a face of 10 by 10 raised by 5: 1000 + 500.
  expect(volume(edited.mesh)).toBeCloseTo(1500);
  expect([...edited.selection]).toEqual([0]);
  edited.redo();
  edited.undo();
  edited.undo();
  expect(volume(edited.mesh)).toBeCloseTo(1000);

  const refused = () =>
    edited.run(({ mesh }) => {
      // The mesh is changed before the error, so only the copy made at the checkpoint can bring
      // back volume and faces.
      extrudeFaces(mesh, [1], 3);
      throw new Error("Ne.");
    });
  expect(refused).toThrow("Ne.");
  expect([volume(edited.mesh), edited.mesh.faces.length, edited.canUndo, edited.canRedo]).toEqual([
    1000,
    6,
    false,
    true,
  ]);
});

test("a face that was inset is pulled up straight, with symmetry too", () => {
  const edited = new EditedMesh(box(40, 40, 40), "face");
  const top = edited.mesh.faces.findIndex((_, face) => faceNormal(edited.mesh, face)[1] > 0.9);
  edited.select({ selection: [top] });
  edited.run((state) => OPERATIONS.inset.act(state, { ...AMOUNTS, amount: 5 }));
  // Raised by 0, the face gets walls without height; moving its vertices then stretches them.
  edited.run(({ mesh, selection }) => ({ selection: extrudeFaces(mesh, [...selection].map(Number), 0) }));
  compact(edited.mesh);
  const held = holdVertices(edited);
  held.move(([x, y, z]) => [x, y + 10, z], true);
  held.settle();
  // The inner face is half as wide as the outer one.
  expect(volume(edited.mesh)).toBeCloseTo(40 ** 3 + 20 * 20 * 10);
});

test("the way back is bounded, and so is the mesh", () => {
  const edited = cube();
  for (let i = 0; i < MAX_STEPS + 5; i++) edited.run(({ mesh }) => ({ selection: extrudeFaces(mesh, [0], 1) }));
  let steps = 0;
  for (; edited.canUndo; steps++) edited.undo();
  expect(steps).toBe(MAX_STEPS);

  const grow = () => edited.run(({ mesh }) => void mesh.faces.push(...Array.from({ length: 24_000 }, () => [0, 1, 2])));
  expect(grow).toThrow("Síť by měla víc než 24000 ploch.");
});

test("another kind of selection covers the same vertices", () => {
  const edited = cube();
  edited.select({ selection: [0, 2] });
  edited.setMode("edge");
  // Two neighbouring faces share an edge and its two ends: 4 + 4 - 1 edges, and below 4 + 4 - 2
  // vertices.
  expect(edited.selection.size).toBe(7);
  edited.setMode("vert");
  expect(edited.selection.size).toBe(6);
  // Tapping a selected vertex takes it out; the five that are left can hold one whole face at
  // most.
  edited.tap([...edited.selection][0], true);
  edited.setMode("face");
  expect(edited.selection.size).toBeLessThan(2);
  edited.tap(undefined, true);
  edited.tap(3, false);
  expect([...edited.selection]).toEqual([3]);
  edited.tap(undefined, false);
  edited.setMode("vert");
  expect(edited.selection.size).toBe(0);
});

test("faces are inset by a tenth of the amount, and their outline is bevelled", () => {
  const innerWidth = (amount: number) => {
    const edited = cube();
    edited.select({ selection: [0] });
    edited.run((state) => OPERATIONS.inset.act(state, { ...AMOUNTS, amount }));
    const xs = edited.mesh.faces[0]!.map((corner) => edited.mesh.verts[corner]![0]);
    return Math.max(...xs) - Math.min(...xs);
  };
  // The share is a tenth of the amount without its sign: 5 leaves 10 · (1 - 0.5) = 5. The widths
  // show bounds of 0.01 and 0.95, as 0.05 gives 9.9 rather than 9.95 and 12 gives 0.5, while 0
  // counts like 3.
  for (const [amount, width] of [
    [5, 5],
    [-5, 5],
    [0, 7],
    [12, 0.5],
    [0.05, 9.9],
  ] as const) {
    expect(innerWidth(amount)).toBeCloseTo(width);
  }

  const edited = cube();
  edited.select({ selection: [0] });
  edited.run((state) => OPERATIONS.bevel.act(state, AMOUNTS));
  // Four faces around the bevelled outline join the six, without a gap.
  expect([edited.mesh.faces.length, isClosed(edited.mesh)]).toEqual([10, true]);
  edited.selectAll();
  expect(() => edited.run((state) => OPERATIONS.bevel.act(state, AMOUNTS))).toThrow("Vybraná oblast nemá okraj");
});
