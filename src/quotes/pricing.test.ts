import { expect, test } from "vitest";
import { nextDocNumber } from "../core/model/document-number.ts";
import { calibratedFactor, extraDeductions, stockShortages } from "./order-stock.ts";
import { cleanRates, computeQuote, DEFAULT_RATES, materialCents } from "./pricing.ts";

const part = (fields = {}) => ({ name: "Díl", grams: 50, hours: 2, ...fields });
const spool = (fields = {}) => ({ id: 7, label: "PLA", priceCents: 49_900, net: 1000, left: 90, ...fields });

test("a job is priced to the hundredth", () => {
  // By hand: 2 h × 1.2 × 3 = 7.2 h; material 27.50 × 3; energy 0.864 kWh × 6; wear 7.2 × 3; labour 100 + 7.2 × 20;
  // magnets 4 × 3.50 × 3; costs 395.28; 30 % of them 118.58; with 99 for shipping 612.86; less 10 %; and 21 % tax.
  const quote = computeQuote({
    parts: [part({ material: "PETG" })],
    extras: [
      { name: "Magnet", priceCents: 350, perPiece: 4 },
      { name: "", priceCents: 99_900 },
    ],
    qty: 3,
    printer: { watts: 120, wearPerHour: 3, timeFactor: 1.2 },
    rates: { kwh: 6, labor: 100, laborHour: 20, markup: 30, discount: 10, shipping: 99, minPrice: 0, vatRate: 21 },
  });
  expect(quote).toMatchObject({
    qty: 3,
    grams: 150,
    material: 8250,
    energy: 518,
    wear: 2160,
    labor: 24_400,
    extras: 4200,
    markup: 11_858,
    shipping: 9900,
    discount: 6129,
    minApplied: false,
    net: 55_157,
    vat: 11_583,
    total: 66_740,
    unitPrice: 22_247,
  });
  expect(quote.hoursPiece).toBeCloseTo(2.4);
  expect(quote.hours).toBeCloseTo(7.2);
});

test("filament costs its share of the spool, or the price of its kind", () => {
  expect(materialCents({ grams: 12.5, hours: 0, spool: spool() })).toBe(624);
  expect(materialCents({ grams: 12.5, hours: 0, spool: spool({ net: 0 }), material: "TPU" })).toBe(1125);
  expect(materialCents({ grams: 100, hours: 0, material: "toString" })).toBe(5000);
  expect(materialCents({ grams: 100, hours: 0, material: "PETG" }, { PETG: 600 })).toBe(6000);
});

test("a small job costs the least price, and the tax is added to that", () => {
  const rates = { minPrice: 150, vatRate: 21 };
  const quote = computeQuote({ parts: [part({ grams: 5, hours: 0 })], rates });
  expect(quote).toMatchObject({ net: 15_000, minApplied: true, vat: 3150, total: 18_150 });
});

test.each([
  [0, 1],
  [-4, 1],
  [Number.NaN, 1],
  [2.5, 3],
  [1e9, 100_000],
])("%d pieces are priced as %d", (qty, priced) => {
  expect(computeQuote({ qty }).qty).toBe(priced);
});

test("empty rates take their defaults, others the nearest possible value", () => {
  const raw = { kwh: Number.NaN, markup: Number.NaN, discount: 150, labor: -5 };
  expect(cleanRates(raw)).toEqual({ ...DEFAULT_RATES, kwh: 6, markup: 30, discount: 100, labor: 0 });
});

test("a spool is short when all its parts together need more than is left", () => {
  const lines = [part({ grams: 30, spool: spool() }), part({ grams: 20, spool: spool() }), part()];
  expect(stockShortages(lines, 2)).toEqual([{ spoolId: 7, label: "PLA", need: 100, left: 90 }]);
  expect(stockShortages(lines, 1)).toEqual([]);
  // 0.1 + 0.2 is a little more than 0.3.
  const tenths = [0.1, 0.2].map((grams) => part({ grams, spool: spool({ left: 3 }) }));
  expect(stockShortages(tenths, 10)).toEqual([]);
});

test("a finished order takes whole pieces", () => {
  const extras = [
    { stockId: "magnet", perPiece: 1.1 },
    { stockId: "magnet", perPiece: 0.25 },
    { stockId: null, perPiece: 4 },
  ];
  expect(extraDeductions(extras, 10)).toEqual([{ stockId: "magnet", count: 11 + 3 }]);
});

test.each([
  { factor: 1, estimated: 2, actual: 3, next: 1.3 },
  { factor: 1, estimated: 0.005, actual: 3, next: 1 },
  { factor: 1, estimated: 1, actual: 10, next: 2.2 },
  { factor: undefined, estimated: 2, actual: 0, next: 1 },
])("the time factor $factor becomes $next after $actual h instead of $estimated h", (print) => {
  expect(calibratedFactor(print.factor, print.estimated, print.actual)).toBe(print.next);
});

test("documents are numbered by year", () => {
  const counters = { "NA-2025": 12, "NA-2026": 41 };
  expect(nextDocNumber(counters, "NA", new Date(2026, 5))).toEqual({
    number: "NA-2026-042",
    counters: { "NA-2025": 12, "NA-2026": 42 },
  });
  expect(nextDocNumber(undefined, "FA", new Date(2027, 0)).number).toBe("FA-2027-001");
});
