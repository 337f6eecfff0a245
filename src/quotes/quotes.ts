/** Prices for customers: the calculator, the price of a model, and the saved quotes with their orders. */
import { define } from "../core/platform/commands.ts";
import "./quotes.css";
import { button } from "../core/platform/elements.ts";
import { raise } from "../core/platform/page-events.ts";
import type { Session } from "../core/session/session.ts";
import type { PrintStock } from "../workshop/workshop-interface.ts";
import { type QuotePrefill, setupCalculator } from "./calculator/calculator.ts";
import type { QuoteDocuments } from "./quote-documents.ts";
import { setupFinishDialog } from "./saved/finish-dialog.ts";
import { createQuoteActions } from "./saved/quote-actions.ts";
import { type QuoteWizardOptions, setupQuoteWizard } from "./wizard/wizard.ts";

export interface QuotesOptions extends QuoteWizardOptions {
  session: Session;
  stock: PrintStock;
  /** What is made of a quote for the customer. */
  documents: QuoteDocuments;
}

export function setupQuotes(options: QuotesOptions) {
  const { session, stock, documents } = options;
  const { run, show } = session;
  const calculator = setupCalculator({ stock, documents });
  session.onShow("stock", () => void calculator.showProjects());
  stock.addQuoteActions(createQuoteActions({ stock, documents, finishOrder: setupFinishDialog(stock) }));
  setupQuoteWizard(options);

  define("quote", { run: () => raise("trelmo:quote") });
  button("quote-from-model").addEventListener("click", () => void run(() => priceOpenProject(session)));

  return {
    /** Leads to the calculator with what another tool knows of a print. */
    priceOf: (print: QuotePrefill): Promise<void> =>
      run(async () => {
        await show("stock");
        calculator.prefill(print);
      }),
  };
}

/** The model is estimated where it is shown. */
async function priceOpenProject({ getProject, show, toast }: Session) {
  if (getProject()?.document.bodies.length) {
    await show("editor");
    raise("trelmo:quote");
    return;
  }
  await show("projects");
  toast("Otevři projekt, ze kterého chceš nabídku, a klikni na Export → 💰 Cenová nabídka.");
}
