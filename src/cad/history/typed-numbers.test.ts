import { expect, test } from "vitest";
import type { CadResult, RecipeNode } from "../../core/model/types.ts";
import { analyzeRecipe } from "../kernel/recipe-analyze.ts";
import { loadKernel } from "../kernel/sample-kernel.ts";
import { box, faceTowards } from "../recipe-samples.ts";
import { historySteps, withValues } from "./history-steps.ts";
import { readNumber, storedNumber } from "./typed-numbers.ts";

const oc = await loadKernel();
const normalizeResult = true;

/** A sketch on the top of the part, its place typed as in the dialog. */
function drawn({ root, ...known }: CadResult, width: number, u: number, v: number): CadResult {
  const face = faceTowards({ root, ...known }, [0, 1, 0]);
  const sizes = { profile: "circle", width, depth: width, height: 5, u: 0, v: 0 } as const;
  const step: RecipeNode = { kind: "feature", source: root, mode: "cut", face, ...sizes };
  const place = { u: storedNumber(step, "u", u), v: storedNumber(step, "v", v) };
  return analyzeRecipe(oc, { ...step, ...place }, { normalizeResult });
}

const read = ({ root }: CadResult, step: number) =>
  (["u", "v"] as const).map((path) => readNumber(historySteps(root)[step]!.node, path));
const holes = ({ faces }: CadResult) => faces.filter(({ type }) => type === "CYLINDRE").map(({ center }) => center);

test("a place on a face counts from the middle of its outline, whatever was cut into it before", () => {
  const pocket = drawn(analyzeRecipe(oc, box(80, 20, 60)), 30, -20, 10);
  const hole = drawn(pocket, 4, 30, 20);
  expect(holes(hole)).toContainEqual([expect.closeTo(30, 6), expect.closeTo(7.5, 6), expect.closeTo(-20, 6)]);
  expect(read(hole, 2)).toEqual([30, 20]);

  // One that follows an expression keeps what was typed, the other one its place.
  const wider = withValues(hole.root, historySteps(hole.root)[1]!.path, { width: 20 });
  const changed = analyzeRecipe(oc, wider, { normalizeResult, revises: { before: hole.root, bound: ["2|u"] } });
  expect(read(changed, 2)).toEqual([30, 20]);
  expect(holes(changed)).toContainEqual([expect.closeTo(30, 5), expect.closeTo(7.5, 6), expect.closeTo(-20, 5)]);
});
