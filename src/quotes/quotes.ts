/** Prices for customers: the saved quotes with their orders. */
import "./quotes.css";
import type { PrintStock } from "../workshop/workshop-interface.ts";
import type { QuoteDocuments } from "./quote-documents.ts";
import { setupFinishDialog } from "./saved/finish-dialog.ts";
import { createQuoteActions } from "./saved/quote-actions.ts";

export interface QuotesOptions {
  stock: PrintStock;
  /** What is made of a quote for the customer. */
  documents?: QuoteDocuments | undefined;
}

export function setupQuotes({ stock, documents }: QuotesOptions): void {
  stock.addQuoteActions(createQuoteActions({ stock, documents, finishOrder: setupFinishDialog(stock) }));
}
