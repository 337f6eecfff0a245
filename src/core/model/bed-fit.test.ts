import { expect, test } from "vitest";
import { checkBedFit } from "./bed-fit.ts";

const wide = { name: "Dílna", bedX: 250, bedY: 210, bedZ: 220 };
const deep = { ...wide, bedX: 210, bedY: 300 };

test.each([
  ["lies straight", [250.05, 220, 210], wide, "✓ Vejde se na Dílna (250×210×220 mm)"],
  ["fits after a quarter turn", [300, 40, 200], deep, "✓ Vejde se na Dílna (210×300×220 mm) · otoč o 90°"],
  ["is too long either way", [300, 40, 200], wide, "⚠ Přesahuje podložku Dílna (250×210×220 mm) — zmenši rozměr"],
  ["is a little too wide", [250.06, 40, 211], wide, "⚠ Přesahuje"],
  ["is too high, and never laid down", [10, 221, 10], wide, "⚠ Přesahuje"],
  ["meets a printer without sizes", [10, 10, 10], { name: "Nová" }, "⚠ Přesahuje podložku Nová (0×0×0 mm)"],
] as const)("a model that %s", (_, [width, height, depth], printer, text) => {
  const fit = checkBedFit(width, height, depth, printer);
  expect(fit.text).toContain(text);
  expect(fit).toMatchObject({ fits: text[0] === "✓", level: text[0] === "✓" ? "ok" : "warn" });
  expect(fit.rotated).toBe(text.endsWith("90°"));
});

test("without a printer everything fits, with a hint", () => {
  expect(checkBedFit(999, 999, 999)).toEqual({ fits: true, level: "none", text: expect.stringContaining("Nastav") });
});
