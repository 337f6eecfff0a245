import { expect, test } from "vitest";
import type { SpoolRecord } from "../core/model/workshop-records.ts";
import { brands, catalogValue, colors, hasFacet, spoolSwatch } from "./filament-catalog.ts";
import { NO_FILTERS, passes, stillOffered } from "./spools/spool-filter.ts";

const spool = (fields: Partial<SpoolRecord>): SpoolRecord => ({
  id: 1,
  label: "",
  material: "PLA",
  net: 1000,
  left: 1000,
  priceCents: 0,
  ...fields,
});

test.each([
  ["prusa research", brands, "Prusament"],
  ["SunLu", brands, "SUNLU"],
  ["cerna", colors, "Černá"],
  ["  Moje značka ", brands, "Moje značka"],
  ["", brands, ""],
])("%j is stored as the catalogue writes it", (typed, options, stored) => {
  expect(catalogValue(typed, options)).toBe(stored);
});

test.each([
  [{ brand: "Prusa" }, "brand", "Prusament", false],
  [{ label: "PETG Prusa Research Černá" }, "brand", "Prusament", true],
  [{ label: "PLA bilancni" }, "color", "Bílá", false],
  [{ label: "PLA bílá" }, "color", "Bílá", true],
] as const)("%j, %s %s: %s", (fields, facet, value, expected) => {
  expect(hasFacet(spool(fields), facet, value)).toBe(expected);
});

test.each([
  [{ hex: "#ABCDEF", color: "Bílá" }, "#ABCDEF"],
  [{ hex: "url(//example.org/x)", color: "Červená" }, "#e04b53"],
  [{ label: "PETG šedá mat" }, "#7c8798"],
  [{ label: "PETG" }, "#2dd4bf"],
])("the swatch of %j is %s", (fields, swatch) => {
  expect(spoolSwatch(spool(fields))).toBe(swatch);
});

test("spools are found by the other names of their brand and finish, and a filter nobody matches any more is dropped", () => {
  const silk = spool({ brand: "Prusament", color: "Modrá", finish: "silk", label: "Modrá" });
  for (const query of ["prusa research", "silk", "hedvabi", "modra pla"]) {
    expect(passes(silk, { ...NO_FILTERS, query }), query).toBe(true);
  }
  expect(passes(silk, { ...NO_FILTERS, quality: "bad" })).toBe(false);
  const filters = { ...NO_FILTERS, brand: "Prusament", color: "Bílá" };
  expect(stillOffered(filters, [silk])).toEqual({ ...NO_FILTERS, brand: "Prusament" });
});
