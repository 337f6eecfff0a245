import { Vector3 } from "three";
import { bench, describe } from "vitest";
import { displayed, sphere } from "../src/core/geometry/mesh-samples.ts";
import { createSculptBrushState } from "../src/core/geometry/sculpt-brush-state.ts";
import { applyGrabBrush, applySculptBrush, BRUSHES, type SurfaceBrush } from "../src/core/geometry/sculpt-brushes.ts";
import { createSculptGeometry } from "../src/core/geometry/sculpt-geometry.ts";

const source = displayed(sphere(200, 151, 50));

describe.each(["none", "r8"] as const)("one dab on 60,000 triangles, symmetry %s", (symmetry) => {
  for (const kind of [...(Object.keys(BRUSHES) as SurfaceBrush[]), "grab" as const]) {
    const geometry = createSculptGeometry(source, [1, 1, 1]);
    const state = createSculptBrushState(geometry);
    const options = { radius: 14, strength: 0.45, symmetry };
    let turn = 0;
    bench(kind, () => {
      // The stroke wanders on, as no hand keeps pressing one point.
      turn += 0.05;
      const direction = new Vector3(0.8 * Math.cos(turn), 0.6, 0.8 * Math.sin(turn));
      const center = direction.clone().multiplyScalar(50);
      if (kind === "grab") applyGrabBrush(geometry, state, center, direction, options);
      else applySculptBrush(geometry, state, center, direction, { ...options, kind });
    });
  }
});
