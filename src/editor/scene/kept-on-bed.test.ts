/*
 * Checks that parts resting on the bed still touch it after their size, turn or shape changes, and
 * that parts elsewhere or deliberately moved keep the position they were given. The helpers apply
 * a change to copies of the bodies and pass the new and old lists on together, since standing is
 * judged by the old state.
 */
import { expect, test } from "vitest";
import { encodePositions } from "../../core/model/mesh-data.ts";
import type { Body } from "../../core/model/types.ts";
import { keptOnBed } from "./kept-on-bed.ts";
import { centimetre, exactCube } from "./sample-scene.ts";
import { knownBounds } from "./world-bounds.ts";

const lowest = (body: Body) => knownBounds(body)?.min[1];
const kept = (before: readonly Body[], change: (body: Body) => Partial<Body>) =>
  keptOnBed(
    before.map((body) => ({ ...body, ...change(body) }) as Body),
    before,
    (body) => knownBounds(body),
  );
/** The part put down until it touches the bed. */
function standing(changes: Partial<Body>): Body {
  const body = centimetre("a", changes);
  const [x, y, z] = body.pos;
  // Without this start a turned or resized part would not count as standing, and its correction
  // would never run.
  return { ...body, pos: [x, y - lowest(body)!, z] };
}

/**
 * One triangle that spans -0.5 to 0.5 on each axis.
 */
const corner = Float32Array.of(0.5, -0.5, -0.5, -0.5, 0.5, -0.5, -0.5, -0.5, 0.5);
const wedge = { type: "preset", preset: { shape: "wedge", params: {} } } as const;

test.each<[string, Partial<Body>, Partial<Body>]>([
  ["a lower plate", {}, { size: [10, 3, 10] }],
  ["a plate that is set on its edge", { size: [40, 6, 30] }, { rot: [90, 0, 0] }],
  ["a turned box", { rot: [30, 0, 20] }, { size: [40, 10, 10] }],
  ["a wedge", wedge, { size: [10, 35, 10] }],
  [
    "a mesh",
    { type: "mesh", mesh: { encoding: "float32-le", triangles: 1, positions: encodePositions(corner) } },
    { size: [20, 20, 20] },
  ],
  ["a lying part that gets narrower", { rot: [0, 0, 90] }, { taper: 0.5, size: [30, 10, 10] }],
  ["a bent part", { size: [40, 10, 10] }, { mods: { bend: 60 } }],
  [
    "an exact part",
    { type: "cad", cad: { version: 1, engine: "", root: { kind: "primitive", type: "box", size: [10, 10, 10] } } },
    { size: [10, 60, 10] },
  ],
])("what stands on the bed stays on it: %s", (_, start, change) => {
  const part = standing(start);
  const [next] = kept([part], () => change);
  expect(lowest(next!)).toBeCloseTo(0, 5);
  // At a height of 50 the lowest point is far from the bed, so the position must come back
  // unchanged.
  const raised = { ...part, pos: [0, 50, 0] } as const;
  expect(kept([raised], () => change)[0]?.pos, "elsewhere it grows about its middle").toEqual(raised.pos);
});

test("an exact part that is turned stands on its own surface, whatever its box would be", () => {
  const part = centimetre("a", {
    type: "cad",
    cad: { version: 1, engine: "", root: { kind: "primitive", type: "box", size: [10, 10, 10] } },
  });
  const turned = { ...part, rot: [0, 0, 45] } as const;
  const [next] = keptOnBed([turned], [part], (body) => knownBounds(body, undefined, exactCube()));
  // The cube stood at y 5; turned by 45° it reaches half its diagonal down, about 7.07, so it is
  // raised by 2.07.
  expect(next?.pos[1]).toBeCloseTo(5 * Math.SQRT2, 5);
});

test("several parts at once stay on the bed, and one that is moved goes where it is put", () => {
  const [one, other, moved] = ["one", "other", "moved"].map((id) => centimetre(id)) as [Body, Body, Body];
  // A height of 4 about y 5 leaves the bottom at 3, so the part sinks to y 2. The moved one
  // changes only its position, which triggers no correction, and so it ends 3 below the bed.
  const next = kept([one, other, moved], ({ id }) => (id === "moved" ? { pos: [0, 2, 0] } : { size: [10, 4, 10] }));
  expect(next.map(({ pos }) => pos[1])).toEqual([2, 2, 2]);
  expect(next.map(lowest)).toEqual([0, 0, -3]);
});
