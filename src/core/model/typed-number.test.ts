import { expect, test } from "vitest";
import { groupedNumber, isSeveralNumbers, isUnitIn, plainNumber, unitAfter } from "./typed-number.ts";

test.each([
  [",", "."],
  ["62,5", "62.5"],
  ["62.5", "62.5"],
  ["1 234,5", "1234.5"],
  ["1.234,5", "1234.5"],
  ["1,234.5", "1234.5"],
  ["1,234,567", "1234567"],
  ["−3,5 ", "-3.5"],
  ["–3,5", "-3.5"],
  ["-", "-"],
])("%j is typed as %j", (typed, plain) => {
  expect(plainNumber(typed)).toBe(plain);
});

test.each([
  ["1.250,", "1250.", "1250."],
  ["Kč -1,250.5", "-1250.5", "-1250.5"],
  ["-$1,250.50", "-1250.50", "-1250.50"],
  ["−1.250,5", "-1250.5", "-1250.5"],
  ["1.250,-", "1250.", "1250."],
  ["1,250.00-", undefined, undefined],
  ["1.250.00", "1250.00", "1250.00"],
  ["1,250,000", "1250000", "1250000"],
  ["12,500 Kč", undefined, "12500"],
  ["12,5005", undefined, "12.5005"],
  ["12.500", undefined, undefined],
  ["12.500.", undefined, undefined],
  ["0,250", undefined, undefined],
  ["1250,", undefined, undefined],
  ["1.25,5", undefined, undefined],
])("the thousands of %j, typed so far, make %j of it, and in English %j", (typed, number, inEnglish) => {
  expect([false, true].map((isEnglish) => groupedNumber(typed, isEnglish))).toEqual([number, inEnglish]);
});

test.each([
  ["80/2", "2*30", "1/4", "2x30", "3:4", "/2", "1/.5", "10\t20", "30 40,5"],
  ["80", "20 mm", "Ø 8", "1 000,5", "1 234 567", "1.5e3", "-3", "120 Kč"],
])("signs between digits make several numbers", (...texts) => {
  expect(texts.map((text) => isSeveralNumbers(plainNumber(text)))).toEqual(texts.map(() => texts[0] === "80/2"));
});

test.each([
  ["2 cm", "cm"],
  ["20,5 mm", "mm"],
  ["5 euro", "euro"],
  ["1.5e-3", ""],
  ["2e", ""],
  ["2 cm.", "cm."],
  ["6 Kč/h", "Kč/h"],
  ["499,-", "-"],
  ["1 250,- Kč", "-Kč"],
  ["Ø 8", ""],
])("behind %j stands %j", (typed, unit) => {
  expect(unitAfter(plainNumber(typed))).toBe(unit);
});

test.each([
  ["Počet kusů ks", ["ks", "ks.", "kusů"], ["mm", "g", "%"]],
  ["Sleva (%)", ["%"], ["Kč", "mm"]],
  ["Opotřebení tiskárny (Kč/h)", ["Kč/h", "Kč", "-", "-Kč"], ["€/h", "h"]],
  ["Šířka X ROZMĚRY cm", ["cm"], ["mm", "m"]],
  ["Wear (CZK/h)", ["CZK", "Kč", "Kč/h"], ["€"]],
  ["Zaoblení rohu (mm, 0 = ostrý)", ["mm"], ["m", "cm"]],
])("%j takes %j, and not %j", (words, own, others) => {
  expect([...own, ...others].filter((unit) => isUnitIn(words, unit))).toEqual(own);
});

test("a unit may be half typed", () => {
  expect(["m", "mm", "c"].map((unit) => isUnitIn("Výška (mm)", unit, true))).toEqual([true, true, false]);
});
