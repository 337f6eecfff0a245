/*
 * Checks the recipe steps as plain records, without running a kernel. The first tests compare
 * single steps with numbers worked out by hand: the hole tool, the rounding limit and the face
 * colours carried over to a new solid. The last group repeats the wrapping that each recomputation
 * adds and follows one point through all the moves, so a merged recipe is judged by where it puts
 * the shape and not by how it is written.
 */
import { describe, expect, test } from "vitest";
import { add, turned } from "../../core/geometry/vectors.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import { placedRecipe, validRecipe } from "../../core/model/cad-schema.ts";
import type { CadEdge, CadResult, RecipeNode, Vec3 } from "../../core/model/types.ts";
import { box, placed, rod, union } from "../recipe-samples.ts";
import { edgeLimit, holeTool, nextBody, withinLimits } from "./exact-steps.ts";

test("a hole reaches through the part, or down to its depth and a hair above the surface", () => {
  expect(holeTool(40, { x: 1, z: 2, diameter: 8 })).toEqual(placed(rod(8, 42), [1, 0, 2]));
  // 999 + 2 is over the longest cylinder of 1000, so two of them are shifted by 2 each way.
  // Together they span 1004, from -502 to 502.
  const halves = union(placed(rod(8, 1000), [1, -2, 2]), placed(rod(8, 1000), [1, 2, 2]));
  expect(holeTool(999, { x: 1, z: 2, diameter: 8 })).toEqual(halves);
  const blind = holeTool(40, { x: 0, z: 0, diameter: 8, depth: 5, top: 20 });
  // The length is 40 / 2 - 20 + 5 + 0.01 = 5.01, and the centre lies at 20 - 5 + 5.01 / 2 =
  // 17.505, so the tool ends at 20.01.
  expect(blind).toMatchObject({ source: { size: [8, 5.01, 8] } });
  expect((blind as { pos: Vec3 }).pos[1]).toBeCloseTo(17.505, 9);
});

test("only the rounding of one edge of a plain box has a limit: the shorter side beside it", () => {
  const edge: CadEdge = {
    index: 0,
    id: 1,
    type: "LINE",
    start: [-5, 10, 15],
    mid: [0, 10, 15],
    end: [5, 10, 15],
    length: 10,
  };
  // The edge runs along the first axis, so the sides of 20 and 30 meet there.
  expect(edgeLimit(box(10, 20, 30), [edge])).toBe(20);
  expect(edgeLimit(box(10, 20, 30), [edge, edge])).toBeUndefined();
  expect(edgeLimit(rod(8, 42), [edge])).toBeUndefined();
});

test("an exact step changes the shape of a part and nothing else", () => {
  const own = { hidden: true, locked: true, mirrorX: true, material: { metalness: 1 } } as const;
  const faceColors = { "c:1": "#ff0000", "c:2": "#00ff00", "m:0": "#0000ff" };
  const result = { root: box(10, 20, 30), origin: [0, 5, 0], size: [10, 20, 30] } as unknown as CadResult;
  // The first face was split, the second one is gone, and a new one lies between them.
  const next = nextBody(sampleBody({ ...own, faceColors }), { ...result, earlierFaces: [1, undefined, 0, 1] });
  // The list gives the earlier number for each new face. New faces 0 and 3 come from the red face
  // 1, new face 2 from the unpainted face 0, and green has no face left.
  expect(next).toMatchObject({ ...own, type: "cad", faceColors: { "c:0": "#ff0000", "c:3": "#ff0000" } });
});

describe("a part that is recomputed again and again", () => {
  /** Where a point of the innermost shape stands. */
  const pointOf = (node: RecipeNode, point: Vec3): Vec3 => {
    // The innermost shape is reached first and the moves are applied on the way out, each turning
    // before it shifts.
    if (!("source" in node)) return point;
    const inner = pointOf(node.source, point);
    return node.kind === "transform" ? add(turned(inner, node.rot), node.pos) : inner;
  };

  test("never grows over the limits of a recipe, and stays where it is", () => {
    const pos: Vec3 = [12, 20, -7];
    const rot: Vec3 = [30, 45, 90];
    let root: RecipeNode = placed(box(40, 40, 40), [3, 0, 0], rot);
    const corner = pointOf(root, [20, 20, 20]);
    // Each round adds a move and its opposite, so the corner must not drift, however often the
    // moves are merged.
    for (let i = 0; i < 200; i++) {
      const request = withinLimits(placedRecipe({ pos, rot: [0, 0, 0] }, root));
      root = placed(request, [-12, -20, 7]);
      expect(validRecipe(root)).toBe(true);
    }
    for (const [axis, at] of pointOf(root, [20, 20, 20]).entries()) expect(at).toBeCloseTo(corner[axis]!, 9);
  });

  test("keeps turns about different axes when they are merged", () => {
    const turns: Vec3[] = [
      [90, 0, 0],
      [20, 90, 10],
      [0, -35, 120],
    ];
    let root = box(40, 40, 40);
    // Turns about different axes depend on their order, so adding up the angles would fail here.
    for (let i = 0; i < 90; i++) root = placed(root, [1, 0, 0], turns[i % 3]);
    const merged = withinLimits(root);
    expect(merged).toMatchObject({ source: { kind: "primitive" } });
    const [now, before] = [pointOf(merged, [20, 5, 1]), pointOf(root, [20, 5, 1])];
    for (const [axis, at] of now.entries()) expect(at).toBeCloseTo(before[axis]!, 6);
  });
});
