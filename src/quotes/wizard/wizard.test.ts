import { expect, test } from "vitest";
import { Refusal } from "../../core/model/refusal.ts";
import type { QuoteRecord, SpoolRecord } from "../../core/model/workshop-records.ts";
import { computeQuote, genericPricesIn, materialCents } from "../pricing.ts";
import { genericChoice, matchingChoice, spoolChoice } from "./material-choice.ts";
import { modelQuote, type QuoteFacts } from "./model-quote.ts";
import { estimateParts } from "./part-estimates.ts";
import { createPartFigures } from "./part-figures.ts";
import { priceRows, priceWarnings, recentTax } from "./price-texts.ts";
import { type ChosenPart, fileLines, modelLines, type QuoteLine } from "./quote-lines.ts";

const spool = (id: number, material: string, hex: string): SpoolRecord => ({
  id,
  material,
  hex,
  label: `${material} ${id}`,
  net: 1000,
  left: 90,
  priceCents: 50_000,
});
const spools = [spool(1, "PLA", "#f01010"), spool(2, "PETG", "#22262e"), spool(3, "PETG", "#f1f5f9")];

test.each([
  ["PLA", "#ff0000", "spool:1"],
  ["PLA", "#00ff00", "gen:PLA"],
  ["PETG", "", "spool:2"],
  ["PETG", "FFFFFF", "spool:3"],
  ["NYLON", "#ff0000", "gen:PLA"],
  ["TPU", "", "gen:TPU"],
  ["", "#ff0000", "spool:1"],
])("a slicer's %s %s is printed from %s", (type, color, choice) => {
  expect(matchingChoice({ grams: 1, type, color }, spools)).toBe(choice);
});

const part = (id: string, extra: ChosenPart["extra"] = []): ChosenPart => ({
  id,
  name: `Díl ${id}`,
  isPriced: true,
  choice: spoolChoice(spools[0]!),
  extra,
});

test("a part in two colours takes its share of each filament, and its time once", () => {
  const parts = [
    part("a", [{ choice: genericChoice("TPU"), share: 30 }]),
    part("b"),
    { ...part("c"), isPriced: false },
  ];
  const estimates = new Map(parts.map(({ id }) => [id, { grams: 12.3, hours: 2 }]));
  const lines = modelLines(parts, estimates, spools);
  expect(lines.map(({ bodyId, grams, hours, material }) => [bodyId, grams, hours, material])).toEqual([
    ["a", 8.61, 2, "PLA"],
    ["a", 3.69, 0, "TPU"],
    ["b", 12.3, 2, "PLA"],
  ]);
});

test("shares of more than the whole part are taken in proportion", () => {
  const extra = ["PETG", "TPU"].map((material) => ({ choice: genericChoice(material), share: 60 }));
  const lines = modelLines([part("a", extra)], new Map([["a", { grams: 12, hours: 1 }]]), spools);
  expect(lines.map(({ grams }) => grams)).toEqual([0, 6, 6]);
});

test("a sliced plate is divided among its products", () => {
  const filaments = [
    { grams: 40, type: "PLA", color: "" },
    { grams: 10, type: "", color: "" },
  ];
  const file = { name: "a.3mf", seconds: 7200, filaments, choices: ["spool:1", "gen:PETG"] };
  expect(fileLines(file, 4, spools)).toEqual([
    { name: "Filament 1 (PLA)", grams: 10, hours: 0.5, spool: spools[0], material: "PLA" },
    { name: "Filament 2", grams: 2.5, hours: 0, spool: null, material: "PETG" },
  ]);
});

test("the price is told with what belongs to it, and what is missing is named", () => {
  const lines = modelLines([part("a")], new Map([["a", { grams: 30, hours: 1.5 }]]), spools);
  const magnet = { id: "m", name: "Magnet", priceCents: 350, stock: 3 };
  const quote = computeQuote({
    parts: lines,
    extras: [{ name: "Magnet", priceCents: 350, perPiece: 4, stockId: "m" }],
    qty: 4,
    rates: { kwh: 0, markup: 0, vatRate: 21, discount: 10 },
  });
  // By hand: 120 g at 0.50 Kč, 16 magnets at 3.50 Kč; less 10 %; and 21 % tax.
  expect(priceRows(quote, (cents) => String(cents)).map(({ text, amount }) => [text, amount])).toEqual([
    ["Materiál (120 g)", "6000"],
    ["Další položky", "5600"],
    ["Sleva 10 %", "−1160"],
    ["Bez DPH", "10440"],
    ["DPH 21 %", "2192"],
    ["Celkem", "12632"],
    ["3158 za kus · 4 ks", undefined],
  ]);
  const estimated = [{ name: "Díl a", estimate: { grams: 0, hours: 0, error: "Model nemá výšku." } }];
  expect(priceWarnings(quote, { hasPrinter: true, items: [magnet], estimated })).toEqual([
    "⚠ Na cívce PLA 1 zbývá 90 g, zakázka potřebuje ~120 g.",
    "⚠ Magnet: skladem 3 ks, zakázka potřebuje 16 ks.",
    "⚠ Díl a: odhad se nepovedl (Model nemá výšku.).",
  ]);
});

