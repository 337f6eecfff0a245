import { expect, test } from "vitest";
import { unitInEuros } from "./currency-wording.ts";

test.each([
  ["Cena cívky (Kč)", "Cena cívky (€)"],
  ["Obsluha (Kč za hodinu tisku)", "Obsluha (€ za hodinu tisku)"],
  ["Kobra (120 W · 0,44 Kč/h)", "Kobra (120 W · 0,44 €/h)"],
  ["Kč/ks", "€/ks"],
  ["Nabídka uložena (249,65 Kč).", "Nabídka uložena (249,65 Kč)."],
  ["CZK (Kč)", undefined],
  // As a browser translates it.
  ["Cena cívky (CZK)", "Cena cívky (EUR)"],
])("a unit changes, an amount doesn't: %s", (text, shown) => {
  expect(unitInEuros(text, false)).toBe(shown);
});

test("English units change, too", () => {
  expect(unitInEuros("Price of a spool (CZK)", true)).toBe("Price of a spool (EUR)");
  expect(unitInEuros("Cena cívky (Kč)", true)).toBe("Cena cívky (Kč)");
});
