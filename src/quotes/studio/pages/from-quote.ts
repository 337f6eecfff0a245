/** The one place where an order becomes a document. */
import { cents, partOf, percentOf, withoutTax } from "../../../core/model/money.ts";
import { czechNumber, rounded } from "../../../core/model/numbers.ts";
import {
  cameFor,
  cameOf,
  hoursText,
  newestFirst,
  type OrderState,
  piecesOf,
  totalOf,
  withCame,
  withStatus,
  withTotal,
} from "../../../core/model/orders.ts";
import { mayBeIssued, type Papers } from "../../../core/model/papers.ts";
import { joined } from "../../../core/model/phrases.ts";
import type { OrderDocument, QuoteRecord } from "../../../core/model/workshop-records.ts";
import { boughtPieces, materialOf, orderPrice } from "../../documents/pages/order-price.ts";
import { DOC_TEMPLATES } from "../templates.ts";
import { withTaxTitle } from "./balance.ts";
import { symbolOf } from "./default-documents.ts";
import { customerOn, withCustomer } from "./paper-customer.ts";
import type { NotedDeposit, StudioDocument, StudioItem } from "./studio-document.ts";
import { computeDocTotals, lineTotal, type StudioTotals } from "./totals.ts";

const NO_JOB_NAME = "3D tisk";

export const quoteName = ({ job }: QuoteRecord): string => job?.job || NO_JOB_NAME;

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
  const { id, currency, job } = quote;
  const isJobSheet = fresh.templateId === "jobsheet";
  const subject = job?.job && (isJobSheet ? `Výroba: ${job.job}` : job.job);
  const { lines, net, vat, vatRate } = orderPrice(beforeStorno(quote), fresh.vatRate);
  return {
    ...withTaxTitle(fresh, fresh.vatRate > 0 || vatRate > 0),
    quoteId: id,
    order: stateOf(quote),
    currency,
    docNumber,
    vs: symbolOf(docNumber),
    ...customerOn(quote),
    subject: subject || fresh.subject,
    items:
      isJobSheet || fresh.templateId === "handover"
        ? madeItems(quote, isJobSheet)
        : lines.map(({ cents, ...line }) => ({ ...line, unitPrice: cents / 100 })),
    vatRate,
    agreedTax: { net, vat, vatRate },
    // It is inside the quote's prices already.
    discountPct: 0,
    ...(isJobSheet && { showPrices: false, intro: printSettings(quote) }),
  };
}

/** Whoever has taken an invoice back as a whole writes another one for the same. Its tax may have been rounded in another way. */
function beforeStorno(quote: QuoteRecord): QuoteRecord {
  const { documents = [] } = quote;
  const place = documents.findLastIndex(({ credit }) => credit);
  const before = { ...quote, documents: documents.slice(0, place) };
  const rest = totalOf(before) - (documents[place]?.credit ?? 0);
  return totalOf(quote) < 3 && Math.abs(rest) < 3 ? before : quote;
}

/** What a document needs to know of its order to say what is left to pay. */
export function stateOf({ status, statusAt, documents, cost, agreed }: OrderState): OrderState {
  return { status, statusAt, documents, cost, agreed };
}

/**
 * The order's first paper says what it costs, if it is an offer. Of every later one somebody has to say so, and an order that
 * was sent has an offer, whichever way that was made.
 */
export const isFirstOffer = ({ templateId }: StudioDocument, { status, documents = [] }: OrderState): boolean =>
  (templateId === "quote" || templateId === "quick") && (status ?? "draft") === "draft" && !documents.length;

/** The order once a document of it has left the house; the order itself when it knows that one as it is. */
export function withDocument(before: QuoteRecord, document: StudioDocument, now = Date.now()): QuoteRecord {
  const order = withCustomer(before, document);
  const { documents = [] } = order;
  const totals = computeDocTotals({ ...document, order });
  const place = documents.findIndex(({ number }) => number === document.docNumber);
  const known = documents[place];
  const made = madeOf(document, totals, order, known);
  // What has come by then counts with what was said since.
  const isKept = made.paid !== undefined;
  const listed = isKept ? documents.with(place, made) : [...documents.toSpliced(place, known ? 1 : 0), made];
  const isSame = known && FACTS.every((fact) => known[fact] === made[fact]);
  const told = isSame ? order : { ...order, documents: listed };
  // A credit note lowers the price by itself.
  if (totals.grandTotal < 0) return told;
  const isPrice = document.bills === "order" || isFirstOffer(document, order);
  const [costs, came] = [isPrice ? totals.grandTotal : totalOf(order), cameOf(order)];
  // What has come stands before the paper, or it would answer a request for more.
  if (order.status === "paid" && came !== costs) return withDocument(withCame(order, came, "", now), document, now);
  return totalOf(told) === costs ? told : withTotal(told, costs, came, now);
}

