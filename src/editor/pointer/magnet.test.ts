/*
 * Checks where a dragged part comes to rest, first by steps and then by the pull of its
 * neighbours, and how the result reads beside the pointer.
 */
import { expect, test } from "vitest";
import type { Vec3 } from "../../core/model/types.ts";
import { dragReadout, restingPlace } from "./magnet.ts";

/**
 * Stands on the bed: with half 10 it reaches from 0 to 20 in height.
 */
const cube = (x: number, z: number, half = 10) => ({
  min: [x - half, 0, z - half] as Vec3,
  max: [x + half, 2 * half, z + half] as Vec3,
});
const own = cube(0, 0);

// At 28.1 the part's edge is at 38.1, 1.9 short of the neighbour's at 40, so it is drawn to 30. At
// 28 the gap is exactly 2, which is out of reach.
test.each<[what: string, offset: Vec3, step: number, others: ReturnType<typeof cube>[], rest: Vec3, aligned: number[]]>(
  [
    ["whole steps from where it stood", [12, 0, -3], 5, [], [10, 0, -5], []],
    ["free without a step", [12.3, 0, 0], 0, [], [12.3, 0, 0], []],
    ["flush with a neighbour 1.9 mm away, whatever the step", [28.1, 0, 50], 0, [cube(50, 0)], [30, 0, 50], [0]],
    ["not from 2 mm on", [28, 0, 50], 0, [cube(50, 0)], [28, 0, 50], []],
    ["the nearest mark wins", [0, 0, 50], 0, [cube(1.5, 0), cube(-1, 0)], [-1, 0, 50], [0]],
    ["in line already", [0, 0, 50], 0, [cube(1, 0), cube(0, 0, 4)], [0, 0, 50], [0]],
  ],
)("%s", (_, offset, step, others, rest, aligned) => {
  const place = restingPlace(offset, step, own, others);
  expect(place.aligned).toEqual(aligned);
  for (const axis of [0, 1, 2] as const) expect(place.offset[axis]).toBeCloseTo(rest[axis]);
});

test("the readout names what has moved and what is in line", () => {
  expect(dragReadout({ offset: [12.5, 0, -3], aligned: [2] })).toBe("X +12,5 · Z −3 mm · ⟂ zarovnáno Z");
  // A remainder below 1e-6 counts as no movement.
  expect(dragReadout({ offset: [0, 1e-9, 0], aligned: [] })).toBe("0 mm");
});
