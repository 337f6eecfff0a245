/*
 * Times building the display geometry of 200 pierced boxes from nothing.
 */
import { bench } from "vitest";
import { geometry } from "../src/core/geometry/display-geometry.ts";
import type { Body } from "../src/core/model/types.ts";

const box: Body = {
  id: "a",
  type: "box",
  name: "Kvádr",
  color: "#63b5a0",
  size: [100, 10, 100],
  pos: [0, 5, 0],
  rot: [0, 0, 0],
};

/** Every box has its holes elsewhere, so that none can borrow another's triangles. */
const pierced = Array.from(
  { length: 200 },
  (_, shift): Body => ({
    ...box,
    holes: Array.from({ length: 24 }, (_, i) => ({
      x: (i % 6) * 14 - 38 + shift / 100,
      z: Math.floor(i / 6) * 14 - 21,
      diameter: 8,
    })),
  }),
);

bench("200 boxes with 24 holes each, drawn again", () => {
  // Disposed of within the run, so that the geometries of many runs don't pile up in memory.
  for (const body of pierced) geometry(body).dispose();
});
