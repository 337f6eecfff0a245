import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { expect, test } from "vitest";
import { textLoopsValid } from "../core/model/cad-schema.ts";
import { nestLoops } from "./text-nesting.ts";
import { openFont, textLoops } from "./text-outline.ts";

const file = createRequire(import.meta.url).resolve("@expo-google-fonts/open-sans/700Bold/OpenSans_700Bold.ttf");
const font = await openFont(readFileSync(file));

test("a text is outlined around its centre, with capital letters of the wished height", () => {
  const { text, loops, width, height } = textLoops(font, "HE", 8);
  expect(text).toBe("HE");
  expect(height).toBeCloseTo(8, 2);
  const points = loops.flat();
  expect(Math.min(...points.map(([u]) => u))).toBeCloseTo(-width / 2, 9);
  expect(Math.max(...points.map(([, v]) => v))).toBeCloseTo(height / 2, 9);
});

test("letters with counters and accents nest as they are filled", () => {
  const holes = (text: string) => nestLoops(textLoops(font, text, 8).loops).map((region) => region.holes.length);
  expect(holes("B")).toEqual([2]);
  expect(holes("I%").sort()).toEqual([0, 0, 1, 1]);
  expect(holes("c\u030C")).toHaveLength(2);
});

test("the longest Czech text fits a recipe", () => {
  const text = "Příliš žluťoučký kůň úpěl ďábelské ódy!!";
  expect(textLoopsValid(text, textLoops(font, text, 20).loops)).toBe(true);
});

test.each([
  ["", 8, "Napiš text, který má být na ploše."],
  ["  ", 8, "Napiš text, který má být na ploše."],
  ["漢", 8, "Znak „漢“ v tomto písmu nejde použít. Vynech ho nebo nahraď jiným."],
  ["będę", 8, "Znak „ę“ v tomto písmu nejde použít. Vynech ho nebo nahraď jiným."],
  ["Příliš dlouhý text", 900, "Text je příliš velký. Zkrať ho nebo zmenši výšku písma."],
])("%j at %d mm is refused", (text, height, message) => {
  expect(() => textLoops(font, text, height)).toThrow(message);
});
