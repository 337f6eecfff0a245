import { expect, test } from "vitest";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";
import { buildShoppingItems, shoppingText } from "./shopping-items.ts";

const lines = [0, 1, 2, 3, 4].map(
  (qty): SpoolRecord => ({ id: qty, label: `${qty}`, material: "PLA", qty, net: 1000, left: 100, priceCents: 49_900 }),
);

test.each([
  [{ emptyQty: 0, minQty: 1 }, [2, 1]],
  [{ emptyQty: 1, minQty: 3 }, [4, 3, 2, 1]],
  [{ emptyQty: 2, minQty: 1 }, [3, 2, 1]],
])("with the limits %j so many spools are bought: %j", (limits, needs) => {
  expect(buildShoppingItems(lines, limits).map(({ need }) => need)).toEqual(needs);
});

test("the list says what it costs", () => {
  const items = buildShoppingItems(lines, { emptyQty: 0, minQty: 0 });
  expect(shoppingText(items, (cents) => `${cents / 100} Kč`).slice(1)).toEqual([
    "- 1× 0 (PLA) — skladem 0 ks, cca 499 Kč",
    "Odhad celkem: 499 Kč",
  ]);
});
