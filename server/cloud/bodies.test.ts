/*
 * Each text is asked twice, at one value less than it holds and at its exact number, so the count
 * can be off by none.
 */
import { expect, test } from "vitest";
import { hasMoreValues } from "./bodies.ts";

test("values are counted without parsing, and what stands in strings is none", () => {
  const cases: [text: string, values: number][] = [
    ['{"a":[1,2,{}]}', 5],
    ['{"a":",[{\\\\\\",,,","b":""}', 2],
    ['["\\\\",","]', 2],
    ['["[[[[[[', 1],
  ];
  for (const [text, values] of cases)
    expect([hasMoreValues(text, values - 1), hasMoreValues(text, values)], text).toEqual([true, false]);
});
