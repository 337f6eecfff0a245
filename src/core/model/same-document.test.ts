import { expect, test } from "vitest";
import { sameDocument } from "./same-document.ts";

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
