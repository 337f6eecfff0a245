/** Tells what a text that came into the workshop is: an invoice, the label of a spool, or the result of a print. */
import type { Currency } from "../../../core/model/money.ts";
import { anyWord } from "./any-word.ts";
import { type Invoice, type InvoiceItem, readInvoice } from "./invoice-parser.ts";
import { withSigns } from "./paper-currency.ts";
import { type PrintSummary, parsePrintSummaryText } from "./print-summary.ts";
import { parseSpoolLabelText } from "./spool-label.ts";

type IncomingKind = "invoice" | "spool-label" | "print-result" | "unknown";

/** All three readings stand beside the kind: a person may know better. */
export interface IncomingClassification {
  readonly kind: IncomingKind;
  readonly invoiceItems: readonly InvoiceItem[];
  readonly invoice: Invoice;
  readonly spoolLabel: InvoiceItem | undefined;
  readonly printSummary: PrintSummary;
  readonly rawText: string;
}

const INVOICE = anyWord(
  ...["faktura", "daňový doklad", "dph", "ičo", "invoice", "faktúra", "rechnung", "fattura", "számla"],
);
/** Also a printed job may be called so. */
const ORDER = anyWord(
  ...["objednávka", "celkem", "k úhradě", "doprava", "subtotal", "total", "bestellung", "zamówienie"],
);
/** Stains on the photo of a label pass for pounds and dollars. */
const AMOUNT = /\d\s*(?:Kč|€|zł)|(?<!\p{L})€\s?\d+[.,]\d\d(?!\s*mm)/u;
const PRINT = anyWord(
  ...["print completed", "print finished", "print succeeded", "print failed", "print cancelled"],
  ...["printing finished", "printing time", "dokončen", "tisk hotov", "tisk dokon", "tisk selhal"],
  ...["estimated printing time", "filament used", ".gcode", ".bgcode"],
);
const LABEL = anyWord("nozzle", "bed temp", "bedtemp", "net weight", "netweight", "tolerance");
const LABEL_FIGURES = /\b(1[7-9]\d|2\d\d)\s*[-–—~]\s*(1[89]\d|2\d\d)\s*°?\s*c\b|±\s*0[.,]0[235]\b|\b1[.,]75\s*mm\b/i;

export function classifyIncomingText(text: string, fileName = "", currency?: Currency): IncomingClassification {
  const rawText = text || "";
  const invoice = readInvoice(rawText, currency);
  const invoiceItems = invoice.items;
  const spoolLabel = parseSpoolLabelText(rawText, currency);
  const printSummary = parsePrintSummaryText(rawText, fileName);
  const { hours, grams, brand } = printSummary;

  const isInvoice = INVOICE.test(rawText);
  const looksBought = isInvoice || ORDER.test(rawText) || AMOUNT.test(withSigns(rawText));
  const looksPrinted = PRINT.test(rawText) || (hours > 0 && (brand !== "" || grams > 0) && !looksBought);
  const looksLikeLabel = LABEL.test(rawText) || LABEL_FIGURES.test(rawText);
  const kinds: readonly [kind: IncomingKind, applies: boolean][] = [
    ["invoice", invoiceItems.length > 1 || (invoiceItems.length === 1 && looksBought) || invoice.returned.length > 0],
    ["print-result", looksPrinted],
    ["spool-label", spoolLabel !== undefined && (looksLikeLabel || !looksBought)],
    ["invoice", invoiceItems.length === 1 || isInvoice],
    ["print-result", hours > 0 || grams > 0],
  ];
  const [kind] = kinds.find(([, applies]) => applies) ?? ["unknown" as const];
  return { kind, invoiceItems, invoice, spoolLabel, printSummary, rawText };
}
