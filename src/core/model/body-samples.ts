import type { Body, BodyField } from "./types.ts";

type ValueOf<Each, Field> = Each extends unknown ? (Field extends keyof Each ? Each[Field] : never) : never;
type AnyFields = { readonly [Field in BodyField]?: ValueOf<Body, Field> };

/** A part for tests and benchmarks: a small box on the print bed, but for what the test is about. */
export function sampleBody(change: AnyFields = {}): Body {
  const body = {
    id: "a",
    type: "box",
    name: "Box 1",
    color: "#63b5a0",
    size: [20, 10, 20],
    pos: [0, 5, 0],
    rot: [0, 0, 0],
    ...change,
  };
  return body as Body;
}
