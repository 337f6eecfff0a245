import { BoxGeometry, Matrix4 } from "three";
import { expect, test } from "vitest";
import { groundOf } from "./ground.ts";
import { buildPrintAnalysisGeometry } from "./print-analysis.ts";

const lifted = (height: number) => new Matrix4().makeTranslation(0, height, 0);
const tilted = (degrees: number) => lifted(50).multiply(new Matrix4().makeRotationZ((degrees / 180) * Math.PI));

test.each([
  ["stands on the bed", lifted(5), { critTris: 0, warnTris: 0 }],
  ["hangs 5 mm above the lowest body", lifted(10), { critTris: 2, warnTris: 0 }],
  ["shows a side 50° from the vertical", tilted(50), { critTris: 0, warnTris: 2 }],
  ["shows a side 60° from the vertical", tilted(60), { critTris: 2, warnTris: 0 }],
])("a cube that %s", (_, world, expected) => {
  const { stats } = buildPrintAnalysisGeometry(new BoxGeometry(10, 10, 10), world);
  expect(stats).toMatchObject({ totalTris: 12, ...expected });
});

test("a post on a plate doesn't hang, also where both came as one part", () => {
  const plate = new BoxGeometry(40, 10, 40).toNonIndexed().translate(0, 5, 0).getAttribute("position").array;
  const post = new BoxGeometry(10, 10, 10);
  const corners = [...plate, ...post.toNonIndexed().translate(0, 15, 0).getAttribute("position").array];
  expect(buildPrintAnalysisGeometry(post, lifted(15), 0, [groundOf(corners)]).stats.critTris).toBe(0);
  expect(buildPrintAnalysisGeometry(post, lifted(16), 0, [groundOf(plate)]).stats.critTris).toBe(2);
});

test("a plate under 0.8 mm is thin and counts no overhangs", () => {
  const plate = (height: number) => {
    const world = lifted(3).multiply(new Matrix4().makeScale(10, height, 10));
    return buildPrintAnalysisGeometry(new BoxGeometry(1, 1, 1), world).stats;
  };
  expect(plate(0.5)).toMatchObject({ isThinBody: true, critTris: 0, warnTris: 0 });
  expect(plate(0.8)).toMatchObject({ isThinBody: false, critTris: 2 });
});
