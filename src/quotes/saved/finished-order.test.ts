import { expect, test } from "vitest";
import { filamentLeft } from "../../core/model/orders.ts";
import type { PrinterRecord, PrintLogRecord, QuoteRecord, SpoolRecord } from "../../core/model/workshop-records.ts";
import { extraCuts, finishedOrder, type OrderEnd, shareToLog, withoutExtras } from "./finished-order.ts";

const spool: SpoolRecord = { id: 7, label: "PLA · Černá", material: "PLA", net: 800, left: 500, priceCents: 40_000 };
const printer = { id: 3, name: "Dílna 250", timeFactor: 1 } as PrinterRecord;
const stock = { spools: [spool], prints: [], printers: [printer] };
const end: OrderEnd = {
  actualHours: 0,
  takesFilament: true,
  isLogged: true,
  printerId: 3,
  createdAt: "2026-12-20T10:00:00.000Z",
};
const quote: QuoteRecord = {
  id: 1,
  createdAt: "2026-12-01",
  status: "approved",
  job: { job: "Držák", qty: 2, hours: 1.5 },
  spool: { id: 7, label: "PLA · Černá" },
  cost: { used: 40, total: 9097 },
};
const part = (grams: number, id: number | null) => ({ name: "", material: "PLA", hours: 1, grams, spool: { id } });

test("a calculated order takes its filament off the spool and is logged with all its pieces", () => {
  expect(finishedOrder(quote, stock, end)).toEqual({
    quote: { ...quote, status: "done", statusAt: end.createdAt, finished: true, isTaken: true, actualHours: null },
    spools: [{ ...spool, qty: 1, left: 460, uses: [{ by: 1, at: end.createdAt, grams: 40 }] }],
    printer: undefined,
    print: {
      createdAt: end.createdAt,
      job: "Držák",
      spoolId: 7,
      spoolLabel: "PLA · Černá",
      printerId: 3,
      printerName: "Dílna 250",
      pct: 5,
      hours: 3,
      status: "ok",
      reason: "",
      note: "Zakázka 2 ks",
      quoteId: 1,
      isDeducted: true,
    },
  });
});

test("what the log says to be taken isn't taken again, nor logged, whichever version has logged it", () => {
  const logged = { quoteId: 1, status: "ok", isDeducted: true, spoolId: 7, pct: 3, hours: 1 } as PrintLogRecord;
  const ended = (...prints: PrintLogRecord[]) => {
    const { spools, print } = finishedOrder(quote, { ...stock, prints }, end);
    return [spools[0]?.uses?.[0]?.grams, print?.hours];
  };
  expect(ended({ ...logged, grams: 30 })).toEqual([10, 0.75]);
  expect(ended(logged), "3 % of a spool").toEqual([16, 1.2]);
  expect(ended({ ...logged, spoolId: 9, grams: 30 }), "from another spool").toEqual([10, 0.75]);
  expect(ended({ ...logged, status: "fail" }, { ...logged, quoteId: 2 }, { ...logged, isDeducted: false })[0]).toBe(40);
  expect(ended({ ...logged, grams: 50 })[0]).toBeUndefined();
});

test("an order of which nothing is logged is logged whole, and one that is logged isn't, whatever it weighs", () => {
  const order = { ...quote, cost: { used: 37.02, total: 9097 } };
  const print = (isDeducted: boolean) =>
    ({ quoteId: 1, status: "ok", isDeducted, spoolId: 7, grams: isDeducted ? 18.5 : 0 }) as PrintLogRecord;
  const share = (...prints: PrintLogRecord[]) => shareToLog(order, { ...stock, prints });
  expect([share(), share(print(true)), share(print(false)), share(print(true), print(false))]).toEqual([1, 0.5, 0, 0]);
});

test.each([
  { order: "a piece that took less", planned: [100], taken: [80], left: 20, isSlack: true },
  { order: "half a piece", planned: [100], taken: [50], left: 50 },
  { order: "four of five pieces", qty: 5, planned: [20], taken: [80], left: 20 },
  { order: "five pieces that took less", qty: 5, planned: [20], taken: [88], left: 12, isSlack: true },
  { order: "many pieces that took less", qty: 50, planned: [2], taken: [92], left: 8, isSlack: true },
  { order: "one of two colours, which took less", planned: [60, 40], taken: [55, 0], left: 40 },
])("the log tells $order from the whole order", ({ qty = 1, planned, taken, left, isSlack }) => {
  const prints = taken.map(
    (grams, id) => ({ quoteId: 1, status: "ok", isDeducted: grams > 0, spoolId: id, grams }) as PrintLogRecord,
  );
  const order = { ...quote, job: { ...quote.job, qty }, parts: planned.map(part) };
  const rests = filamentLeft(order, { ...stock, prints });
  expect(rests.map(({ grams, isSlack }) => [grams, isSlack])).toEqual([[left, isSlack]]);
  const { quote: ended } = finishedOrder(order, { ...stock, prints }, { ...end, takesFilament: false });
  expect(filamentLeft(ended, { ...stock, prints }), "after its end").toEqual(isSlack ? [] : rests);
});

