/** A document as the pattern of later ones. */
import type { QuoteDesign } from "../../documents/quote-design.ts";
import { buildDefaultDoc, type DocumentSources, withPayment } from "./default-documents.ts";
import type { StudioDocument } from "./studio-document.ts";

/**
 * The look with what somebody has changed on the document. What its template says by itself, or doesn't show, is nothing that
 * the other documents should take over.
 */
export function patternOf(document: StudioDocument, design: QuoteDesign, sources: DocumentSources = {}): QuoteDesign {
  const { templateId, showPrices, iban, showQr, note } = withPayment(document, false);
  const usual = buildDefaultDoc(templateId, { ...sources, design });
  const hasNote = templateId !== "jobsheet" && note && ![usual, buildDefaultDoc(templateId)].some(isNote(note));
  return {
    ...design,
    iban: (showPrices && iban) || design.iban,
    showQrPayment: showPrices && showQr !== usual.showQr ? showQr : design.showQrPayment,
    footerNote: hasNote ? note : design.footerNote,
  };
}

/** The days in a template's own note follow the quote. */
const isNote = (note: string) => (usual: StudioDocument) => withoutDays(usual.note) === withoutDays(note);
const withoutDays = (text: string) => text.replace(/\d+/g, "");
