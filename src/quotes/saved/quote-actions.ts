/** What can be done with a saved quote: the controls of its card. */
import { shownStatus, withStatus } from "../../core/model/orders.ts";
import { labelOf, quoteStatusLabels } from "../../core/model/workshop-labels.ts";
import type { QuoteRecord, QuoteStatus } from "../../core/model/workshop-records.ts";
import { takeByEnter } from "../../core/platform/controls.ts";
import { confirmDialog } from "../../core/platform/dialogs.ts";
import { make } from "../../core/platform/elements.ts";
import { run } from "../../core/platform/work-queue.ts";
import type { PrintStock } from "../../workshop/workshop-interface.ts";
import { leavingPaid } from "../documents/paper-questions.ts";
import { QUOTE_DOCS, type QuoteDocument, type QuoteDocuments } from "../quote-documents.ts";

interface QuoteActionsHost {
  stock: PrintStock;
  /** Asks how the order ended, and ends it. */
  finishOrder(quote: QuoteRecord): void;
  documents: QuoteDocuments;
}

export function createQuoteActions({ stock, finishOrder, documents }: QuoteActionsHost) {
  const { workshop, setNotice, openLogDialog } = stock;

  async function setStatus(quote: QuoteRecord, status: QuoteStatus) {
    const change = await leavingPaid(workshop, quote, status);
    if (!change) return;
    await run(async () => {
      const { job } = await workshop.update("quotes", quote.id, (stored) =>
        withStatus(change(stored), status, Date.now()),
      );
      const state = `Stav nabídky „${job?.job}“: ${quoteStatusLabels[status]}`;
      setNotice(status === "paid" ? `${state} — Karta zakázky a ZIP jsou připravené.` : `${state}.`);
    });
  }

  function statusPicker(quote: QuoteRecord): HTMLSelectElement {
    const shown = shownStatus(quote);
    const current = labelOf(quoteStatusLabels, shown) ? shown : "draft";
    const picker = picking(`Stav nabídky ${quote.job?.job}`, quoteStatusLabels);
    picker.className = "quote-status";
    picker.dataset.status = picker.value = current;
    picker.addEventListener("change", () => {
      const status = picker.value as QuoteStatus;
      // The card is drawn anew once the new state is stored.
      picker.value = current;
      if (status === "done" && !quote.finished) finishOrder(quote);
      else void setStatus(quote, status);
    });
    return picker;
  }

  function remove({ id, job }: QuoteRecord) {
    const act = async () => {
      await workshop.change(["quotes"], ({ quotes }) => quotes.delete(id));
      setNotice("Nabídka odstraněna.");
    };
    confirmDialog(`Smazat nabídku „${job?.job}“?`, "Nabídka bude odstraněna z přehledu.", act, "Smazat nabídku");
  }

  function documentPicker(quote: QuoteRecord): HTMLSelectElement {
    const picker = picking(`Vytvořit doklad k zakázce ${quote.job?.job}`, { "": "📄 Doklady…", ...QUOTE_DOCS });
    picker.addEventListener("change", () => {
      const document = picker.value as QuoteDocument;
      picker.value = "";
      void documents.openStudioWith(document, quote);
    });
    return picker;
  }

  return (quote: QuoteRecord): HTMLElement => {
    const actions = make("div", "row-actions");
    const isPaid = shownStatus(quote) === "paid";
    const card = action(isPaid ? "📦 Karta zakázky" : "📦 Karta", () => documents.openOrderCard(quote));
    if (isPaid) card.className = "primary";
    const removing = action("Smazat", () => remove(quote));
    removing.className = "danger";
    actions.append(
      statusPicker(quote),
      documentPicker(quote),
      card,
      action("🖨️ Zapsat tisk", () => openLogDialog({ quote })),
      action("📄 PDF", () => documents.issue(quote, "print")),
      action("HTML", () => documents.issue(quote, "download")),
      removing,
    );
    return actions;
  };
}

function picking(label: string, choices: Readonly<Record<string, string>>): HTMLSelectElement {
  const picker = make("select");
  picker.ariaLabel = label;
  picker.append(...Object.entries(choices).map(([value, text]) => new Option(text, value)));
  takeByEnter(picker);
  return picker;
}

function action(text: string, act: () => unknown): HTMLButtonElement {
  const button = make("button", "", text);
  button.onclick = act;
  return button;
}
