import { spoolSwatch } from "../../core/model/filament-catalog.ts";
import type { QuoteToShow } from "../quote-documents.ts";

/** A quote with everything that its pages rely on: records of older versions and other devices may lack any of it. */
export function shownQuote({ createdAt, job, cost, spool, meta }: QuoteToShow, logo: string): QuoteToShow {
  return {
    createdAt,
    job: { ...job, job: job?.job ?? "", qty: job?.qty || 1, hours: job?.hours ?? 0 },
    cost: { ...cost, used: cost?.used || 0, total: cost?.total || 0 },
    spool: spool ? { ...spool, colorHex: spool.colorHex || spoolSwatch({ label: spool.label ?? "" }) } : null,
    meta: { ...meta, logo: meta?.logo || logo },
  };
}