test("beside another colour that is missing, a small part that may not be printed yet is taken when somebody says so", () => {
  const known = { ...stock, spools: [spool, { ...spool, id: 8 }] };
  const order = { ...quote, job: { ...quote.job, qty: 1 }, parts: [part(87.6, 7), part(21.9, 7), part(5.8, 8)] };
  const taken = (logged: number, changes: Partial<OrderEnd> = {}) => {
    const prints = [{ quoteId: 1, status: "ok", isDeducted: true, spoolId: 7, grams: logged } as PrintLogRecord];
    const { spools } = finishedOrder(order, { ...known, prints }, { ...end, ...changes });
    return spools.map(({ id, uses }) => [id, uses?.[0]?.grams]);
  };
  const [white, black] = [
    [8, 5.8],
    [7, 21.9],
  ];
  expect([taken(87.6), taken(87.6, { takesDoubtful: true })]).toEqual([[white], [white, black]]);
  expect(taken(105, { takesDoubtful: true }), "all is printed").toEqual([white]);
});

test("an order that was paid in advance stays paid", () => {
  const { quote: done, spools } = finishedOrder({ ...quote, status: "paid" }, stock, end);
  expect([done.status, done.finished, spools.length]).toEqual(["paid", true, 1]);
});

test("parts on one spool are taken together, never below nothing", () => {
  const model = { ...quote, job: { ...quote.job, qty: 3 }, parts: [part(12.5, 7), part(7.5, 7), part(50, null)] };
  expect(finishedOrder(model, stock, end).spools).toMatchObject([{ id: 7, left: 440 }]);
  const short = { ...stock, spools: [{ ...spool, left: 15 }] };
  expect(finishedOrder(model, short, end).spools[0]?.left).toBe(0);
  const untouched = finishedOrder(model, stock, { ...end, takesFilament: false });
  expect(untouched).toMatchObject({ spools: [], print: { spoolId: 7 } });
  expect(filamentLeft(untouched.quote, stock), "for whoever logs it later").toContainEqual({ spoolId: 7, grams: 60 });
});

test("generic filament is logged by its name and takes nothing", () => {
  const generic = { ...quote, spool: { id: null, label: "PETG (obecné)" } };
  expect(finishedOrder(generic, stock, end)).toMatchObject({
    spools: [],
    print: { spoolId: null, spoolLabel: "PETG (obecné)", pct: 0 },
  });
});

test("the real time of an estimated print corrects the printer", () => {
  const took = { ...end, actualHours: 3 };
  const estimated = { ...quote, job: { ...quote.job, hoursRaw: 2 } };
  const changes = finishedOrder(estimated, stock, took);
  expect(changes).toMatchObject({ printer: { timeFactor: 1.3 }, quote: { actualHours: 3 }, print: { hours: 6 } });
  expect(finishedOrder(quote, stock, took).printer).toBeUndefined();
});

test("what was estimated before estimates followed the nozzle corrects none that do", () => {
  const took = { ...end, actualHours: 6 };
  const learned = { ...stock, printers: [{ ...printer, nozzle: 0.2, timeFactor: 3 }] };
  const order = (settings: QuoteRecord["settings"] & object, hoursRaw: number) =>
    finishedOrder({ ...quote, job: { ...quote.job, hoursRaw }, settings }, learned, took).printer;
  expect(order({ layerHeight: 0.2 }, 1.3)).toBeUndefined();
  expect(order({ layerHeight: 0.1, nozzle: 0.2 }, 6)).toMatchObject({ timeFactor: 1, isTimedByNozzle: true });
});

test("bought pieces are taken where they are counted", () => {
  const items = [
    { id: "magnet", name: "Magnet", priceCents: 350, stock: 3 },
    { id: "screw", name: "Šroub", priceCents: 100, stock: null },
  ];
  const extras = items.map(({ id, name, priceCents }) => ({ name, priceCents, perPiece: 4, stockId: id }));
  const cuts = extraCuts({ ...quote, extras }, items);
  expect(cuts).toEqual([{ item: items[0], count: 8 }]);
  expect(withoutExtras(items, cuts, 1, end.createdAt).map(({ stock }) => stock)).toEqual([0, null]);
});
