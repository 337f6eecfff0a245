import { expect, test } from "vitest";
import { brands, catalogValue, colors, hasFacet, spoolSwatch } from "./filament-catalog.ts";
import type { SpoolRecord } from "./workshop-records.ts";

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
