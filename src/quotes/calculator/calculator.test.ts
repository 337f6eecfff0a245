import { expect, test } from "vitest";
import { calculatePrint } from "./calculate-print.ts";
import { filamentUse, readFilamentUse } from "./filament-use.ts";

const spool = { priceCents: 49_900, net: 1000 };

test("a print from one spool is priced to the hundredth", () => {
  const job = { job: "Držák", amount: 20, qty: 2, hours: 1.5, watts: 120, kwh: 6.5, wear: 2.5, labor: 50 };
  // By hand: 40 g of 499 Kč; 0.36 kWh; 3 h; together 79.80; 20 % more; 5 % less.
  expect(calculatePrint(spool, { ...job, markup: 20, discount: 5 })).toEqual({
    used: 40,
    material: 1996,
    energy: 234,
    wear: 750,
    labor: 5000,
    markup: 1596,
    discount: 479,
    total: 9097,
  });
  expect(calculatePrint(spool, { ...job, markup: 20, discount: 150 }).total).toBe(0);
});

test("metres of filament are weighed", () => {
  const job = { job: "", unit: "m", amount: 2.5, diameter: 1.75, density: 1.24, qty: 1, hours: 0 } as const;
  const { used, material } = calculatePrint(spool, job);
  expect(used).toBeCloseTo(7.456, 3);
  expect(material).toBe(372);
});

test.each([
  ["; filament used [mm] = 1523.4\n; filament used [g] = 4.52", { unit: "g", amount: 4.52 }],
  ["; total filament weight [g] : 82.16", { unit: "g", amount: 82.16 }],
  [";Filament used: 1.5234m", { unit: "m", amount: 1.5234 }],
  ["G1 X5\r\n; total filament used [mm] = 1523.4\r\nG1 X6", { unit: "m", amount: 1.5234 }],
  ["; filament used [g] = 4.52, 1.10", undefined],
  ["; filament used [g] = 0.00", undefined],
])("%j says %o", (gcode, use) => {
  expect(filamentUse(gcode)).toEqual(use);
});

test("of a long file only the beginning and the end are read", async () => {
  const filler = (kib: number) => `${";".repeat(1023)}\n`.repeat(kib);
  const line = "; filament used [g] = 4.52\n";
  const end = new File([filler(600), line], "a.gcode");
  expect(await readFilamentUse(end)).toEqual({ unit: "g", amount: 4.52 });
  const middle = new File([filler(300), line, filler(300)], "b.gcode");
  await expect(readFilamentUse(middle)).rejects.toThrow("nepodařilo přečíst");
});
