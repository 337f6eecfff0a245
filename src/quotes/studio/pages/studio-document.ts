/** What the studio writes on: a business document whose every text, line and price a person can change. */
import type { Currency } from "../../../core/model/money.ts";
import type { OrderState } from "../../../core/model/orders.ts";
import type { Billed } from "../../../core/model/workshop-records.ts";

export type TemplateId = "quote" | "quick" | "invoice" | "deposit" | "handover" | "jobsheet";

export interface StudioItem {
  readonly name: string;
  readonly qty: number;
  readonly unit: string;
  /** In whole units of the currency, as it was typed: screws may cost 0.335 each. */
  readonly unitPrice: number;
}

interface AgreedTax {
  readonly net: number;
  readonly vat: number;
  readonly vatRate: number;
}

export interface NotedDeposit {
  readonly typed: number;
  /** By how much it has changed by now what had come for the order, in hundredths, and whether that was paid before. */
  readonly sum: number;
  readonly wasPaid: boolean;
}

export interface ChecklistLine {
  readonly label: string;
  readonly checked: boolean;
}

/** The supplier as every new document begins with it. */
export interface Supplier {
  readonly shopName: string;
  readonly shopAddress: string;
  /** The company's numbers, or that it pays no VAT. */
  readonly shopId: string;
  readonly shopContact: string;
  readonly iban: string;
}

/** Tells for whom a document is, and what for. */
type JobField = "customerName" | "customerAddress" | "customerContact" | "subject" | "items" | "paidDeposit";

/** Dates are texts too: they stand as they were typed. */
export interface StudioDocument extends Supplier {
  readonly templateId: TemplateId;
  /** Tells it from other documents, whatever is written on it; drafts of older versions lack it. */
  readonly paperId?: string;
  readonly customerName: string;
  readonly customerAddress: string;
  readonly customerContact: string;
  /** What told of the job when it was made from an order or left the house. Whoever writes the next one over it changes that. */
  readonly madeFor?: (Pick<StudioDocument, JobField> & { readonly isIssued: boolean }) | undefined;
  /** Somebody has typed on it since it was made or has left the house; drafts of older versions don't say it. */
  readonly isHandwritten?: boolean;
  readonly issueDate: string;
  readonly dueDate: string;
  readonly dueLabel: string;
  /** The symbol by which the bank pairs the payment. */
  readonly vs: string;
  readonly showQr: boolean;
  /** These three are in per cent. */
  readonly vatRate: number;
  readonly discountPct: number;
  readonly depositPct: number;
  /** What is no longer asked for, in whole units of the currency, where somebody has typed it: otherwise the order knows. */
  readonly paidDeposit?: number | undefined;
  /** The same until the document leaves the house: it may prove to be about something besides the order, or about a part. */
  readonly notedDeposit?: NotedDeposit | undefined;
  /** Without prices the document is a list of what is made or handed over. */
  readonly showPrices: boolean;
  readonly showChecklist: boolean;
  readonly showSignatures: boolean;
  readonly checklistTitle: string;
  readonly checklist: readonly ChecklistLine[];
  readonly signLeft: string;
  readonly signRight: string;
  readonly docTitle: string;
  readonly docNumber: string;
  readonly subject: string;
  readonly intro: string;
  readonly items: readonly StudioItem[];
  readonly note: string;
  /** The quote from which the document was filled. */
  readonly quoteId?: number | undefined;
  /** What that quote knows by now of its money and of the print. */
  readonly order?: OrderState | undefined;
  /** What somebody has said of it: whether it is about the whole order or a part, and that it is about something besides. */
  readonly bills?: Billed | undefined;
  readonly isExtra?: boolean | undefined;
  /** That of its quote; the workshop's own without one. */
  readonly currency?: Currency | undefined;
  /** The tax inside an agreed price, in hundredths. It holds as long as the document comes to this net price and rate. */
  readonly agreedTax?: AgreedTax | undefined;
}

export const NEW_ITEM: StudioItem = { name: "", qty: 1, unit: "ks", unitPrice: 0 };
/** What a person adds says so until it is written over. */
export const ADDED_ITEM: StudioItem = { ...NEW_ITEM, name: "Nová položka" };
