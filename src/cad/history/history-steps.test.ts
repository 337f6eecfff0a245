/*
 * Checks how a nested recipe is read as a list of steps and how those steps are changed, removed
 * or returned to. Most cases share one recipe, root, whose operations are wrapped in moves and
 * turns; these don't count as steps but have to survive each edit. Steps are addressed by the path
 * that historySteps gives them, and values by a path inside the step's node. The last tests cover
 * through holes, strange paths, base shapes that became too small and the renumbering of
 * expressions.
 */
import { expect, test } from "vitest";
import type { RecipeNode, Vec3 } from "../../core/model/types.ts";
import { box, cut, placed, rod } from "../recipe-samples.ts";
import english from "./history.en.json";
import {
  cutsThrough,
  historySteps,
  refuseFaultyBase,
  shiftBindings,
  upToStep,
  withoutStep,
  withValues,
} from "./history-steps.ts";
import { stepFields, stepLabel } from "./step-texts.ts";

const plate = box(60, 20, 10);
const drilled = (part: RecipeNode) => cut(part, placed(rod(8, 12), [5, 0, 0]));
const edge = { type: "LINE", start: [0, 0, 0], mid: [1, 0, 0], end: [2, 0, 0], length: 2 } as const;
const rounded = (source: RecipeNode): RecipeNode => ({ kind: "fillet", source, radius: 2.125, edges: [edge, edge] });

/** A plate that was stood up, drilled, moved and rounded. */
const root = placed(rounded(placed(drilled(placed(plate, [0, 0, 0], [0, 0, 90])), [0, 30, 0])), [0, -30, 0]);
/**
 * The base plate, step 0, is skipped here.
 */
const [, hole, rounding] = historySteps(root);

test("the steps run from the base shape to the last operation", () => {
  expect(historySteps(root).map(({ node }) => stepLabel(node))).toEqual([
    "Kvádr 60 × 20 × 10 mm",
    "Odečtení: válec 8 × 12 × 8 mm",
    "Zaoblení 2,13 mm · 2 hrany",
  ]);
  // The rod lies inside a move, so its size is found under right.source and its position under
  // right itself.
  expect(stepFields(hole!.node).map(([path]) => path)).toEqual([
    ...[0, 1, 2].map((axis) => `right.source.size.${axis}`),
    ...[0, 1, 2].map((axis) => `right.pos.${axis}`),
  ]);
});

test.each(["box", "cylinder", "sphere", "cone", "extrusion"] as const)(
  "a %s that is taken away has an English name",
  (type) => {
    const [, tool = ""] = stepLabel(cut(plate, { kind: "primitive", type, size: [1, 2, 3] })).split(": ");
    // The dictionary's keys are the Czech texts with {} in place of the numbers, so a tool without
    // an entry fails here.
    expect(Object.keys(english)).toContain(tool.replace("1 × 2 × 3", "{}"));
  },
);

test("a step is changed, deleted or returned to, and the part stays turned as it was", () => {
  const changed = withValues(root, hole!.path, { "right.source.size.0": 6 });
  expect(stepLabel(historySteps(changed)[1]!.node)).toBe("Odečtení: válec 6 × 12 × 8 mm");
  // Compared by identity: the change built another recipe and root still holds its own node.
  expect(historySteps(root)[1]!.node).toBe(hole!.node);

  const standing = placed(plate, [0, 0, 0], [0, 0, 90]);
  expect(withoutStep(root, hole!.path)).toEqual(placed(rounded(placed(standing, [0, 30, 0])), [0, -30, 0]));
  // The rounding goes, but both moves stay, including the one that came after it, so the part
  // keeps its place.
  expect(upToStep(root, hole!.path)).toEqual(placed(placed(drilled(standing), [0, 30, 0]), [0, -30, 0]));
  expect(upToStep(root, rounding!.path)).toEqual(root);
});

test("a hole is called through by the thickness of the part there, also when that was turned since", () => {
  const sketch = { kind: "feature", mode: "cut", profile: "circle", width: 8, depth: 8, u: 0, v: 0 } as const;
  // The face lies at y = 2.5 on a plate 5 thick, so a depth of 5 just reaches the far side and 4
  // leaves 1 mm standing.
  const hole = (height: number): RecipeNode => ({
    ...{ ...sketch, source: box(60, 5, 40), height },
    face: { center: [0, 2.5, 0], normal: [0, 1, 0] },
  });
  const isThrough = (root: RecipeNode, size: Vec3) => cutsThrough(root, historySteps(root)[1]!, size);
  expect([146, 5, 4].map((height) => isThrough(hole(height), [60, 5, 40]))).toEqual([true, true, false]);
  // After the quarter turn the thickness of 5 lies along x. Measured along y, against 60, a depth
  // of 6 would not pass for through.
  expect(isThrough(placed(hole(6), [0, 0, 0], [0, 0, 90]), [5, 60, 40])).toBe(true);
  expect(stepLabel(hole(146), true)).toBe("Díra Ø 8 mm, průchozí");
});

test("a path from a strange file reaches nothing but the step", () => {
  // Two paths aim at prototypes, one goes on beneath a number, and the last names a branch that a
  // rounding doesn't have.
  for (const path of ["__proto__.hidden", "constructor.prototype.hidden", "edges.length.x", "right.size.0"]) {
    expect(() => withValues(root, rounding!.path, { [path]: 1 })).toThrow("krok nemá hodnotu");
  }
  // A write that had reached Object.prototype would show up in this fresh object.
  expect("hidden" in {}).toBe(false);
});

test("a changed base shape is refused when it has no room for its through holes", () => {
  // The hole reaches from x = 9.5 to 14.5. A width of 30 ends at 15 and still holds it; a width of
  // 18 ends at 9.
  const drilled = (width: number) =>
    placed({ ...box(width, 20, 30), holes: [{ x: 12, z: 0, diameter: 5 }] } as RecipeNode, [0, 0, 0]);
  expect(() => refuseFaultyBase(drilled(40), drilled(30))).not.toThrow();
  expect(() => refuseFaultyBase(drilled(40), drilled(18))).toThrow("Díra musí zůstat uvnitř tělesa");
});

test("expressions stay with their steps", () => {
  const bindings = { "0|size.0": "a", "1|radius": "b", "2|radius": "c", "3|height": "d" };
  // The number before the bar is the step's. Deleting step 1 drops its binding and moves 2 and 3
  // down by one, while "upto" keeps steps 0 and 1 unchanged.
  expect(shiftBindings(bindings, 1, "delete")).toEqual({ "0|size.0": "a", "1|radius": "c", "2|height": "d" });
  expect(shiftBindings(bindings, 1, "upto")).toEqual({ "0|size.0": "a", "1|radius": "b" });
});
