/** What the quotes ask of the documents that are made from them. */
import type { QuoteRecord, QuoteStatus } from "../core/model/workshop-records.ts";

/** The documents on offer for an order, by the name of their template. */
export const QUOTE_DOCS = {
  quote: "💰 Cenová nabídka",
  deposit: "⚡ Zálohová výzva",
  jobsheet: "🛠️ Zakázkový list",
  handover: "📦 Předávací protokol",
  invoice: "🧾 Faktura",
};
export type QuoteDocument = keyof typeof QUOTE_DOCS;

/** A quote as the customer sees it, saved or not. */
export type QuoteToShow = Pick<
  QuoteRecord,
  "createdAt" | "spool" | "job" | "cost" | "meta" | "currency" | "validDays" | "documents" | "agreed"
> & {
  /** A quote that isn't saved yet has none. */
  readonly status?: QuoteStatus;
};

export interface QuoteDocuments {
  /** Opens the page of a new quote for printing, or for saving as a PDF; false when it could only be downloaded. */
  print(quote: QuoteToShow): boolean;
  /** Saves the page of a new quote as a file. */
  download(quote: QuoteToShow): void;
  /** The same for a saved quote, which remembers what it has told the customer. */
  issue(quote: QuoteRecord, as: "print" | "download"): Promise<void>;
  /** Opens the card with everything that goes to the customer with the finished order. */
  openOrderCard(quote: QuoteRecord): void;
  /** Opens a document in the studio, filled from the quote. False when somebody calls it off. */
  openStudioWith(document: QuoteDocument, quote: QuoteRecord): Promise<boolean>;
}
