/** A saved quote as a document. Quotes keep hundredths, documents whole units of the currency. */
import { partOf } from "../../../core/model/money.ts";
import { czechNumber, rounded } from "../../../core/model/numbers.ts";
import { joined } from "../../../core/model/phrases.ts";
import type { QuoteExtra, QuoteRecord } from "../../../core/model/workshop-records.ts";
import type { StudioDocument, StudioItem, TemplateId } from "./studio-document.ts";

const NO_JOB_NAME = "3D tisk";

export const quoteName = ({ job }: QuoteRecord): string => job?.job || NO_JOB_NAME;

/** A fresh document filled with everything that the quote knows. */
export function documentFromQuote(fresh: StudioDocument, quote: QuoteRecord, docNumber: string): StudioDocument {
  const { job, customer, cost } = quote;
  const isJobSheet = fresh.templateId === "jobsheet";
  const subject = job?.job && (isJobSheet ? `Výroba: ${job.job}` : job.job);
  return {
    ...fresh,
    docNumber,
    vs: docNumber.replace(/\D/g, "").slice(-10),
    customerName: customer?.name || job?.client || "",
    customerAddress: joined(customer?.address, customer?.ico && `IČO: ${customer.ico}`),
    customerContact: joined(customer?.email, customer?.phone),
    subject: subject || fresh.subject,
    items: quoteItems(quote, fresh.templateId),
    vatRate: cost?.vatRate ?? 0,
    // It is inside the quote's prices already.
    discountPct: 0,
    ...(isJobSheet && { showPrices: false, intro: printSettings(quote) }),
  };
}

/** The document with only the customer, the subject and the price taken from the quote. */
export function withQuotePrice(document: StudioDocument, quote: QuoteRecord): StudioDocument {
  const { job, spool, cost } = quote;
  const name = spool?.label ? `${quoteName(quote)} (${spool.label})` : quoteName(quote);
  const qty = pieces(quote);
  return {
    ...document,
    customerName: job?.client || document.customerName,
    subject: job?.job || document.subject,
    items: [{ name, qty, unit: "ks", unitPrice: unitPrice(cost?.net ?? cost?.total ?? 0, qty) }],
  };
}

export const quoteItems = (quote: QuoteRecord, templateId: TemplateId): StudioItem[] =>
  templateId === "handover" || templateId === "jobsheet"
    ? madeItems(quote, templateId === "jobsheet")
    : pricedItems(quote);

/** What is made or handed over, without prices. */
function madeItems(quote: QuoteRecord, withEffort: boolean): StudioItem[] {
  const { parts, spool, extras = [] } = quote;
  const qty = pieces(quote);
  const listed = (name: string, count = qty): StudioItem => ({ name, qty: count, unit: "ks", unitPrice: 0 });
  const made = parts?.length
    ? parts.map((part) => {
        const effort = [`~${Math.round(part.grams || 0)} g`, part.hours > 0 && hoursText(part.hours)];
        const line = [part.name || "Díl", materialOf(part, quote)].filter(Boolean).join(" — ");
        return listed(withEffort ? `${line} (${effort.filter(Boolean).join(", ")})` : line);
      })
    : [listed(spool?.label ? `${quoteName(quote)} — ${spool.label}` : quoteName(quote))];
  const bought = extras
    .filter(({ name }) => name)
    // 1.1 × 10 is a little more than 11 to a computer.
    .map((extra) => listed(extra.name, Math.ceil(rounded(perPiece(extra) * qty, 6))));
  return [...made, ...bought];
}

/** One line for the whole print, and one for the shipping. */
function pricedItems(quote: QuoteRecord): StudioItem[] {
  const { parts = [], extras = [], cost } = quote;
  const qty = pieces(quote);
  const net = cost?.net ?? cost?.total ?? 0;
  // A discount can leave less than the shipping costs; a document knows no negative price that would make up for it.
  const shipping = Math.min(cost?.shipping ?? 0, net);
  const materials = [...new Set(parts.map((part) => materialOf(part, quote)).filter(Boolean))].join(", ");
  const bought = extras
    .filter(({ name }) => name)
    .map((extra) => `${perPiece(extra)}× ${extra.name}`)
    .join(", ");
  const material = materials || quote.spool?.label;
  const name = `3D tisk — ${quote.job?.job || "zakázka"}${material ? ` (${material})` : ""}${bought && `, včetně: ${bought}`}`;
  const items = [{ name, qty, unit: "ks", unitPrice: unitPrice(net - shipping, qty) }];
  if (shipping > 0) items.push({ name: "Doprava a balné", qty: 1, unit: "ks", unitPrice: shipping / 100 });
  return items;
}

/** How it is to be printed, on one line for the workshop. */
function printSettings({ meta, settings, cost }: QuoteRecord): string {
  const { layerHeight, infill } = settings ?? {};
  return joined(
    meta?.printerName && `Tiskárna: ${meta.printerName}`,
    layerHeight ? `vrstva ${czechNumber(layerHeight)} mm` : "",
    infill !== undefined && infill !== null && `výplň ${infill} %`,
    cost?.grams ? `celkem ~${Math.round(cost.grams)} g` : "",
    cost?.hours ? `tisk ~${hoursText(cost.hours)}` : "",
  );
}

export function hoursText(hours: number): string {
  const minutes = Math.round(hours * 60) || 0;
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`;
}

const pieces = ({ job }: QuoteRecord) => Math.max(1, job?.qty || 1);
const perPiece = (extra: QuoteExtra) => extra.perPiece || 1;
const unitPrice = (hundredths: number, qty: number) => partOf(hundredths, 1, qty) / 100;
const materialOf = (part: NonNullable<QuoteRecord["parts"]>[number], { spool }: QuoteRecord) =>
  part.spool?.label || part.material || spool?.label || "";
