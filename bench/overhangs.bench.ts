/*
 * Times colouring a ball's overhangs, first with the analysis built anew, then with one that is
 * kept.
 */
import { SphereGeometry } from "three";
import { bench, describe } from "vitest";
import { groundOf } from "../src/core/geometry/ground.ts";
import { buildPrintAnalysisGeometry } from "../src/core/geometry/print-analysis.ts";

describe("overhangs of a ball of 200,000 triangles", () => {
  const ball = new SphereGeometry(50, 450, 225).toNonIndexed();
  const corners = ball.getAttribute("position").array;
  // Moves every x by 95, so this copy of a ball 100 wide overlaps the first by 5.
  const beside = groundOf(corners.map((value, i) => (i % 3 ? value : value + 95)));

  bench("looked at for the first time", () => {
    buildPrintAnalysisGeometry(ball, groundOf(corners)).paint(-50, []);
  });

  // Built once outside the benchmark, which leaves only the painting to be timed.
  const known = buildPrintAnalysisGeometry(ball, groundOf(corners));
  bench("after a part beside it was moved", () => {
    known.paint(-50, [beside]);
  });
});
