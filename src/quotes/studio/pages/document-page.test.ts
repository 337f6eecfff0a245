import { expect, test } from "vitest";
import { cleanQuoteDesign } from "../../documents/quote-design.ts";
import { buildDefaultDoc } from "./default-documents.ts";
import { buildStudioDocumentHtml } from "./document-page.ts";
import type { StudioDocument, TemplateId } from "./studio-document.ts";

const IBAN = "CZ65 0800 0000 1920 0014 5399";
const sold = { items: [{ name: "Díl", qty: 2.5, unit: "", unitPrice: 100 }], iban: IBAN, vatRate: 0 };

function page(id: TemplateId, changed: Partial<StudioDocument> = {}, logo = ""): string {
  const document = { ...buildDefaultDoc(id), ...sold, ...changed };
  return buildStudioDocumentHtml(document, { design: cleanQuoteDesign({}), logo, currencyCode: "CZK" });
}

/** What each line of the totals says. */
const totals = (html: string) =>
  Array.from(
    html.slice(html.indexOf('class="totals"')).matchAll(/<dt>(.*?)<\/dt><dd>(.*?)<\/dd>/g),
    ([, name, value]) => `${name}: ${value}`.replace(/\s/g, " "),
  );

test("the totals say only what differs from the price to pay", () => {
  expect(totals(page("quote"))).toEqual(["Celkem k úhradě: 250,00 Kč"]);
  expect(totals(page("invoice", { discountPct: 10, vatRate: 21 }))).toEqual([
    "Mezisoučet: 250,00 Kč",
    "Sleva (10 %): −25,00 Kč",
    "Základ daně: 225,00 Kč",
    "DPH (21 %): 47,25 Kč",
    "Celkem k úhradě: 272,25 Kč",
  ]);
  const returned = { items: [{ name: "Díl", qty: -1, unit: "ks", unitPrice: 100 }] };
  expect(totals(page("invoice", { ...returned, discountPct: 10 }))).toEqual([
    "Mezisoučet: -100,00 Kč",
    "Sleva (10 %): 10,00 Kč",
    "Ve váš prospěch: 90,00 Kč",
  ]);
  expect(totals(page("deposit"))).toEqual([
    "Mezisoučet: 250,00 Kč",
    "Celková cena zakázky: 250,00 Kč",
    "Záloha k úhradě (50 %): 125,00 Kč",
  ]);
});

test("a price of one piece is shown as it was typed, so that its line can be checked", () => {
  const screws = page("invoice", { items: [{ name: "Šrouby", qty: 1000, unit: "ks", unitPrice: 0.335 }] });
  expect(screws.replace(/<[^>]+>/g, " ")).toMatch(/1\s000 ks\s+0,335\sKč\s+335,00\sKč/);
});

test("a payment code needs an account, an amount, and to be asked for", () => {
  expect(page("invoice")).toContain("<svg");
  for (const changed of [{ showQr: false }, { iban: "" }, { iban: "CZ12" }, { items: [] }]) {
    expect(page("invoice", changed)).not.toContain("<svg");
  }
  const handover = page("handover");
  for (const priced of ["<svg", IBAN, "Kč"]) expect(handover).not.toContain(priced);
});

test("nothing that was typed changes the page's structure, and no picture is fetched", () => {
  const attack = `"><script>alert('1')</script>&`;
  const texts = Object.fromEntries(
    Object.entries(buildDefaultDoc("handover"))
      .filter(([name, value]) => typeof value === "string" && name !== "templateId")
      .map(([name]) => [name, attack]),
  );
  const lists = {
    items: [{ name: attack, unit: attack, qty: 1, unitPrice: 1 }],
    checklist: [{ label: attack, checked: true }],
  };
  const html = page("handover", { ...texts, ...lists, showPrices: true, showQr: true }, "https://example.com/logo.png");
  expect(html.match(/<script>/g)).toHaveLength(1);
  expect(html).not.toContain("alert('1')");
  expect(html).not.toContain("<img");
  expect(page("quote", {}, "data:image/png;base64,AAAA")).toContain(
    '<img class="logo" src="data:image/png;base64,AAAA"',
  );
});
