import { expect, test } from "vitest";
import type { CadResult, RecipeNode } from "../../core/model/types.ts";
import { cut, drilledPlate, placed, rod } from "../recipe-samples.ts";
import { KeptSolids } from "./kept-solids.ts";
import { KernelScope } from "./kernel.ts";
import { analyzeRecipe } from "./recipe-analyze.ts";
import { loadKernel } from "./sample-kernel.ts";

test("a new step costs that step, and gives the solid that is stored and computed anew", async () => {
  const oc = await loadKernel();
  const kept = new KeptSolids();
  const options = { normalizeResult: true };
  const known = analyzeRecipe(oc, placed(drilledPlate(6), [0, 20, 0]), options, kept);
  // As it comes from the page: equal, but not the same record.
  const next = placed(cut(structuredClone(known.root), placed(rod(2, 9), [1, 0, 1])), [5, 0, 0]) as RecipeNode;
  const scope = new KernelScope(oc);
  kept.lendTo(scope, next);
  expect([...scope.solids.keys()]).toEqual([known.root]);
  const quick = analyzeRecipe(oc, next, options, kept);
  const places = ({ volume, faces }: CadResult) => [volume, ...faces.map(({ center }) => center)];
  expect(places(quick)).toEqual(places(analyzeRecipe(oc, next, options)));
});
