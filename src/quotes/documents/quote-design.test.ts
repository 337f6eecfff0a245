import { expect, test } from "vitest";
import { cleanQuoteDesign, type QuoteDesign } from "./quote-design.ts";

test.for<[field: keyof QuoteDesign, stored: unknown, cleaned: unknown]>([
  ["template", "toString", "modern"],
  ["accent", "#ABCDEF", "#ABCDEF"],
  ["accent", "#abc", "#0f766e"],
  ["logoAlign", "top", "left"],
  ["showBreakdown", "false", true],
  ["zipInclude3mf", 1, false],
  ["iban", `  ${"CZ65 ".repeat(12)}`, "CZ65 ".repeat(12).slice(0, 48)],
  ["validDays", 0, 1],
  ["validDays", 400, 365],
  ["validDays", 14.5, 15],
  ["validDays", "30", 30],
  ["validDays", null, 14],
  ["zipFolder", "   ", "Zakazka-{nazev}"],
  ["zipThankYou", "", ""],
])("%s: a stored %j is read as %j", ([field, stored, cleaned]) => {
  expect(cleanQuoteDesign({ [field]: stored })[field]).toBe(cleaned);
});

test("a design holds its own fields and no others, whatever was stored", () => {
  expect(cleanQuoteDesign({ extra: 1 })).toEqual(cleanQuoteDesign(["#123456"]));
});
