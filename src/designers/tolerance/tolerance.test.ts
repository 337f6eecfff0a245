import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import openLibrary from "manifold-3d";
import { expect, test } from "vitest";
import { openFont, textLoops } from "../../cad/text-outline.ts";
import { solidInside, withSolids } from "../../core/geometry/solids.ts";
import { clearanceSteps } from "./clearance-steps.ts";
import { buildCoupon } from "./coupon.ts";

test.each([
  [0.1, 0.5, 0.1, [0.1, 0.2, 0.3, 0.4, 0.5]],
  [0, 2, 0.1, [0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8]],
  [0.1, 0.5, 0.3, [0.1, 0.4]],
  [0.1, 0.12, 0.004, [0.1, 0.11, 0.12]],
])("clearances from %d to %d by %d", (from, to, step, steps) => {
  expect(clearanceSteps(from, to, step)).toEqual(steps);
});

test.each([
  [0.01, 0.014, 0.002, "Vzorek potřebuje aspoň dvě různé vůle."],
  [0.3, 0.3, 0.1, "Vzorek potřebuje aspoň dvě různé vůle."],
  [0, 2.5, 0.1, "Vůle zadej od 0 do 2 mm a krok větší než 0."],
  [0, 1, 0, "Vůle zadej od 0 do 2 mm a krok větší než 0."],
  [Number.NaN, 1, 0.1, "Vůle zadej od 0 do 2 mm a krok větší než 0."],
])("clearances from %d to %d by %d are refused", (from, to, step, message) => {
  expect(() => clearanceSteps(from, to, step)).toThrow(message);
});

test("the coupon is two closed plates, with engraved labels and holes of the wanted width", async () => {
  const library = await openLibrary();
  library.setup();
  const file = createRequire(import.meta.url).resolve("@expo-google-fonts/open-sans/700Bold/OpenSans_700Bold.ttf");
  const font = await openFont(await readFile(file));
  const holes = [0.1, 0.2, 0.3, 0.4, 0.5].map((clearance) => ({ clearance, label: textLoops(font, ".80", 3.2) }));
  const { positions, size } = buildCoupon(library, { diameter: 5, height: 8, holes });
  expect(size).toEqual([69, 46, 11]);
  withSolids(library, (shop) => {
    const coupon = solidInside(shop, positions);
    expect(coupon.decompose()).toHaveLength(2);
    const area = (radius: number) => 24 * radius ** 2 * Math.sin((2 * Math.PI) / 48);
    const holeArea = holes.reduce((sum, { clearance }) => sum + area(2.5 + clearance), 0);
    const pegs = 5 * area(2.5);
    // Below the labels and above the lower plate.
    expect(coupon.slice(3.2).area()).toBeCloseTo(69 * 25 - holeArea + pegs, 2);
    const engraved = coupon.slice(3.2).area() - coupon.slice(3.7).area();
    expect(engraved).toBeGreaterThan(5 * 5);
    expect(coupon.slice(5).area()).toBeCloseTo(pegs, 2);
  });
});
