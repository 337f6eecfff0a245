import { spoolSwatch } from "../../core/model/filament-catalog.ts";
import type { Currency } from "../../core/model/money.ts";
import type { Workshop } from "../../workshop/workshop-interface.ts";
import type { QuoteToShow } from "../quote-documents.ts";

export type ShownQuote = QuoteToShow & { readonly currency: Currency };

/** A quote with everything that its pages rely on: records of older versions and other devices may lack any of it. */
export function shownQuote(quote: QuoteToShow, { profile, currencyOf }: Workshop): ShownQuote {
  const { job, cost, spool, meta } = quote;
  return {
    ...quote,
    currency: currencyOf(quote),
    job: { ...job, job: job?.job ?? "", qty: job?.qty || 1, hours: job?.hours ?? 0 },
    cost: { ...cost, used: cost?.used || 0, total: cost?.total || 0 },
    // Filament that isn't from the stock has no colour that anybody chose.
    spool: spool?.id
      ? { ...spool, colorHex: spool.colorHex || spoolSwatch({ label: spool.label ?? "" }) }
      : (spool ?? null),
    meta: { ...meta, logo: meta?.logo || profile.logo },
  };
}
