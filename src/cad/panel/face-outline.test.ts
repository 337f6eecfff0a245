/*
 * Checks on one small mesh that a face's outline is drawn in the face's own directions, measured
 * from its centre.
 */
import { expect, test } from "vitest";
import type { CadFace, CadResult } from "../../core/model/types.ts";
import { faceOutline } from "./face-outline.ts";

test("the rim of a flat face is seen along the face's own directions, without the lines between its triangles", () => {
  // An upright wall, 4 wide and 2 high, after another face of the same part.
  const vertices = Float32Array.of(9, 9, 9, 3, 0, -2, 3, 0, 2, 3, 2, 2, 3, 2, -2);
  // The last two triangles form the wall and share the line from 1 to 3, which must not appear.
  const triangles = Uint32Array.of(0, 1, 2, 1, 2, 3, 1, 3, 4);
  const faceGroups = [
    { start: 0, count: 3, faceId: 1 },
    { start: 3, count: 6, faceId: 7 },
  ];
  const wall = { id: 7, center: [3, 1, 0] } as unknown as CadFace;
  const lines = faceOutline({ mesh: { vertices, triangles, faceGroups } } as unknown as CadResult, wall, [
    [0, 0, -1],
    [0, 1, 0],
    [1, 0, 0],
  ]);
  // Four starting points, one for each corner, mean four rim lines.
  expect(lines.map(([from]) => from.join()).sort()).toEqual(["-2,-1", "-2,1", "2,-1", "2,1"]);
});
