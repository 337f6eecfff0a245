import { expect, test } from "vitest";
import type { PrinterRecord, PrintLogRecord, QuoteRecord, SpoolRecord } from "../../core/model/workshop-records.ts";
import { printerMaintenanceInfo } from "../printers/maintenance.ts";
import { capturedEntry, pctOfSpool, quoteEntry, sourceGroups } from "./log-sources.ts";
import { alertsAfter, gramsTaken } from "./logged-print.ts";

const print = (fields: Partial<PrintLogRecord>) =>
  ({ status: "ok", job: "Držák", pct: 10, hours: 1, ...fields }) as PrintLogRecord;
const printer = (fields: Partial<PrinterRecord>) => ({ id: 1, name: "Anycubic Kobra", ...fields }) as PrinterRecord;
const quote = (fields: Partial<QuoteRecord>): QuoteRecord => ({
  id: 1,
  createdAt: "2026-01-01",
  status: "draft",
  job: { job: "Krabička", qty: 3, hours: 1.25, client: "Jana" },
  spool: { id: 5 },
  cost: { used: 150, total: 1000 },
  meta: { printerName: "Anycubic Kobra" },
  ...fields,
});

test("a quote fills in all its pieces", () => {
  const known = { prints: [], spools: [], printers: [printer({})] };
  expect(quoteEntry(quote({}), known)).toEqual({
    job: "Krabička (3×)",
    spoolId: 5,
    printerId: 1,
    grams: 150,
    hours: 3.8,
    note: "Zákazník: Jana",
    quoteId: 1,
    isTaken: false,
  });
  const half = print({ quoteId: 1, spoolId: 5, grams: 75, isDeducted: true });
  expect(quoteEntry(quote({}), { ...known, prints: [half] })).toMatchObject({ grams: 75, hours: 1.9, isTaken: false });
  expect(quoteEntry(quote({ finished: true }), known)).toMatchObject({ grams: 150, isTaken: true });
  const shares = [150, 3, 1500].map((grams) => pctOfSpool(grams, undefined));
  expect([...shares, pctOfSpool(150, { net: 250 }), pctOfSpool(20, { net: 50 })]).toEqual([15, 1, 100, 60, 20]);
});

test("approved quotes come first, and each successful job once, the newest", () => {
  const quotes = [
    quote({ createdAt: "2026-03-01" }),
    quote({ createdAt: "2026-01-01", status: "approved" }),
    quote({ createdAt: "2026-02-01", status: "printing" }),
  ];
  const prints = [
    print({ createdAt: "2026-01-01", job: "drzak", pct: 99 }),
    print({ createdAt: "2026-01-02" }),
    print({ createdAt: "2026-01-03", status: "fail", job: "Víko" }),
  ];
  const groups = sourceGroups({ quotes, prints, spools: [], printers: [] }, []);
  expect(groups.map(({ sources }) => sources.map(({ text }) => text))).toEqual([
    ["Krabička (3×) · Schváleno · 150 g", "Krabička (3×) · Návrh · 150 g", "Krabička (3×) · Tiskne se · 150 g"],
    ["Držák · 10 % · 1 h"],
  ]);
});

test("a captured print finds its printer by brand, and one without a brand finds none", () => {
  expect(capturedEntry({ brand: "anycubic", status: "fail" }, [printer({})])).toMatchObject({
    printerId: 1,
    status: "fail",
  });
  expect(capturedEntry({ status: "constructor" }, [printer({})])).toMatchObject({
    printerId: undefined,
    status: undefined,
  });
});

test.each([
  [85, 0, { since: 85, remaining: 15, ratio: 85, state: "soon" }],
  [100, 0, { since: 100, remaining: 0, ratio: 100, state: "due" }],
  [120, 120, { total: 120, since: 0, remaining: 100, ratio: 0, state: "ok" }],
])("after %d hours, serviced at %d", (hours, lastServiceHours, expected) => {
  const prints = [print({ printerId: 1, hours }), print({ printerId: 2, hours: 500 })];
  const serviced = printer({ serviceIntervalHours: 100, lastServiceHours });
  expect(printerMaintenanceInfo(serviced, prints)).toMatchObject(expected);
});

const spool = (fields: Partial<SpoolRecord>) =>
  ({ id: 5, label: "PLA", net: 1000, left: 800, qty: 1, ...fields }) as SpoolRecord;

test.each([
  ["the share that somebody typed", 10, {}, {}, 100],
  ["the weight that a slicer gave, to the gram", 12, {}, { grams: 120.5 }, 120.5],
  ["the share again, once somebody has changed it", 20, {}, { grams: 120.5 }, 200],
  ["nothing when the box is unticked", 10, {}, { isWanted: false }, 0],
  ["nothing when the spool is gone", 10, undefined, {}, 0],
  ["nothing for no use", 0, {}, {}, 0],
])("a logged print takes %s", (_, pct, stored, deduction, grams) => {
  expect(gramsTaken(pct, stored && spool(stored), { isWanted: true, grams: 0, ...deduction })).toBe(grams);
});

test("a logged print tells of a spool that runs out and of a printer that wants its service", () => {
  const profile = { emptyQty: 0, minQty: 0 };
  const prints = [print({ printerId: 1, hours: 101 })];
  const records = { spools: [spool({ left: 150 })], printers: [printer({})], prints, profile };
  expect(alertsAfter({ spoolId: 5, printerId: 1 }, records).map(({ kind }) => kind)).toEqual(["low-5", "maint-1"]);
  expect(alertsAfter({ spoolId: null, printerId: null }, records)).toEqual([]);
});
