import { expect, test } from "vitest";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { Body } from "../../core/model/types.ts";
import { mirroredCopy } from "../state/copies.ts";
import { withMirroredPaint } from "./carried-paint.ts";
import { meshRegions } from "./face-regions.ts";

/** Where the first corners of the painted triangles lie, from −0.5 to 0.5 across the part. */
function paintedAt(body: Body): number[] {
  const surface = geometry(body).toNonIndexed();
  const { array } = surface.getAttribute("position");
  return meshRegions(surface).flatMap((key, triangle) => (body.faceColors?.[key ?? ""] ? array[triangle * 9]! : []));
}

test("the colour of a flat region goes to the other side of the mirror image", () => {
  const plain = sampleBody({ size: [40, 20, 30], pos: [50, 10, 0] });
  const keys = meshRegions(geometry(plain));
  const sides = keys.map((key) => paintedAt({ ...plain, faceColors: { [key!]: "#ff0000" } }));
  const right = keys[sides.findIndex((at) => at.every((x) => x === 0.5))]!;
  const body = { ...plain, faceColors: { [right]: "#ff0000" } };
  expect(paintedAt(withMirroredPaint(body, mirroredCopy(body)))).toEqual([-0.5, -0.5]);
});
