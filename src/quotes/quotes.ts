/** Prices for customers: the calculator, and the saved quotes with their orders. */
import "./quotes.css";
import type { Session } from "../core/session/session.ts";
import type { PrintStock } from "../workshop/workshop-interface.ts";
import { type QuotePrefill, setupCalculator } from "./calculator/calculator.ts";
import type { QuoteDocuments } from "./quote-documents.ts";
import { setupFinishDialog } from "./saved/finish-dialog.ts";
import { createQuoteActions } from "./saved/quote-actions.ts";

export interface QuotesOptions {
  session: Session;
  stock: PrintStock;
  /** What is made of a quote for the customer. */
  documents?: QuoteDocuments | undefined;
}

export function setupQuotes({ session, stock, documents }: QuotesOptions) {
  const { run, show, onShow } = session;
  const calculator = setupCalculator({ stock, documents });
  onShow("stock", calculator.showProjects);
  stock.addQuoteActions(createQuoteActions({ stock, documents, finishOrder: setupFinishDialog(stock) }));

  return {
    /** Leads to the calculator with what another tool knows of a print. */
    priceOf: (print: QuotePrefill): Promise<void> =>
      run(async () => {
        await show("stock");
        calculator.prefill(print);
      }),
  };
}
