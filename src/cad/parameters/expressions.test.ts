/*
 * Checks evaluate and isExpression through their results and Czech refusals. The parameters are
 * state of the expressions module, so they are set anew before each test.
 */
import { beforeEach, expect, test } from "vitest";
import { evaluate, isExpression, setParams } from "./expressions.ts";

beforeEach(() =>
  setParams([
    { name: "tloustka", value: 2 },
    { name: "a²", value: 3 },
  ]),
);

test.each([
  ["=2*(tloustka+1)", 6],
  ["1,5*2", 3],
  ["-(-3)", 3],
  ["2*-3", -6],
  ["10-2-3", 5],
  ["2+3*4", 14],
  ["1/3", 0.333333],
  ["2e3 - .5", 1999.5],
  ["a²*2", 6],
])("%s is %d", (text, value) => expect(evaluate(text)).toBe(value));

// Names are looked up in a Map, so "constructor" finds nothing inherited. The row of 100,000
// parentheses must fail by its length, before the parser recurses into it.
test.each([
  ["2/0", "Dělení nulou."],
  ["(1+2", "Chybí zavírací závorka."],
  ["2*", "Výraz je neúplný."],
  ["", "Výraz je neúplný."],
  ["2 3", "Nečekaný znak „3“."],
  ["b", "Parametr „b“ neexistuje."],
  ["constructor", "Parametr „constructor“ neexistuje."],
  ["x".repeat(33), `Nečekaný znak „${"x".repeat(33)}“.`],
  ["1e400", "Výsledek není číslo."],
  ["(".repeat(100_000), "Výraz je příliš dlouhý."],
])("%.20s is refused", (text, reason) => expect(() => evaluate(text)).toThrow(reason));

test("a plain number is no expression, however it is written", () => {
  // "5-3" counts as plain although evaluate would compute it.
  expect(["3", "-1,5", "1e3", "5-3"].filter(isExpression)).toEqual([]);
  expect(["tloustka", "3*2", "(3)", "1+1"].every(isExpression)).toBe(true);
});
