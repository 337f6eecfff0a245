import { expect, test } from "vitest";
import type { ActivePrinter } from "../core/model/bed-fit.ts";
import { estimateText, modelChecks, stockRow } from "./print-checks.ts";

const printer = { name: "Dílna", bedX: 250, bedY: 210, bedZ: 220 } as ActivePrinter;
const report = { errors: [], warnings: [], dimensions: [62.54, 30, 250], triangles: 12 } as const;
const supports = [{ level: "ok", text: "Bez převisů, podpěry nejsou potřeba." }] as const;

test("errors come first, warnings last, and each says whether to print", () => {
  const full = { ...report, errors: ["Chyba"], warnings: ["Pozor"] };
  expect(modelChecks(full, printer, supports)).toEqual({
    rows: [
      { level: "bad", text: "Chyba" },
      {
        level: "ok",
        text: "62,5 × 250 mm, výška 30 mm · ✓ Vejde se na Dílna (250×210×220 mm) · otoč o 90°",
      },
      ...supports,
      { level: "warn", text: "Pozor" },
    ],
    printable: false,
  });
  const tall = { ...report, dimensions: [10, 230, 10] } as const;
  expect(modelChecks(tall, printer, [])).toMatchObject({ rows: [{ level: "bad" }], printable: false });
  expect(modelChecks(tall, undefined, [])).toMatchObject({ rows: [{ level: "warn" }], printable: true });
});

test.each([
  [59.6, "1h 0m"],
  [45, "45m"],
  [67.5, "1h 8m"],
])("a print of %d minutes", (minutes, time) => {
  expect(
    estimateText({ minutes, grams: 12.34, meters: 4.05, layerHeight: 0.2, infillPct: 15, isSliced: false }, "PLA"),
  ).toBe(
    `Odhad: ${time} · 12.3 g PLA (4.05 m) při vrstvě 0,2 mm a 15 % výplně. Platí pro běžný slicer, offline slicer ukáže čas svého G-code.`,
  );
});

test.each([
  [12.3, "ok", "Na skladě je 12 g PLA – stačí."],
  [0.4, "warn", "Na skladě je jen 0 g PLA, potřeba ~12.3 g."],
  [0, "bad", "Na skladě nemáš žádný PLA."],
])("%d g on the shelf", (grams, level, text) => {
  expect(stockRow(12.34, "PLA", { grams, any: true })).toEqual({ level, text });
  expect(stockRow(12.34, "PLA", { grams, any: false })).toBeUndefined();
});