test("a price without tax is pointed out to a workshop that pays some, until its quotes are all without", () => {
  const quotes = [21, 0, 0, 0, 0, 0].map((vatRate, day) => ({ createdAt: `2026-03-0${day + 1}`, cost: { vatRate } }));
  const told = [2, 5, 6].map((count) => {
    const surroundings = { hasPrinter: true, recentTax: recentTax(quotes.slice(0, count) as QuoteRecord[]) };
    const price = computeQuote<QuoteLine>({
      parts: modelLines([part("a")], new Map([["a", { grams: 1, hours: 1 }]]), spools),
    });
    return priceWarnings(price, { ...surroundings, items: [], estimated: [] });
  });
  const warning = ["⚠ Cena je bez DPH, minule bylo 21 %. Sazbu změníš v Sazbách."];
  expect(told).toEqual([warning, warning, []]);
});

test("a workshop that reckons in euros begins with usual prices in euros, and keeps its own", () => {
  const prices = genericPricesIn("EUR", { PETG: 30 });
  const material = (name: string) => materialCents({ grams: 50, hours: 1, material: name }, prices);
  expect([material("PLA"), material("PETG")]).toEqual([100, 150]);
});

test("a quote without a spool is known by its filaments", () => {
  const parts = ["PLA", "PETG", "PLA"].map((material) => ({ name: "", grams: 1, hours: 1, spool: null, material }));
  const facts = { customer: { name: "Jana" }, profile: {}, printer: {} } as unknown as QuoteFacts;
  const { spool, job, cost } = modelQuote(computeQuote({ parts, qty: 2 }), facts);
  expect(spool).toEqual({ id: null, label: "PLA (obecné), PETG (obecné)", material: "PLA" });
  expect(job).toMatchObject({ client: "Jana", qty: 2, amount: 3, hours: 3 });
  expect(cost).toMatchObject({ used: 6, hours: 6 });
});

test("the parts of a sliced model take together what the slicer says, until one is printed from something else", () => {
  const print = { grams: 30, hours: 3, material: "PLA", layerHeight: 0.2, infill: 25, walls: 2, printerName: "" };
  const figures = createPartFigures();
  const taken = () => Array.from(figures.known(), ([id, { grams, hours }]) => [id, grams, hours]);
  figures.begin(["a"], print);
  expect(taken()).toEqual([["a", 30, 3]]);
  figures.begin(["a", "b"], print);
  figures.add("a", { grams: 5, hours: 1 });
  expect(taken()).toEqual([]);
  figures.add("b", { grams: 15, hours: 1 });
  expect(taken()).toEqual([
    ["a", 7.5, 1.5],
    ["b", 22.5, 1.5],
  ]);
  figures.forget("b");
  expect(taken()).toEqual([["a", 5, 1]]);
});

test("a part that cannot be estimated doesn't keep the others from it", async () => {
  const editor = {
    whenReady: async () => false,
    printTriangles(id = "") {
      if (id === "a") throw new Refusal("Model nemá výšku.");
      return new Float32Array();
    },
  };
  const known: unknown[] = [];
  const parts = ["a", "b"].map((id) => ({ id, profile: {} as never }));
  await estimateParts(editor, async () => ({ grams: 12.345, seconds: 5400 }) as never, parts, {
    onProgress() {},
    onPart: (...part) => known.push(part),
    signal: new AbortController().signal,
  });
  expect(known).toEqual([
    ["a", { grams: 0, hours: 0, error: "Model nemá výšku." }],
    ["b", { grams: 12.3, hours: 1.5 }],
  ]);
});