/** The order once an invoice that has left the house has taken off what came for it since: no other one takes that off, too. */
export function withTaken(order: QuoteRecord, document: StudioDocument): QuoteRecord {
  const { documents = [] } = order;
  const { paidAmt: taken } = computeDocTotals({ ...document, paidDeposit: undefined, order });
  const isIt = ({ number, credit }: OrderDocument) => number === document.docNumber && credit !== undefined;
  return { ...order, documents: documents.map((each) => (isIt(each) ? { ...each, taken } : each)) };
}

/** The order without what was noted for it, and came for something besides. Whoever says "Zaplaceno" has counted anew. */
export function withoutDeposit(order: QuoteRecord, { sum, wasPaid }: NotedDeposit, now = Date.now()): QuoteRecord {
  if (order.status === "paid") return order;
  const rest = withCame(order, Math.max(0, cameOf(order) - sum), "", now);
  return wasPaid && cameOf(rest) === totalOf(rest) ? withStatus(rest, "paid", now) : rest;
}

const FACTS = ["deposit", "paid", "taken", "credit", "bills"] as const;

function madeOf(
  { docNumber: number, templateId, bills, isExtra }: StudioDocument,
  { depositAmt, ownDeposit, paidAmt, grandTotal }: StudioTotals,
  order: QuoteRecord,
  known: OrderDocument | undefined,
): OrderDocument {
  if (templateId === "invoice") {
    // What was paid for something besides isn't taken off what has come for the order.
    const taken = isExtra ? 0 : paidAmt;
    return { ...known, number, taken, credit: Math.max(0, -grandTotal), ...(bills && { bills }) };
  }
  if (templateId !== "deposit") return { ...known, number, taken: 0 };
  // Whoever sends a request for a deposit that hasn't come waits for it anew.
  return { ...(cameFor(order, number) > 0 && known), number, deposit: depositAmt + ownDeposit };
}

/**
 * The invoice that the order has besides this one, unless it knows this one, too: a number makes two papers one. Those of
 * earlier versions don't say what they are; whatever isn't in the series of another template may have been an invoice.
 */
export function otherInvoice(order: OrderState, number: string, papers: Papers): OrderDocument | undefined {
  const mayBeInvoice = (each: OrderDocument) =>
    each.deposit === undefined && isInvoiceNumber(each.number) && mayBeIssued(papers, each.number);
  const invoices = (order.documents ?? []).filter((each) => each.credit === 0 || (each.taken ?? mayBeInvoice(each)));
  if (number && invoices.some((each) => each.number === number)) return undefined;
  return invoices.findLast(({ bills }) => bills !== "part") ?? invoices.at(-1);
}

const isInvoiceNumber = (number: string): boolean =>
  !DOC_TEMPLATES.some(({ id, numberPrefix }) => id !== "invoice" && number.startsWith(`${numberPrefix}-`));

/**
 * The document with another rate of tax. What was agreed for an order is what the customer pays: only the tax inside it is
 * another one. `ownRate` is the one that the workshop usually pays.
 */
export function withTaxRate(written: StudioDocument, vatRate: number, ownRate = 0): StudioDocument {
  const document = { ...withTaxTitle(written, vatRate > 0 || ownRate > 0), vatRate };
  const { discountPct, afterDiscount, grandTotal } = computeDocTotals(written);
  if (document.quoteId === undefined || !afterDiscount) return document;
  const net = withoutTax(grandTotal, vatRate);
  const sum = partOf(net, 100, 100 - discountPct);
  // The discount is rounded, too.
  const exact = [sum, sum + 1, sum - 1].find((each) => each - percentOf(each, discountPct) === net);
  const items = linesFor(document.items, exact ?? sum);
  return { ...document, items, agreedTax: { net, vat: grandTotal - net, vatRate } };
}

/** The lines at prices that come to another sum, in hundredths. */
function linesFor(items: readonly StudioItem[], sum: number): StudioItem[] {
  const before = items.reduce((total, item) => total + lineTotal(item), 0);
  let reached = 0;
  let given = 0;
  return items.map((item) => {
    reached += lineTotal(item);
    const line = partOf(sum, reached, before) - given;
    given += line;
    return lineTotal(item) ? { ...item, unitPrice: priceOfOne(item, line) } : item;
  });
}

/** With as few decimals as let the line be checked by hand: three pieces for 247.93 are 82.643 each. */
function priceOfOne({ qty }: StudioItem, line: number): number {
  const exact = line / 100 / qty;
  const decimals = [2, 3, 4, 5, 6].find((count) => cents(rounded(exact, count) * qty) === line);
  return decimals ? rounded(exact, decimals) : exact;
}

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
