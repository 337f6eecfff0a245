import { expect, test } from "vitest";
import {
  afterPrint,
  calcStats,
  gramsInStock,
  spoolPct,
  spoolQty,
  stockLevel,
  stockValue,
  withPct,
  withPieces,
  withUse,
} from "../../core/model/stock-rules.ts";
import type { PrintLogRecord, SpoolRecord } from "../../core/model/workshop-records.ts";
import { deliveredSpool, enteredSpool } from "./new-spool.ts";
import { pctAlert, piecesAlert, printAlert } from "./spool-alerts.ts";
import { NO_FILTERS, passes, stillOffered } from "./spool-filter.ts";

const LIMITS = { emptyQty: 0, minQty: 1 };

const spool = (qty: number | undefined, left: number, net = 1000): SpoolRecord => ({
  id: 7,
  label: "PLA",
  material: "PLA",
  net,
  left,
  priceCents: 50_000,
  ...(qty === undefined ? {} : { qty }),
});

test("pieces and per cent, also of old and odd records", () => {
  expect([spool(2.6, 0), spool(-1, 0), spool(undefined, 5), spool(undefined, 0)].map(spoolQty)).toEqual([3, 0, 1, 0]);
  expect([spool(1, 250), spool(1, 1200), spool(1, 5, 0)].map(spoolPct)).toEqual([25, 100, 0]);
  expect([0, 1, 2].map((pieces) => stockLevel(pieces, LIMITS))).toEqual(["empty", "min", "ok"]);
  expect([2, 3].map((pieces) => stockLevel(pieces, { emptyQty: 2, minQty: 1 }))).toEqual(["empty", "ok"]);
});

test("spools that nobody has opened count, in grams and in money", () => {
  const lines = [spool(3, 400), spool(1, 400), spool(undefined, 400), spool(0, 0)];
  expect(lines.map(gramsInStock)).toEqual([2400, 400, 400, 0]);
  expect(lines.map((line) => stockValue([line]))).toEqual([120_000, 20_000, 20_000, 0]);
});

test("the first spool that comes is opened, the last one that goes takes its rest along", () => {
  expect(withPieces(spool(0, 0), 1)).toMatchObject({ qty: 1, left: 1000 });
  expect(withPieces(spool(2, 300), 1)).toMatchObject({ qty: 3, left: 300 });
  expect(withPieces(spool(1, 300), -1)).toMatchObject({ qty: 0, left: 0 });
  expect(withPct(spool(2, 50), -10)).toMatchObject({ qty: 2, left: 0 });
});

test("what the open spool doesn't hold comes from the next one on the shelf", () => {
  expect(afterPrint(spool(2, 333.33), 10)).toMatchObject({ qty: 2, left: 323.33 });
  expect(afterPrint(spool(3, 80), 200)).toMatchObject({ qty: 2, left: 880 });
  expect(afterPrint(spool(2, 100), 100)).toMatchObject({ qty: 1, left: 1000 });
  expect(afterPrint(spool(1, 80), 100)).toMatchObject({ qty: 1, left: 0 });
  // An empty one is the first to be thrown away.
  expect(withPieces(spool(3, 0), -1)).toMatchObject({ qty: 2, left: 1000 });
});

test.each([0, 3])("a spool that comes for one with %d g counts once, whenever the used-up one is taken off", (left) => {
  const after = (...uses: { pieces?: number; grams?: number }[]) =>
    gramsInStock(uses.reduce((all, use) => withUse(all, { by: 1, at: "2030-01-01", ...use }), spool(1, left)));
  const [more, less, print] = [{ pieces: 1 }, { pieces: -1 }, { grams: 100 }];
  expect(after(more), "never").toBe(1000 + left);
  expect([after(less, more), after(more, less)], "before and after").toEqual([1000, 1000]);
  expect([after(more, print), after(more, print, less), after(more, less, print)]).toEqual([
    900 + left,
    900 + left,
    900,
  ]);
  const real = [after(more, print, less, less), after(more, print, more, less), after(more, more, print, print, less)];
  expect(real, "any other one is a real one").toEqual([0, 900 + left, 800 + left]);
});

test("a print that goes on to the next spool leaves any later piece to be taken off", () => {
  const use = { by: 1, at: "2030-01-01" };
  expect(withUse(withUse(spool(3, 100), { ...use, grams: 200 }), { ...use, pieces: -1 })).toMatchObject({
    qty: 1,
    left: 900,
  });
});

test("alerts name what is sold out and what runs low", () => {
  const kinds = [
    piecesAlert(spool(0, 0), LIMITS),
    piecesAlert(spool(1, 900), LIMITS),
    piecesAlert(spool(2, 10), LIMITS),
    pctAlert(spool(1, 0)),
    pctAlert(spool(1, 200)),
    pctAlert(spool(1, 210)),
    printAlert(spool(2, 0), LIMITS),
    printAlert(spool(2, 150), LIMITS),
    printAlert(spool(2, 900), LIMITS),
  ].map((alert) => alert?.kind.split("-")[0]);
  expect(kinds).toEqual(["empty", "low", undefined, "empty", "low", undefined, "empty", "low", undefined]);
});

test("cancelled prints don't count towards the success rate", () => {
  const prints = [..."okkkfcccc"].map((letter) => ({ status: { f: "fail", c: "cancel" }[letter] ?? "ok" }));
  expect(calcStats(prints as PrintLogRecord[])).toEqual({ ok: 4, fail: 1, cancel: 4, total: 9, rate: 80 });
  expect(calcStats(prints.slice(5) as PrintLogRecord[]).rate).toBeNull();
});

test("a new spool takes the catalogue's names, and its label from them", () => {
  const entry = { label: "", material: "PETG", brand: "", color: "cerna", printTemp: "", hex: "", net: 750 };
  const stored = enteredSpool({ ...entry, quality: "", finish: "satin", qty: 1, pct: 50, price: 1.005 });
  expect(stored).toMatchObject({ label: "PETG · Černá", color: "Černá", left: 375, priceCents: 101, finish: "lesk" });
  expect(enteredSpool({ ...entry, quality: "bad", finish: "mat", qty: 0, pct: 100, price: 0 }).left).toBe(0);
  expect(deliveredSpool({ label: "ASA", material: "ASA" })).toMatchObject({
    printTemp: "245–265 °C",
    qty: 1,
    left: 1000,
    priceCents: 49_900,
  });
});

test("spools are found by the other names of their brand and finish, and a filter nobody matches any more is dropped", () => {
  const silk: SpoolRecord = { ...spool(1, 500), brand: "Prusament", color: "Modrá", finish: "silk", label: "Modrá" };
  for (const query of ["prusa research", "silk", "hedvabi", "modra pla"]) {
    expect(passes(silk, { ...NO_FILTERS, query }), query).toBe(true);
  }
  expect(passes(silk, { ...NO_FILTERS, quality: "bad" })).toBe(false);
  const filters = { ...NO_FILTERS, brand: "Prusament", color: "Bílá" };
  expect(stillOffered(filters, [silk])).toEqual({ ...NO_FILTERS, brand: "Prusament" });
});
