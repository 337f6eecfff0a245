import { expect, test } from "vitest";
import { sameDocument, withKnownParts } from "./same-document.ts";

const values = [
  null,
  0,
  -0,
  Number.NaN,
  1,
  "1",
  "",
  [],
  {},
  [undefined],
  [null],
  [null, 1],
  { a: 1, b: 2 },
  { b: 2, a: 1 },
  { a: 1, c: undefined, b: 2 },
  { a: 1, b: 2, c: null },
  { a: 1 },
  { 0: null, length: 1 },
  { bodies: [{ size: [1, 2, 3] }] },
  { bodies: [{ size: [1, 2, 4] }] },
];

test("two values are the same exactly when their JSON texts are", () => {
  const wrong = values.flatMap((a) =>
    values.filter((b) => sameDocument(a, b) !== (JSON.stringify(a) === JSON.stringify(b))).map((b) => [a, b]),
  );
  expect(wrong).toEqual([]);
});

test("what another device sent is equal to what it sent, and made of the parts that are known here", () => {
  const known = {
    bodies: [
      { id: "a", pos: [1] },
      { id: "b", mesh: { positions: "AAAA" }, hidden: true },
    ],
    notes: [],
  };
  const moved = { bodies: [{ id: "b", mesh: { positions: "AAAA" }, pos: [2] }, structuredClone(known.bodies[0])] };
  const [b, a] = withKnownParts(moved, known).bodies;
  expect(withKnownParts(moved, known)).toEqual(moved);
  expect(a).toBe(known.bodies[0]);
  expect((b as (typeof known.bodies)[1]).mesh).toBe(known.bodies[1]?.mesh);
  expect(withKnownParts(structuredClone(known), known)).toBe(known);
  for (const one of values)
    for (const other of values) expect(sameDocument(withKnownParts(one, other), one)).toBe(true);
});
