import { expect, test } from "vitest";
import type { RecipeNode, Vec2, Vec3 } from "../../core/model/types.ts";
import { box, cut, faceTowards, placed, rectangle, rod, union } from "../recipe-samples.ts";
import { analyzeRecipe, recipeVolume, stepFile } from "./recipe-analyze.ts";
import { loadKernel } from "./sample-kernel.ts";
import { importStepMeshes } from "./step-import.ts";

const oc = await loadKernel();

test("a normalised result is centred, and its recipe holds the move", () => {
  const centred = analyzeRecipe(oc, box(10, 20, 30), { normalizeResult: true });
  expect(centred).toMatchObject({ origin: [0, 0, 0], root: box(10, 20, 30) });

  const aside = placed(box(10, 20, 30), [5, 0, 0]);
  const { origin, root, mesh } = analyzeRecipe(oc, aside, { normalizeResult: true });
  expect(origin).toEqual([5, 0, 0]);
  expect(root).toEqual(placed(aside, [-5, 0, 0]));
  expect(Math.max(...mesh.vertices.filter((_, index) => index % 3 === 0))).toBe(5);
  expect(analyzeRecipe(oc, aside)).toMatchObject({ origin: [0, 0, 0], root: aside });
});

test("a ball is as large as what is left of it, and a dent makes no part larger", () => {
  const ball: RecipeNode = { kind: "primitive", type: "sphere", size: [40, 40, 40] };
  const sizeOf = (recipe: RecipeNode) => analyzeRecipe(oc, recipe, { normalizeResult: true }).size;
  expect(sizeOf(cut(ball, placed(box(50, 50, 50), [0, 35, 0])))).toEqual(
    [40, 30, 40].map((side) => expect.closeTo(side)),
  );
  expect(sizeOf(cut(box(80, 20, 60), placed(ball, [0, 25, 0])))).toEqual([80, 20, 60]);
  expect(sizeOf(cut(box(80, 60, 60), placed(ball, [0, 29, 0])))).toEqual([80, 60, 60]);
});

test("a face keeps its number, and so its colour, whatever size the shape gets", () => {
  const holes = [{ x: 5, z: 3, diameter: 4 }];
  const faces = (shape: object, size: Vec3) =>
    analyzeRecipe(oc, { kind: "primitive", size, ...shape } as RecipeNode).faces.map(({ type, normal }) =>
      normal ? normal.map(Math.round).join() : type === "PLANE",
    );
  for (const shape of [{ type: "box" }, { type: "box", holes }, { type: "cylinder" }, { type: "cone" }]) {
    expect(faces(shape, [80, 5, 30])).toEqual(faces(shape, [40, 40, 40]));
  }
});

test("only a normalised result must fit a project", () => {
  const long = placed(box(1000, 1, 1), [0, 0, 0], [0, 45, 45]);
  const far = union(placed(box(1000, 1, 1), [499, 0, 0]), placed(box(1000, 1, 1), [-499, 0, 0]));
  expect(analyzeRecipe(oc, long, { normalizeResult: true }).size[0]).toBeLessThan(1000);
  expect(analyzeRecipe(oc, far).size[0]).toBeCloseTo(1998, 6);
  expect(() => analyzeRecipe(oc, far, { normalizeResult: true })).toThrow("Výsledek překračuje rozměry");
});

test("a history without room for one more step is refused only where it needs one", () => {
  let recipe: RecipeNode = box(10, 10, 10);
  for (let depth = 1; depth <= 79; depth++) recipe = placed(recipe, [0, 0, 0]);
  expect(analyzeRecipe(oc, placed(recipe, [0, 0, 0]), { normalizeResult: true }).volume).toBeCloseTo(1000, 6);
  expect(() => analyzeRecipe(oc, placed(recipe, [1, 0, 0]), { normalizeResult: true })).toThrow(
    "Historie operací je příliš dlouhá pro tento díl.",
  );
});

