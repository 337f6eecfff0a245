import { expect, test } from "vitest";
import { printerBrands, printerCatalog } from "./printer-catalog.ts";

test("every printer is there once, with figures that a printer can have", () => {
  expect(new Set(printerCatalog.map(({ name }) => name)).size).toBe(185);
  expect(printerBrands).toHaveLength(25);
  expect([printerBrands.slice(0, 3), printerBrands.slice(-3)]).toEqual([
    ["AnkerMake", "Anycubic", "Artillery"],
    ["TwoTrees", "UltiMaker", "Voron"],
  ]);
  expect(printerBrands.indexOf("Flying Bear") - printerBrands.indexOf("Flashforge")).toBe(2);
  const nozzles = printerCatalog.map(({ nozzle }) => nozzle);
  expect([0.4, 0.05, 0.6, 0.5].map((size) => nozzles.filter((each) => each === size).length)).toEqual([166, 17, 1, 1]);
  const wrong = printerCatalog.filter(
    ({ watts, wearPerHour, bedX, bedY, bedZ }) =>
      !(watts >= 50 && watts <= 650 && wearPerHour >= 7 && wearPerHour <= 65) ||
      !(bedX >= 100 && bedX <= 800 && bedY >= 72 && bedY <= 800 && bedZ >= 100 && bedZ <= 1000),
  );
  expect(wrong).toEqual([]);
  const named = (wanted: string) => printerCatalog.find(({ name }) => name === wanted);
  expect([named("Anycubic Kobra 3 Combo"), named("Creality Ender-3")]).toMatchObject([{ speed: 250 }, { speed: 150 }]);
  const deltas = printerCatalog.filter(({ isDelta }) => isDelta);
  expect(deltas).toHaveLength(6);
  expect(deltas.every(({ bedX, bedY }) => bedX === bedY)).toBe(true);
  const deeper = printerCatalog.filter(({ bedX, bedY }) => bedY > bedX).map(({ model }) => model);
  expect(deeper).toEqual(["X-Smart 3", "2.0 A350T"]);
});
