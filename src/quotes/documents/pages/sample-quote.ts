/** A quote to judge the look of documents by, before there is a real one. */
import type { QuoteRecord } from "../../../core/model/workshop-records.ts";
import type { Workshop } from "../../../workshop/workshop-interface.ts";
import type { QuoteToShow } from "../../quote-documents.ts";
import { quoteMeta, quoteSpool } from "../../record-parts.ts";

const SAMPLE: Pick<QuoteRecord, "job" | "cost" | "spool"> = {
  spool: { id: null, label: "PETG černá", material: "PETG", colorHex: "#22262e" },
  job: { job: "Držák kamery (ukázka)", client: "Jana Nováková", qty: 2, hours: 0, discount: 0 },
  cost: { used: 84, material: 4200, energy: 1200, wear: 2200, labor: 5000, markup: 2520, discount: 0, total: 15120 },
};

/** What the workshop doesn't say of itself yet is made up, so that every part of the page can be judged. */
export function sampleQuote(workshop: Workshop): QuoteToShow {
  const { profile } = workshop;
  const spool = workshop.selected();
  const printer = workshop.selectedPrinter();
  const known = {
    ...profile,
    shopName: profile.shopName || "Moje 3D tisková dílna",
    contact: profile.contact || "dilna@example.cz · 777 123 456",
  };
  return {
    ...SAMPLE,
    ...(spool && { spool: quoteSpool(spool) }),
    createdAt: new Date().toISOString(),
    status: "draft",
    currency: workshop.currencyCode,
    meta: quoteMeta(known, printer ?? { name: "Anycubic Kobra 3 V2" }, null),
  };
}