test("every face and edge is listed once and linked with its own triangles and lines", () => {
  const { faces, edges, mesh, edgeMesh } = analyzeRecipe(oc, cut(box(20, 20, 20), rod(8, 30)));
  expect(faces.map(({ type }) => type).sort()).toEqual(["CYLINDRE", ...Array(6).fill("PLANE")]);
  expect(mesh.faceGroups.map(({ faceId }) => faceId).sort()).toEqual(faces.map(({ id }) => id).sort());
  expect(mesh.faceGroups.reduce((sum, { count }) => sum + count, 0)).toBe(mesh.triangles.length);
  expect(mesh.normals).toHaveLength(mesh.vertices.length);
  expect(edges).toHaveLength(15);
  expect(edgeMesh.edgeGroups.map(({ edgeId }) => edgeId).sort()).toEqual(edges.map(({ id }) => id).sort());
  expect(edgeMesh.edgeGroups.reduce((sum, { count }) => sum + count, 0) * 3).toBe(edgeMesh.lines.length);

  const pipe = faces.find(({ type }) => type === "CYLINDRE");
  expect(pipe).not.toHaveProperty("normal");
  const top = faces.find(({ normal }) => normal?.[1] === 1);
  expect(top?.center).toEqual([0, 10, 0].map((at) => expect.closeTo(at, 9)));
  expect([top?.u, top?.v]).toEqual([
    [1, 0, 0],
    [0, 0, -1],
  ]);
});

test("the same recipe gives the same faces and edges in the same order", () => {
  const recipe = cut(box(20, 20, 20), placed(rod(8, 30), [2, 0, 0]));
  const described = () => {
    const { faces, edges } = analyzeRecipe(oc, recipe);
    return [...faces, ...edges].map(({ id, ...entry }) => entry);
  };
  expect(described()).toEqual(described());
});

test("references of one result fit the next step of the history", () => {
  const base = cut(placed(box(20, 20, 20), [3, 4, 5], [0, 30, 0]), rod(4, 60));
  const result = analyzeRecipe(oc, base, { normalizeResult: true });
  const face = faceTowards(result, [0, 1, 0]);
  const boss: RecipeNode = {
    kind: "feature",
    source: result.root,
    face,
    mode: "add",
    profile: "circle",
    width: 4,
    depth: 4,
    height: 6,
    u: 5,
    v: 0,
  };
  const raised = analyzeRecipe(oc, boss, { normalizeResult: true });
  expect(raised.size[1]).toBeCloseTo(26, 6);
  const rim = raised.edges.filter(({ type, mid }) => type === "CIRCLE" && mid[1] === 13);
  const rounded = analyzeRecipe(oc, { kind: "fillet", source: raised.root, radius: 1, edges: rim });
  expect(rounded.faces.map(({ type }) => type)).toContain("TORUS");
});

test("the volume of two parts together may be that of separate solids", () => {
  const apart = union(box(10, 10, 10), placed(box(10, 10, 10), [20, 0, 0]));
  expect(recipeVolume(oc, apart)).toBeCloseTo(2000, 6);
  const overlapping = union(box(10, 10, 10), placed(box(10, 10, 10), [4, 0, 0]));
  expect(recipeVolume(oc, overlapping)).toBeCloseTo(1400, 6);
});

test("a part leaves as a STEP file and comes back as a mesh of the same size", async () => {
  const part = placed(cut(box(20, 10, 20), rod(8, 30)), [100, 0, 0]);
  const file = stepFile(oc, part);
  expect(file.type).toBe("application/step");
  const bytes = new Uint8Array(await file.arrayBuffer());
  const { parts, totalTriangles, rawMin, rawMax, rawSize, leftOut } = importStepMeshes(oc, bytes);
  expect(parts).toHaveLength(1);
  expect(leftOut).toBe(0);
  expect(parts[0]).toMatchObject({ triangles: totalTriangles, min: rawMin, max: rawMax });
  expect(parts[0]?.positions).toHaveLength(totalTriangles * 9);
  expect(rawMin).toEqual([90, -5, -10].map((at) => expect.closeTo(at, 4)));
  expect(rawSize).toEqual([20, 10, 20].map((length) => expect.closeTo(length, 4)));
});

test("a STEP file of many solids gives the first 32 and says how many are missing", async () => {
  const bar = box(400, 5, 5);
  const slots = Array.from({ length: 39 }, (_, index) =>
    rectangle(1, 9).map(([u, v]): Vec2 => [u + (index - 19) * 10, v]),
  );
  const face = { center: [0, 2.5, 0], normal: [0, 1, 0] } as const;
  const shape = { width: 1, depth: 1, height: 6, u: 0, v: 0, text: "slots", loops: slots } as const;
  const pieces: RecipeNode = { kind: "feature", source: bar, face, mode: "cut", profile: "text", ...shape };
  const bytes = new Uint8Array(await stepFile(oc, pieces).arrayBuffer());
  const { parts, leftOut } = importStepMeshes(oc, bytes);
  expect([parts.length, leftOut]).toEqual([32, 8]);
});
