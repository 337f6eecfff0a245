/** The record of a quote for a model. */
import { PLA } from "../../core/model/materials.ts";
import type { WorkshopProfile } from "../../core/model/workshop-profile.ts";
import type {
  NewRecord,
  PrinterRecord,
  QuoteExtra,
  QuoteRecord,
  QuoteSpool,
  SpoolRecord,
} from "../../core/model/workshop-records.ts";
import type { SavedCustomer } from "../../core/store/customers.ts";
import { genericLabel, type QuoteBreakdown } from "../pricing.ts";
import { quoteMeta, quoteSpool } from "../record-parts.ts";
import type { QuoteLine } from "./quote-lines.ts";

export interface QuoteFacts
  extends Required<Pick<QuoteRecord, "source" | "slicerFile" | "settings" | "createdAt" | "currency">> {
  readonly job: string;
  readonly customer: SavedCustomer;
  readonly printer: Partial<PrinterRecord>;
  readonly profile: WorkshopProfile;
  readonly projectId: string | null;
  /** Of one piece, before the printer's time factor; 0 when a slicer has said it exactly. */
  readonly hoursRaw: number;
  readonly extras: readonly QuoteExtra[];
}

export function modelQuote(price: QuoteBreakdown<QuoteLine>, facts: QuoteFacts): NewRecord<QuoteRecord> {
  const { createdAt, job, customer, printer, profile, projectId, hoursRaw, ...more } = facts;
  const { qty, lines, extraLines, gramsPiece, hoursPiece, minApplied, unitPrice, rates, ...cost } = price;
  return {
    ...more,
    createdAt,
    status: "draft",
    spool: firstSpool(lines),
    job: {
      job,
      client: customer.name,
      qty,
      amount: gramsPiece,
      unit: "g",
      hours: hoursPiece,
      hoursRaw,
      watts: printer.watts ?? 0,
      wear: printer.wearPerHour ?? 0,
      kwh: rates.kwh,
      labor: rates.labor,
      markup: rates.markup,
      discount: rates.discount,
    },
    cost: { ...cost, used: cost.grams, vatRate: rates.vatRate },
    meta: quoteMeta(profile, printer, projectId),
    parts: lines.map(({ materialCents, spool, ...line }) => ({ ...line, spool: spool && pricedSpool(spool) })),
    customer,
    validDays: rates.validDays,
  };
}

const pricedSpool = (spool: SpoolRecord): QuoteSpool => {
  const { priceCents, net, left } = spool;
  return { ...quoteSpool(spool), priceCents, net, left };
};

/** The spool by which the order is known; without one, the names of its filaments. */
function firstSpool(lines: readonly QuoteLine[]): QuoteSpool {
  const spool = lines.find((line) => line.spool)?.spool;
  if (spool) return pricedSpool(spool);
  const labels = new Set(lines.map(({ material }) => genericLabel(material)));
  return { id: null, label: [...labels].join(", "), material: lines[0]?.material ?? PLA.label };
}
