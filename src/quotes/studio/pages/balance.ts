/**
 * Who owes whom by a document, and what it says of that: the sum at its end, and the sentences that nobody has written. They
 * follow every change; whatever somebody has written instead stays.
 */
import { restOf } from "../../documents/pages/order-price.ts";
import type { StudioDocument } from "./studio-document.ts";
import { computeDocTotals, type StudioTotals } from "./totals.ts";

export type Balance =
  | "due"
  /** To be paid, without an account and a symbol for the bank. */
  | "by hand"
  /** The deposit is all that is left to pay. */
  | "in advance"
  /** A deposit of an order that is printed already. */
  | "meanwhile"
  | "free"
  | "paid"
  /** More has come than it costs. */
  | "overpaid"
  /** The document itself gives money back. */
  | "credit";

export function balanceOf(document: StudioDocument, totals = computeDocTotals(document)): Balance {
  const { templateId, order, items, iban, vs } = document;
  const { grandTotal, paidAmt, depositAmt } = totals;
  if (grandTotal < 0) return "credit";
  if (depositAmt < 0) return "overpaid";
  if (paidAmt > 0 && depositAmt === 0) return "paid";
  // As long as nothing stands on it, its price is still to come.
  if (depositAmt === 0 && items.some(({ name }) => name)) return "free";
  if (templateId === "deposit") {
    if (["printing", "done", "paid"].includes(order?.status ?? "")) return "meanwhile";
    return depositAmt > 0 && depositAmt === grandTotal - paidAmt ? "in advance" : "due";
  }
  return iban && vs ? "due" : "by hand";
}

/** Nobody is asked for what is paid, or for what the workshop owes. */
export const mayAsk = (document: StudioDocument): boolean =>
  !["paid", "overpaid", "credit"].includes(balanceOf(document));

export const asksForPayment = (document: StudioDocument): boolean => document.showQr && mayAsk(document);

/** What the closing sum is a part of: an invoice may be one of several for its order. */
export const wholeCaption = ({ templateId }: StudioDocument): string =>
  templateId === "deposit" ? "Celková cena zakázky" : "Celkem";

/** The last line of the sums. An amount that goes back to the customer has words instead of a sign. */
export function closingSum(document: StudioDocument, totals: StudioTotals): { caption: string; amount: number } {
  const { paidAmt, grandTotal, depositAmt: amount } = totals;
  if (document.templateId === "deposit") return { caption: "Záloha k úhradě", amount };
  if (grandTotal < 0) return { caption: "Ve váš prospěch", amount: -amount };
  return paidAmt > 0 ? restOf(amount) : { caption: "Celkem k úhradě", amount };
}

/** One sentence in all its forms; where a balance has none, that of a payment is true, too. */
type Sentence = { readonly due: string } & { readonly [In in Balance]?: string };

const INVOICE: Sentence = { due: "Faktura", credit: "Dobropis" };
const TAX_INVOICE: Sentence = { due: "Faktura — daňový doklad", credit: "Opravný daňový doklad" };

/** What an invoice is called, by whether the workshop pays tax. */
export const invoiceTitle = (paysVat: boolean): string => (paysVat ? TAX_INVOICE : INVOICE).due;

const THANKS = "Děkujeme za vaši zakázku!";

export const INVOICE_INTRO: Sentence = {
  due: "Fakturujeme Vám za zhotovení a dodání následujících položek:",
  credit: "Ve Váš prospěch účtujeme následující položky:",
};
export const INVOICE_NOTE: Sentence = {
  due: `Prosíme o úhradu převodem na uvedený účet pod variabilním symbolem. ${THANKS}`,
  "by hand": `Prosíme o úhradu. ${THANKS}`,
  free: `Nic neplatíte. ${THANKS}`,
  paid: `Faktura je už uhrazena, prosíme neplaťte. ${THANKS}`,
  overpaid: `Faktura je už uhrazena, prosíme neplaťte. Přeplatek vám vrátíme. ${THANKS}`,
  credit: "Prosíme neplaťte. Tuto částku vám vrátíme, nebo ji odečteme od toho, co zbývá uhradit.",
};
export const DEPOSIT_INTRO: Sentence = {
  due: "Po připsání zálohy zahájíme okamžitě tisk vaší zakázky. Doplatek uhradíte při předání hotových dílů.",
  "in advance": "Po připsání platby zahájíme okamžitě tisk vaší zakázky.",
  meanwhile: "Prosíme o úhradu této části ceny vaší zakázky.",
  free: "Zálohu neplatíte.",
  paid: "Záloha je už uhrazena, prosíme neplaťte.",
};

const SENTENCES = [INVOICE, TAX_INVOICE, INVOICE_INTRO, INVOICE_NOTE, DEPOSIT_INTRO];
const sentenceOf = (text: string) => SENTENCES.find((forms) => Object.values(forms).includes(text));

/** Nobody has written it. */
export const isOwnSentence = (text: string): boolean => sentenceOf(text) !== undefined;

/** The document with its own sentences as they are true by now. */
export function withTrueSentences(document: StudioDocument): StudioDocument {
  const balance = balanceOf(document);
  const said = (text: string) => {
    const forms = sentenceOf(text);
    return forms ? (forms[balance] ?? forms.due) : text;
  };
  const { docTitle, intro, note } = document;
  return { ...document, docTitle: said(docTitle), intro: said(intro), note: said(note) };
}

/** The document under the title that its tax asks for. What somebody has called it stays. */
export function withTaxTitle<Document extends StudioDocument>(document: Document, paysVat: boolean): Document {
  const isOther = sentenceOf(document.docTitle) === (paysVat ? INVOICE : TAX_INVOICE);
  return isOther ? { ...document, docTitle: invoiceTitle(paysVat) } : document;
}
