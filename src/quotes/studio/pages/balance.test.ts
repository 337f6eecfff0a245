import { expect, test } from "vitest";
import { cleanQuoteDesign } from "../../documents/quote-design.ts";
import { withTaxTitle, withTrueSentences } from "./balance.ts";
import { buildDefaultDoc } from "./default-documents.ts";
import { buildStudioDocumentHtml } from "./document-page.ts";
import type { StudioDocument, TemplateId } from "./studio-document.ts";

const IBAN = "CZ65 0800 0000 1920 0014 5399";
const at = (unitPrice: number) => ({ items: [{ name: "Díl", qty: 1, unit: "ks", unitPrice }] });

/** What somebody reads on the paper: its last sum, whether a code asks for money, and every sentence about that. */
function readPaper(id: TemplateId, changed: Partial<StudioDocument>) {
  const written = withTrueSentences({ ...buildDefaultDoc(id), ...at(1000), iban: IBAN, showQr: true, ...changed });
  const options = { design: cleanQuoteDesign({}), logo: "", currencyCode: "CZK" as const };
  const html = buildStudioDocumentHtml(written, options);
  const [, caption, sum] = /.*<dt>(.*?)<\/dt><dd>(.*?)<\/dd>/s.exec(html) ?? [];
  const code = /K úhradě: ([^<]*)/.exec(html)?.[1];
  const last = `${caption} ${sum}`.replace(/\s/g, " ");
  const { docTitle, intro, note } = written;
  return [last, code?.replace(/\s/g, " "), [docTitle, intro, note].join(" ")];
}

const WHOLE = "1 000,00 Kč";
const PAID: Partial<StudioDocument> = { order: { status: "paid", cost: { used: 1, total: 100_000 } } };
const NOTHING = "Zbývá uhradit 0,00 Kč";

test.each<[TemplateId, string, Partial<StudioDocument>, last: string, code: string | undefined, says: RegExp]>([
  ["invoice", "due", {}, `Celkem k úhradě ${WHOLE}`, WHOLE, /^Faktura Fakturujeme.*převodem na uvedený účet/],
  ["invoice", "without an account", { iban: "" }, `Celkem k úhradě ${WHOLE}`, undefined, /Prosíme o úhradu\. /],
  ["invoice", "after a deposit", { paidDeposit: 400 }, "Zbývá uhradit 600,00 Kč", "600,00 Kč", /Prosíme o úhradu/],
  [
    "invoice",
    "covered",
    { paidDeposit: 1000 },
    "Zbývá uhradit 0,00 Kč",
    undefined,
    /už uhrazena, prosíme neplaťte\. Děk/,
  ],
  ["invoice", "overpaid", { paidDeposit: 1200 }, "Přeplatek 200,00 Kč", undefined, /neplaťte\. Přeplatek vám vrátíme/],
  ["invoice", "paid", PAID, NOTHING, undefined, /už uhrazena, prosíme neplaťte\. Děk/],
  [
    "invoice",
    "above what is paid",
    { ...PAID, ...at(1200) },
    "Zbývá uhradit 200,00 Kč",
    "200,00 Kč",
    /Prosíme o úhradu/,
  ],
  [
    "invoice",
    "besides what is paid",
    { ...PAID, isExtra: true },
    `Celkem k úhradě ${WHOLE}`,
    WHOLE,
    /Prosíme o úhradu/,
  ],
  ["invoice", "free", at(0), "Celkem k úhradě 0,00 Kč", undefined, /Nic neplatíte/],
  [
    "invoice",
    "free in a paid order",
    { ...at(0), order: { status: "paid" } },
    "Celkem k úhradě 0,00 Kč",
    undefined,
    /Nic neplatíte/,
  ],
  [
    "invoice",
    "giving money back",
    { ...at(-1000), vatRate: 21, paidDeposit: 400 },
    "Ve váš prospěch 1 210,00 Kč",
    undefined,
    /^Dobropis Ve Váš prospěch.*neplaťte.*vrátíme/,
  ],
  [
    "invoice",
    "giving money of a paid order back",
    { ...at(-1000), ...PAID },
    `Ve váš prospěch ${WHOLE}`,
    undefined,
    /^Dobropis.*neplaťte/,
  ],
  ["deposit", "due", {}, "Záloha k úhradě (50 %) 500,00 Kč", "500,00 Kč", /Doplatek uhradíte/],
  ["deposit", "of everything", { depositPct: 100 }, `Záloha k úhradě (100 %) ${WHOLE}`, WHOLE, /platby(?!.*Doplatek)/],
  [
    "deposit",
    "of what is left",
    { paidDeposit: 700 },
    "Záloha k úhradě 300,00 Kč",
    "300,00 Kč",
    /platby(?!.*Doplatek)/,
  ],
  [
    "deposit",
    "while it is printed",
    { order: { status: "printing" } },
    "Záloha k úhradě (50 %) 500,00 Kč",
    "500,00 Kč",
    /této části ceny/,
  ],
  ["deposit", "that has come", PAID, "Záloha k úhradě 0,00 Kč", undefined, /už uhrazena, prosíme neplaťte/],
  ["quote", "due", {}, `Celkem k úhradě ${WHOLE}`, WHOLE, /nezávaznou/],
  ["quote", "after a deposit", { paidDeposit: 400 }, "Zbývá uhradit 600,00 Kč", "600,00 Kč", /nezávaznou/],
  ["quick", "of a paid order", PAID, NOTHING, undefined, /Cena je konečná/],
])("%s, %s", (id, _, changed, last, code, says) => {
  expect(readPaper(id, changed)).toEqual([last, code, expect.stringMatching(says)]);
});

test("a sentence follows its document there and back, and what somebody has written stays", () => {
  const invoice = { ...buildDefaultDoc("invoice", { profile: { vatRate: 21 } }), ...at(-5), iban: IBAN };
  const credit = withTrueSentences(invoice);
  expect(credit.docTitle).toBe("Opravný daňový doklad");
  expect(withTrueSentences(withTaxTitle(credit, false)).docTitle).toBe("Dobropis");
  expect(withTrueSentences({ ...credit, ...at(5) })).toMatchObject({ docTitle: invoice.docTitle, note: invoice.note });
  expect(withTrueSentences({ ...invoice, docTitle: "Invoice", note: "Platba předem" })).toMatchObject({
    docTitle: "Invoice",
    note: "Platba předem",
  });
});
