import { expect, test } from "vitest";
import { createTapRules, edgeChoices, nearestOnLine } from "./pick-rules.ts";

type Step = readonly [kind: "press" | "move" | "release" | "cancel", finger: number, x: number, time?: number];

/** What the last release answers. */
function tapped(pointerType: string, steps: readonly Step[]): number {
  const rules = createTapRules();
  let fingers = 0;
  for (const [kind, pointerId, clientX, timeStamp = 0] of steps) {
    const pointer = { pointerId, clientX, clientY: 0, timeStamp, pointerType, isPrimary: pointerId === 1 };
    fingers = rules[kind](pointer) ?? 0;
  }
  return fingers;
}

const two = (lifted: number, x = 0): Step[] => [
  ["press", 1, 0, 0],
  ["press", 2, 100, 90],
  ["move", 2, 100 + x, 100],
  ["release", 2, 100, 150],
  ["release", 1, 0, lifted],
];

test.each<[what: string, pointer: string, steps: Step[], fingers: number]>([
  [
    "a finger may roll 10 px",
    "touch",
    [
      ["press", 1, 0],
      ["release", 1, 10],
    ],
    1,
  ],
  [
    "but not 11",
    "touch",
    [
      ["press", 1, 0],
      ["release", 1, 11],
    ],
    0,
  ],
  [
    "a mouse wanders less",
    "mouse",
    [
      ["press", 1, 0],
      ["release", 1, 7],
    ],
    0,
  ],
  [
    "a turn of the view that ends where it began",
    "mouse",
    [
      ["press", 1, 0],
      ["move", 1, 90],
      ["release", 1, 0],
    ],
    0,
  ],
  ["the end of a press that another tool took", "mouse", [["release", 1, 0]], 0],
  ["two quick fingers", "touch", two(279), 2],
  ["two slow fingers", "touch", two(280), 0],
  ["two fingers that zoom", "touch", two(200, 15), 0],
  [
    "the system took a finger away",
    "touch",
    [
      ["press", 1, 0],
      ["press", 2, 9],
      ["cancel", 2, 9],
      ["release", 1, 0],
    ],
    0,
  ],
  [
    "a tap after a release that got lost",
    "touch",
    [
      ["press", 1, 0],
      ["press", 1, 50],
      ["release", 1, 50],
    ],
    1,
  ],
])("taps: %s", (_, pointer, steps, fingers) => {
  expect(tapped(pointer, steps)).toBe(fingers);
});

test("the distance to an edge ends at its corners, also when it is seen from its end", () => {
  const tap = { x: 13, y: 4 };
  expect(nearestOnLine(tap, { x: 0, y: 0 }, { x: 10, y: 0 })).toEqual({ x: 10, y: 0, distance: 5 });
  expect(nearestOnLine(tap, { x: 10, y: 0 }, { x: 10, y: 0 }).distance).toBe(5);
});

test("visible edges as good as the nearest one are offered, and no more is looked at than needed", () => {
  const asked: number[] = [];
  const edges = [12, 3, 9, 1, 8.5, 4].map((distance) => ({ distance }));
  const choices = edgeChoices(edges, ({ distance }) => {
    asked.push(distance);
    return distance !== 1;
  });
  expect(choices.map(({ distance }) => distance)).toEqual([3, 4]);
  expect(asked).toEqual([1, 3, 4]);
  expect(
    edgeChoices(
      [1, 1, 1, 1, 1].map((distance) => ({ distance })),
      () => true,
    ),
  ).toHaveLength(4);
});
