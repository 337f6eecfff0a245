import { expect, test } from "vitest";
import { sampleBody } from "../model/body-samples.ts";
import { binaryStl } from "./binary-stl.ts";
import { geometry } from "./display-geometry.ts";
import { cornersOf } from "./three-surface.ts";

/** Edges that no other triangle passes the other way, where corners are the same only when their bytes are. */
function openEdges(file: Uint8Array): number {
  const open = new Set<string>();
  for (let at = 84; at < file.length; at += 50) {
    const corners = [12, 24, 36].map((corner) => file.subarray(at + corner, at + corner + 12).join());
    corners.forEach((from, i) => {
      const to = corners[(i + 1) % 3];
      if (!open.delete(`${to} ${from}`)) open.add(`${from} ${to}`);
    });
  }
  return open.size;
}

test.each(["sphere", "cylinder", "cone"] as const)("the file of a %s is closed to the last bit", (type) => {
  const body = sampleBody({ type, size: [40, 40, 40] });
  expect(openEdges(binaryStl([cornersOf(geometry(body), body.size)]))).toBe(0);
});

test("a triangle whose corners fall together is left out", () => {
  const triangle = [0, 0, 0, 10, 0, 0, 0, 10, 0];
  const pole = [0, 0, 0, 10, 0, 0, 10, 0, 1e-7];
  expect(binaryStl([[...pole, ...triangle]])).toEqual(binaryStl([triangle]));
});
