import { expect, test } from "vitest";
import { spanOfSketch } from "./sketch-rules.ts";

test("the view has room for a sketch, and a grid that can be drawn whatever is typed", () => {
  const span = (width: number) => spanOfSketch({ center: [0, 0], width, depth: 40 });
  expect([60, 400, 1000].map(span)).toEqual([200, 480, 1200]);
  expect(span(999_999_999)).toBe(span(1000));
});
