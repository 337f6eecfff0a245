import { expect, test } from "vitest";
import { cents, partOf, percentOf, printPrice, roundedAmount } from "./money.ts";

// In binary fractions each of these amounts falls a little short of its half.
test.each([
  [8.575, 858],
  [1.005, 101],
  [10.235, 1024],
  [9_999_999.995, 1_000_000_000],
  [8.574, 857],
])("%d is %i hundredths", (amount, hundredths) => {
  expect(cents(amount)).toBe(hundredths);
  expect(roundedAmount(amount)).toBe(hundredths / 100);
});

test("a half of a hundredth goes up in shares, too", () => {
  expect(percentOf(350, 33.3)).toBe(117); // 116.55
  expect(percentOf(50, 1.1 + 1.9)).toBe(2); // 1.5
  expect(percentOf(2500, 1.14)).toBe(29); // 28.5, which is 28.499999… to a computer
  expect(partOf(49_900, 12.5, 1000)).toBe(624); // 623.75
  expect(partOf(1001, 1, 2)).toBe(501);
  expect(partOf(1001, 1, 0)).toBe(0);
});

test("a print costs what it takes, and each of its parts is a whole hundredth", () => {
  // By hand: 2.5 h at 100 W are 0.25 kWh; 0.25 × 6.7 = 1.675, 2.5 × 3.43 = 8.575.
  const effort = {
    material: 1000,
    hours: 2.5,
    watts: 100,
    kwh: 6.7,
    wearPerHour: 3.43,
    labor: 50,
    markup: 0,
    discount: 0,
  };
  expect(printPrice(effort)).toMatchObject({ energy: 168, wear: 858, labor: 5000, net: 7026, total: 7026 });
  expect(printPrice({ ...effort, markup: 25, shipping: 99, discount: 10, vatRate: 21 })).toMatchObject({
    markup: 1757,
    shipping: 9900,
    discount: 1868,
    net: 16_815,
    vat: 3531,
    total: 20_346,
  });
  expect(printPrice({ ...effort, minPrice: 150, vatRate: 21 })).toMatchObject({
    minApplied: true,
    net: 15_000,
    vat: 3150,
  });
});
