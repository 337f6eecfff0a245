/*
 * Checks that colours land on the right flat regions when one surface takes the place of another.
 * One test moves the top of a painted cube and reads back the colours that are found; the other
 * mirrors a painted box and looks where its paint sits.
 */
import { expect, test } from "vitest";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { meshBody } from "../../core/geometry/mesh-body.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { Body } from "../../core/model/types.ts";
import { mirroredCopy } from "../state/copies.ts";
import { carriedPaint, paintOf, withMirroredPaint } from "./carried-paint.ts";
import { meshRegions } from "./face-regions.ts";
import { centimetre, createSampleScene } from "./sample-scene.ts";

/** Where the first corners of the painted triangles lie, from −0.5 to 0.5 across the part. */
function paintedAt(body: Body): number[] {
  const surface = geometry(body).toNonIndexed();
  const { array } = surface.getAttribute("position");
  // Without an index a triangle takes nine numbers, so `triangle * 9` is the x of its first
  // corner.
  return meshRegions(surface).flatMap((key, triangle) => (body.faceColors?.[key ?? ""] ? array[triangle * 9]! : []));
}

test("a mesh in the place of a painted part has its colours where the same surface is left, or was pulled", () => {
  const { meshes, show } = createSampleScene();
  const colors = ["#100000", "#200000", "#300000", "#400000", "#500000", "#600000"];
  // Two triangles a side: right, left, top, bottom, front, back.
  show(centimetre("a", { faceColors: Object.fromEntries(colors.map((color, i) => [`m:${2 * i}`, color])) }));
  const shown = meshes.of("a")!;
  const { userData } = shown;
  const found = (top: number, reach: number) => {
    const position = cornersOf(userData.surface, [10, 10, 10]).map((y, i) => (i % 3 === 1 && y > 0 ? top : y));
    return Object.values(carriedPaint(paintOf(shown), meshBody({ position }, userData.body), reach) ?? {});
  };
  expect(found(9, Number.POSITIVE_INFINITY)).toEqual(colors);
  const sides = colors.filter((color) => color !== "#300000");
  // The old top is at 5 mm, so the moved one is 4, 1 or 5 mm away from it, beyond the reach of
  // 0.01, and gets no colour. The sides still lie in their old planes.
  for (const top of [9, 4, 0]) expect(found(top, 0.01), `a top at ${top} mm`).toEqual(sides);
});

test("the colour of a flat region goes to the other side of the mirror image", () => {
  const plain = sampleBody({ size: [40, 20, 30], pos: [50, 10, 0] });
  const keys = meshRegions(geometry(plain));
  const sides = keys.map((key) => paintedAt({ ...plain, faceColors: { [key!]: "#ff0000" } }));
  // Each key was painted alone, so the right side is the one whose painted corners all have x =
  // 0.5.
  const right = keys[sides.findIndex((at) => at.every((x) => x === 0.5))]!;
  const body = { ...plain, faceColors: { [right]: "#ff0000" } };
  expect(paintedAt(withMirroredPaint(body, mirroredCopy(body)))).toEqual([-0.5, -0.5]);
});
