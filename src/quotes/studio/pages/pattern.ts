/** A document as the pattern of later ones. */
import type { WorkshopProfile } from "../../../core/model/workshop-profile.ts";
import type { QuoteDesign } from "../../documents/quote-design.ts";
import { isOwnSentence } from "./balance.ts";
import { buildDefaultDoc, type DocumentSources } from "./default-documents.ts";
import type { StudioDocument } from "./studio-document.ts";

/**
 * The look with what somebody has changed on the document. What its template says by itself, or doesn't show, is nothing that
 * the other documents should take over.
 */
export function patternOf(document: StudioDocument, design: QuoteDesign, sources: DocumentSources = {}): QuoteDesign {
  const { templateId, showPrices, iban, showQr, note } = document;
  const usual = buildDefaultDoc(templateId, { ...sources, design });
  const isUsual = isOwnSentence(note) || [usual, buildDefaultDoc(templateId)].some(isNote(note));
  const hasNote = templateId !== "jobsheet" && note && !isUsual;
  return {
    ...design,
    iban: (showPrices && iban) || design.iban,
    showQrPayment: showPrices && showQr !== usual.showQr ? showQr : design.showQrPayment,
    footerNote: hasNote ? note : design.footerNote,
  };
}

/** A supplier's field of the document as the workshop's card takes it over: the name and the contact only where it has none. */
export function learnedCard(
  document: StudioDocument,
  field: string,
  profile: WorkshopProfile,
): Partial<WorkshopProfile> {
  const { shopName, shopContact, shopAddress, shopId } = document;
  if (field === "shopAddress") return { shopAddress: shopAddress.trim().slice(0, 200) };
  if (field === "shopId") return { shopId: shopId.trim().slice(0, 120) };
  if (field === "shopName" && !profile.shopName) return { shopName: shopName.trim().slice(0, 80) };
  return field === "shopContact" && !profile.contact ? { contact: shopContact.trim().slice(0, 120) } : {};
}

/** The days in a template's own note follow the quote. */
const isNote = (note: string) => (usual: StudioDocument) => withoutDays(usual.note) === withoutDays(note);
const withoutDays = (text: string) => text.replace(/\d+/g, "");
