/*
 * Places a small assembly of two boxes with either axis up and compares sizes and positions with
 * values worked out by hand. The boxes differ in size and height, so a mixed-up axis or a part
 * centred on its own would show.
 */
import { expect, test } from "vitest";
import type { StepPart } from "../../cad/cad-interface.ts";
import { valid } from "../../core/model/parts.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { boxTriangles } from "./sample-stl.ts";
import { prepareSTEPBodies } from "./step-bodies.ts";

const part = (min: Vec3, max: Vec3): StepPart => {
  const positions = new Float32Array(boxTriangles(min, max).flat(2));
  return { positions, triangles: 12, isClosed: true, min, max };
};
const assembly = {
  parts: [part([0, 0, 10], [20, 10, 14]), part([30, 0, 12], [40, 30, 50])],
  totalTriangles: 24,
  rawMin: [0, 0, 10],
  rawMax: [40, 30, 50],
  rawSize: [40, 30, 40],
  leftOut: 0,
  unread: 0,
  loose: 0,
} as const;
const options = { name: "Box", unit: "mm", up: "Z", scale: 1 } as const;

test("the solids of a STEP file keep their places and stand together on the middle of the bed", () => {
  const bodies = prepareSTEPBodies(assembly, options);
  expect(valid(bodies)).toBe(true);
  // The assembly has its middle at 20, 15 and its lowest point at 10. The first box has its centre
  // at 10, 5, 12, which is −10, −10, 2 from there and −10, 2, 10 once Z points up.
  expect(bodies).toMatchObject([
    { name: "Box 1", size: [20, 4, 10], pos: [-10, 2, 10], color: "#63b5a0" },
    { name: "Box 2", size: [10, 38, 30], pos: [15, 21, 0], color: "#deb979" },
  ]);
  // Half an inch is 12.7 mm, so the second box, 38 deep, becomes 482.6.
  const upright = prepareSTEPBodies(assembly, { ...options, up: "Y", unit: "in", scale: 0.5 });
  expect(valid(upright)).toBe(true);
  expect(upright[1]).toMatchObject({ size: [127, 381, 482.6], pos: [190.5, 190.5, 12.7] });
  // 38 × 30 is 1140 mm, so the second box alone is over the limit.
  expect(() => prepareSTEPBodies(assembly, { ...options, scale: 30 })).toThrow("Rozměry dílu přesahují 1 000 mm.");
});
