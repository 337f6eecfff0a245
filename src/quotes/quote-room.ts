/** Prices for customers and their papers: the calculator, the price of a model, the saved quotes with their orders. */
import "./quotes.css";
import { button } from "../core/platform/elements.ts";
import { raise } from "../core/platform/page-events.ts";
import type { Session } from "../core/session/session.ts";
import { type QuotePrefill, setupCalculator } from "./calculator/calculator.ts";
import { setupQuoteDocuments } from "./documents/documents.ts";
import type { OrderCardHost } from "./documents/order/order-card.ts";
import { setupFinishDialog } from "./saved/finish-dialog.ts";
import { createQuoteActions } from "./saved/quote-actions.ts";
import { initQuoteStudio, type QuoteStudioHost } from "./studio/studio.ts";
import { recoverStudio } from "./studio/studio-store.ts";
import { type QuoteWizardHost, setupQuoteWizard } from "./wizard/wizard.ts";

export interface QuoteRoomHost
  extends Omit<QuoteWizardHost & OrderCardHost, "documents" | "look" | "finishOrder">,
    Pick<QuoteStudioHost, "trackEvent" | "meetDevices"> {
  session: Session;
}

export async function setupQuoteRoom(host: QuoteRoomHost) {
  await recoverStudio();
  const { session, stock, trackEvent, meetDevices } = host;
  const finishOrder = setupFinishDialog(stock);
  const { look, ...made } = setupQuoteDocuments({ ...host, finishOrder });
  const documents = { ...made.documents, ...initQuoteStudio({ session, stock, look, trackEvent, meetDevices }) };
  const calculator = setupCalculator({ stock, documents });
  session.onShow("stock", () => void calculator.showProjects());
  stock.addQuoteActions(createQuoteActions({ stock, documents, finishOrder }));
  button("quote-from-model").onclick = () => void session.run(() => priceOpenProject(session));

  return {
    priceModel: setupQuoteWizard({ ...host, documents, look }),
    async priceOf(print: QuotePrefill): Promise<void> {
      await session.show("stock");
      calculator.prefill(print);
    },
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
