/** What a customer gets to see of a quote: its page in the workshop's look, and the package with the finished order. */
import "./documents.css";
import { withOffer } from "../../core/model/orders.ts";
import { download, filename } from "../../core/platform/files.ts";
import { run } from "../../core/platform/work-queue.ts";
import type { QuoteDocuments, QuoteToShow } from "../quote-documents.ts";
import { type OrderCardHost, setupOrderCard } from "./order/order-card.ts";
import { renderBrandedQuoteHtml } from "./pages/quote-page.ts";
import { currentOrder, orderQuestions, settled } from "./paper-questions.ts";
import { printQuotePdf, printWindow } from "./print-document.ts";
import { setupQuoteDesignForm } from "./quote-design-form.ts";
import { createQuoteLook, type QuoteLook } from "./quote-look.ts";
import { shownQuote } from "./shown-quote.ts";

export function setupQuoteDocuments(options: Omit<OrderCardHost, "look">): {
  documents: Omit<QuoteDocuments, "openStudioWith">;
  look: QuoteLook;
} {
  const { stock } = options;
  const { workshop } = stock;
  const look = createQuoteLook();

  const page = (quote: QuoteToShow, design = look.design) =>
    renderBrandedQuoteHtml(shownQuote(quote, workshop), { design });
  const pageName = ({ job }: QuoteToShow) => `Nabidka-${filename(job?.job ?? "")}`;

  async function issue(opened: QuoteToShow, as: "print" | "download") {
    const printing = as === "print" ? printWindow() : undefined;
    const questions = () => orderQuestions(workshop, opened, { isFinal: false });
    if (!(await settled({ questions, printing }))) return undefined;
    const quote = currentOrder(workshop, opened);
    const { id } = quote;
    // The next offer asks whether its price is the new one.
    if (id !== undefined && withOffer(quote) !== quote) void run(() => workshop.update("quotes", id, withOffer));
    if (printing) return printing.print(page(quote), pageName(quote)) ? "printed" : "downloaded";
    return download(page(quote), `${pageName(quote)}.html`, "text/html") ? "downloaded" : undefined;
  }

  setupQuoteDesignForm({
    stock,
    look,
    preview: (quote, design) => printQuotePdf(page(quote, design), "Nahled-cenove-nabidky"),
  });
  return {
    look,
    documents: {
      issue,
      openOrderCard: setupOrderCard({ ...options, look }),
    },
  };
}
