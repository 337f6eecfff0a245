import { beforeEach, expect, test, vi } from "vitest";
import { ACTIVE_PRINTER_KEY, loadActivePrinter, saveActivePrinter } from "./active-printer.ts";

let stored: Map<string, string>;
beforeEach(() => {
  stored = new Map();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
  return () => vi.unstubAllGlobals();
});

test("the active printer is kept with what its record leaves open, and goes with it", () => {
  const record = { id: 7, name: "Dílna", bedX: 0, watts: 120, note: "u okna" };
  saveActivePrinter(record);
  const sizes = { bedX: 256, bedY: 256, bedZ: 256 };
  const rest = { speed: 150, timeFactor: 1, accel: 0, watts: 120, wearPerHour: 0, nozzle: 0.4 };
  expect(loadActivePrinter()).toEqual({ id: 7, name: "Dílna", ...sizes, ...rest });
  saveActivePrinter(undefined);
  expect(stored.size).toBe(0);
  expect(loadActivePrinter()).toBeUndefined();
});

test.each([
  ["a catalogue printer with another name", { name: "Alfa", isDelta: true }, true],
  ["a printer that somebody calls Delta", { name: "Delta", note: "vedle delta tiskárny", isDelta: false }, false],
  ["an old record of the catalogue", { name: "Alfa", note: "Rychlá Delta (Ø 300 mm)" }, true],
  ["an old record that says so by its name", { name: "Moje delta", note: "u okna" }, true],
  ["an old record with a name that its bed belies", { name: "Delta", bedY: 200 }, false],
])("whether the bed of %s is round", (_, printer, isRound) => {
  saveActivePrinter({ bedX: 300, bedY: 300, bedZ: 400, ...printer });
  expect(Boolean(loadActivePrinter()?.isDelta)).toBe(isRound);
});

test.each([
  ["of the usual nozzle", { nozzle: 0.4 }, 1.5],
  ["that made up for another nozzle before estimates did", { nozzle: 0.2 }, 1],
  ["that corrects estimates for its nozzle", { nozzle: 0.2, isTimedByNozzle: true }, 1.5],
])("a time factor %s", (_, printer, timeFactor) => {
  saveActivePrinter({ name: "Dílna", timeFactor: 1.5, ...printer });
  expect(loadActivePrinter()).toMatchObject({ timeFactor });
});

test.each(["{", "null", '{"name":"","bedX":1,"bedY":1,"bedZ":1}', '{"name":"A","bedX":1,"bedY":0,"bedZ":1}'])(
  "%s is no printer",
  (text) => {
    stored.set(ACTIVE_PRINTER_KEY, text);
    expect(loadActivePrinter()).toBeUndefined();
  },
);
