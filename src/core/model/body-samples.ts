import type { Body } from "./types.ts";

/** A part for tests and benchmarks: a small box on the print bed, but for what the test is about. */
export function sampleBody(change: Partial<Body> = {}): Body {
  return {
    id: "a",
    type: "box",
    name: "Box 1",
    color: "#63b5a0",
    size: [20, 10, 20],
    pos: [0, 5, 0],
    rot: [0, 0, 0],
    ...change,
  };
}
