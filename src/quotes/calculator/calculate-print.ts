import { partOf, printPrice } from "../../core/model/money.ts";
import type { QuoteJob, SpoolRecord } from "../../core/model/workshop-records.ts";

/** Millimetres across and metres along make cubic centimetres. */
const gramsOf = ({ unit, amount = 0, diameter = 0, density = 0 }: QuoteJob): number =>
  unit === "m" ? amount * Math.PI * (diameter / 2) ** 2 * density : amount;

/** The price of a job that is printed from one spool, without any tax, with each cost of its own. */
export function calculatePrint(spool: Pick<SpoolRecord, "priceCents" | "net">, job: QuoteJob) {
  const used = gramsOf(job) * job.qty;
  const { extras, shipping, minApplied, net, vat, ...cost } = printPrice({
    material: partOf(spool.priceCents, used, spool.net),
    hours: job.qty * job.hours,
    watts: job.watts ?? 0,
    kwh: job.kwh ?? 0,
    wearPerHour: job.wear ?? 0,
    labor: job.labor ?? 0,
    markup: job.markup ?? 0,
    discount: Math.min(Math.max(job.discount ?? 0, 0), 100),
  });
  return { used, ...cost };
}
