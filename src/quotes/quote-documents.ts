/** What the quotes ask of the documents that are made from them. */
import type { NewRecord, QuoteRecord } from "../core/model/workshop-records.ts";

/** The documents on offer for an order, by the name of their template. */
export const QUOTE_DOCS = {
  quote: "💰 Cenová nabídka",
  deposit: "⚡ Zálohová výzva",
  jobsheet: "🛠️ Zakázkový list",
  handover: "📦 Předávací protokol",
  invoice: "🧾 Faktura",
};
export type QuoteDocument = keyof typeof QUOTE_DOCS;

/** A quote as the customer sees it. One that isn't saved yet has no id. */
export type QuoteToShow = NewRecord<QuoteRecord> & Partial<Pick<QuoteRecord, "id">>;

export interface QuoteDocuments {
  /**
   * Opens the page of a quote for printing, or saves it as a file. Says what has become of it: a browser may allow no window, and
   * somebody may call it off.
   */
  issue(quote: QuoteToShow, as: "print" | "download"): Promise<"printed" | "downloaded" | undefined>;
  /** Opens the card with everything that goes to the customer with the finished order. */
  openOrderCard(quote: QuoteRecord): void;
  /** Opens a document in the studio, filled from the quote. False when somebody calls it off. */
  openStudioWith(document: QuoteDocument, quote: QuoteRecord): Promise<boolean>;
}
