import { expect, test } from "vitest";
import type { RecipeNode } from "../../core/model/types.ts";
import { analyzeRecipe } from "../kernel/recipe-analyze.ts";
import { loadKernel } from "../kernel/sample-kernel.ts";
import { box, cut, placed, rod } from "../recipe-samples.ts";
import { historySteps, withValues } from "./history-steps.ts";
import { withSameMeasures } from "./round-sides.ts";
import { stepFields } from "./step-texts.ts";

const circle = { shape: "circle", w: 40, d: 40 } as const;
const loft = (bottom = 40): RecipeNode => ({
  kind: "loft",
  bottom: { ...circle, w: bottom },
  top: { ...circle, shape: "rect" },
  height: 30,
});
const hole = cut(box(60, 20, 40), placed(rod(8, 22), [5, 0, 0]));

test("what is round stays round when one of its sides is changed, unless the other has a number of its own", () => {
  expect(withSameMeasures(loft(), { "bottom.w": 60, "top.w": 50 })).toEqual({
    ...{ "bottom.w": 60, "bottom.d": 60 },
    ...{ "top.w": 50 },
  });
  expect(withSameMeasures(loft(30), { "bottom.w": 60 })).toEqual({ "bottom.w": 60 });
  const ring: RecipeNode = { kind: "preset", shape: "torus", size: [40, 8, 40], params: { tube: 8 } };
  expect(withSameMeasures(ring, { "size.0": 60, "params.tube": 10 })).toEqual({
    ...{ "size.0": 60, "size.2": 60 },
    ...{ "params.tube": 10, "size.1": 10 },
  });
  const [width, depth] = ["right.source.size.0", "right.source.size.2"] as const;
  expect(withSameMeasures(hole, { [width]: 6 })).toEqual({ [width]: 6, [depth]: 6 });
  expect(withSameMeasures(hole, { [width]: 6, [depth]: 8 })).toEqual({ [width]: 6, [depth]: 8 });
  expect(withSameMeasures(hole, { [width]: 6 }, (path) => path === depth)).toEqual({ [width]: 6 });
  // An oval end shows both of its sides.
  expect([loft(), loft(30)].map((step) => stepFields(step).length)).toEqual([4, 5]);
});

const oc = await loadKernel();
test.each<[string, size: [number, number, number], params: Record<string, number>, values: Record<string, number>]>([
  ["polygon", [40, 10, 40], { sides: 6 }, { "size.0": 60, "size.1": 15 }],
  ["tube", [30, 40, 30], { wall: 3 }, { "size.0": 50, "params.wall": 5 }],
  ["wedge", [40, 25, 30], {}, { "size.0": 60, "size.1": 30 }],
])("a %s is resized under a later step, as if it had been drawn so", (shape, size, params, values) => {
  const plain: RecipeNode = { kind: "preset", shape, size, params };
  const drilled = (base: RecipeNode) => cut(base, placed(rod(2, 100), [0, 0, 0], [0, 40, 90]));
  const changed = (root: RecipeNode) => {
    const [base] = historySteps(root);
    return withValues(root, base!.path, withSameMeasures(base!.node, values));
  };
  const known = drilled(plain);
  const { volume } = analyzeRecipe(oc, changed(known), { revises: { before: known } });
  expect(volume).toBeCloseTo(analyzeRecipe(oc, drilled(changed(plain))).volume, 3);
});
