import { expect, test } from "vitest";
import { type Currency, currency } from "../core/model/money.ts";
import type { WorkshopProfile } from "../core/model/workshop-profile.ts";
import type { QuoteRecord, SpoolRecord } from "../core/model/workshop-records.ts";
import { calculatePrint } from "./calculator/calculate-print.ts";
import { buildCareGuideText } from "./documents/pages/care-card.ts";
import { renderBrandedQuoteHtml } from "./documents/pages/quote-page.ts";
import { cleanQuoteDesign } from "./documents/quote-design.ts";
import type { ShownQuote } from "./documents/shown-quote.ts";
import { computeQuote, type Rates } from "./pricing.ts";
import { buildDefaultDoc } from "./studio/pages/default-documents.ts";
import { buildStudioDocumentHtml } from "./studio/pages/document-page.ts";
import { documentFromQuote, withTaxRate } from "./studio/pages/from-quote.ts";
import type { StudioDocument } from "./studio/pages/studio-document.ts";
import { paymentOf } from "./studio/pages/totals.ts";
import { modelQuote, type QuoteFacts } from "./wizard/model-quote.ts";

interface Case {
  readonly qty: number;
  readonly rates: Partial<Rates>;
  readonly code: Currency;
}

const RATES: readonly Partial<Rates>[] = [
  {},
  { markup: 37.5, discount: 33.3 },
  { shipping: 99, labor: 120.55, discount: 5 },
  { shipping: 99, discount: 95 },
  { minPrice: 1153.74 },
];
const cases: Case[] = [1, 3, 5000].flatMap((qty) =>
  [0, 21, 60].flatMap((vatRate) =>
    RATES.map((rates, i) => ({ qty, code: i % 2 ? "EUR" : "CZK", rates: { ...rates, vatRate } }) as const),
  ),
);

const spool = { id: 7, label: "PETG", material: "PETG", priceCents: 49_900, net: 1000, left: 900 } as SpoolRecord;

/** The same order from the price of a model and from the calculator, which knows of no tax. */
function quotes({ qty, rates, code }: Case): QuoteRecord[] {
  const parts = [{ name: "Díl", grams: 48.37, hours: 2.21, spool, material: "PETG" }];
  const extras = [{ name: "Magnet", priceCents: 333, perPiece: 1.5 }];
  const priced = computeQuote({ parts, extras, qty, rates, printer: { watts: 133, wearPerHour: 2.75 } });
  const facts = { job: "Držák", createdAt: "2026-03-01", currency: code, customer: {}, profile: {}, printer: {} };
  const job = { job: "Držák", qty, hours: 2.21, amount: 48.37, watts: 133, kwh: 6.123, markup: 30, ...rates };
  return [
    { id: 1, ...modelQuote(priced, facts as unknown as QuoteFacts) },
    { id: 2, createdAt: "2026-03-01", status: "draft", currency: code, spool, job, cost: calculatePrint(spool, job) },
  ];
}

const LOOK = { showQrPayment: true, iban: "CZ65 0800 0000 1920 0014 5399" };
const paid = (html: string, caption: string) =>
  Array.from(html.matchAll(new RegExp(`${caption}(?:<[^>]+>|: )+([^<\n]+)`, "g")), ([, amount]) => amount);

test.each(cases)("every paper of an order says one total: $qty pieces, $rates, $code", (given) => {
  const profile = { vatRate: given.rates.vatRate } as WorkshopProfile;
  for (const quote of quotes(given)) {
    const total = currency(quote.cost.total, given.code);
    for (const showBreakdown of [true, false]) {
      const design = cleanQuoteDesign({ ...LOOK, showBreakdown });
      const page = renderBrandedQuoteHtml(quote as ShownQuote, { design });
      expect(paid(page, "Celkem za zakázku")).toEqual([total]);
      expect(paid(page, "Částka")).toEqual([total]);
    }
    const design = cleanQuoteDesign(LOOK);
    const care = buildCareGuideText(quote as ShownQuote, { design, isCustomerModel: false, includedFiles: [] });
    expect(care).toContain(`Celková cena:    ${total}\n`);

    const documents = (["quote", "quick", "invoice", "deposit"] as const).flatMap((id): StudioDocument[] => {
      const fresh = buildDefaultDoc(id, { profile, design });
      const made = documentFromQuote(fresh, quote, "FA-2026-001");
      // Whatever tax somebody finds inside an agreed price, it stays what it is.
      return [made, ...[0, 12, 21].map((rate) => withTaxRate(made, rate))];
    });
    for (const document of documents) {
      const html = buildStudioDocumentHtml(
        { ...document, showQr: false },
        { design, logo: "", currencyCode: given.code },
      );
      const isDeposit = document.templateId === "deposit";
      expect(paid(html, isDeposit ? "Celková cena zakázky" : "Celkem k úhradě")).toEqual([total]);
      if (!isDeposit) expect(paymentOf(document, given.code).amount).toBe(quote.cost.total / 100);
      // Every line, with the tax, can be added up by hand.
      expect(html.includes("DPH (")).toBe(document.vatRate > 0);
    }
  }
});
