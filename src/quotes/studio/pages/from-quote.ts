/** A saved quote as a document. Quotes keep hundredths, documents whole units of the currency. */
import { cents, withoutTax } from "../../../core/model/money.ts";
import { czechNumber } from "../../../core/model/numbers.ts";
import { hoursText, newestFirst, piecesOf } from "../../../core/model/orders.ts";
import { joined } from "../../../core/model/phrases.ts";
import type { QuoteRecord } from "../../../core/model/workshop-records.ts";
import {
  boughtPieces,
  materialOf,
  type OrderPrice,
  orderPrice,
  pricedPieces,
} from "../../documents/pages/order-price.ts";
import { symbolOf, withPayment } from "./default-documents.ts";
import type { StudioDocument, StudioItem } from "./studio-document.ts";
import { computeDocTotals } from "./totals.ts";

const NO_JOB_NAME = "3D tisk";

export const quoteName = ({ job }: QuoteRecord): string => job?.job || NO_JOB_NAME;

export const isPaid = ({ status }: Pick<QuoteRecord, "status">): boolean => status === "paid";

const MOST_TO_PICK = 25;

/** What the picker of saved quotes offers, the newest first. */
export const quotesToPick = (quotes: readonly QuoteRecord[]): { id: number; text: string }[] =>
  newestFirst(quotes)
    .slice(0, MOST_TO_PICK)
    .map(({ id, job }, index) => {
      const name = job?.job || `Nabídka #${index + 1}`;
      return { id, text: job?.client ? `${name} (${job.client})` : name };
    });

/** A fresh document filled with everything that the quote knows. */
export function documentFromQuote(fresh: StudioDocument, quote: QuoteRecord, docNumber: string): StudioDocument {
  const { job, customer } = quote;
  const isJobSheet = fresh.templateId === "jobsheet";
  const subject = job?.job && (isJobSheet ? `Výroba: ${job.job}` : job.job);
  const price = orderPrice(quote, fresh.vatRate);
  return {
    ...withPayment(fresh, isPaid(quote)),
    ...agreed(quote, price),
    docNumber,
    vs: symbolOf(docNumber),
    customerName: customer?.name || job?.client || "",
    customerAddress: joined(customer?.address, customer?.ico && `IČO: ${customer.ico}`),
    customerContact: joined(customer?.email, customer?.phone),
    subject: subject || fresh.subject,
    items:
      isJobSheet || fresh.templateId === "handover"
        ? madeItems(quote, isJobSheet)
        : price.lines.map(({ cents, ...line }) => ({ ...line, unitPrice: cents / 100 })),
    vatRate: price.vatRate,
    // It is inside the quote's prices already.
    discountPct: 0,
    ...(isJobSheet && { showPrices: false, intro: printSettings(quote) }),
  };
}

/** The document with only the customer, the subject and the price taken from the quote. */
export function withQuotePrice(document: StudioDocument, quote: QuoteRecord): StudioDocument {
  const { job, spool } = quote;
  const price = orderPrice(quote, document.vatRate);
  const { pieces, cents, ...line } = pricedPieces(price.net, piecesOf(quote));
  const name = `${quoteName(quote)}${pieces}${spool?.label ? ` (${spool.label})` : ""}`;
  return {
    ...withPayment(document, isPaid(quote)),
    ...agreed(quote, price),
    customerName: job?.client || document.customerName,
    subject: job?.job || document.subject,
    items: [{ name, ...line, unitPrice: cents / 100 }],
  };
}

/** The document with another rate of tax. A final price stays what it is: only the tax inside it is another one. */
export function withTaxRate(document: StudioDocument, vatRate: number): StudioDocument {
  const { agreedTax, items } = document;
  const [item] = items;
  const isAsAgreed =
    agreedTax?.isInside && items.length === 1 && cents(computeDocTotals(document).afterDiscount) === agreedTax.net;
  if (!item || !isAsAgreed) return { ...document, vatRate };
  const total = agreedTax.net + agreedTax.vat;
  const net = withoutTax(total, vatRate);
  const { pieces, cents: one, qty, unit } = pricedPieces(net, item.qty);
  const line = { name: item.name + pieces, qty, unit: pieces ? unit : item.unit, unitPrice: one / 100 };
  return { ...document, vatRate, items: [line], agreedTax: { ...agreedTax, net, vat: total - net, vatRate } };
}

/** What was promised to the customer, which holds on every paper. */
const agreed = ({ id, currency, cost }: QuoteRecord, { net, vat, vatRate }: OrderPrice) => ({
  quoteId: id,
  agreedTax: { net, vat, vatRate, isInside: cost?.vatRate === undefined },
  currency,
});

/** What is made or handed over, without prices. */
function madeItems(quote: QuoteRecord, withEffort: boolean): StudioItem[] {
  const { parts, spool, extras = [] } = quote;
  const qty = piecesOf(quote);
  const listed = (name: string, count = qty): StudioItem => ({ name, qty: count, unit: "ks", unitPrice: 0 });
  const made = parts?.length
    ? parts.map((part) => {
        const effort = [`~${Math.round(part.grams || 0)} g`, part.hours > 0 && hoursText(part.hours)];
        const line = [part.name || "Díl", materialOf(part, quote)].filter(Boolean).join(" — ");
        return listed(withEffort ? `${line} (${effort.filter(Boolean).join(", ")})` : line);
      })
    : [listed(spool?.label ? `${quoteName(quote)} — ${spool.label}` : quoteName(quote))];
  const bought = extras.filter(({ name }) => name).map((extra) => listed(extra.name, boughtPieces(extra, qty)));
  return [...made, ...bought];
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
