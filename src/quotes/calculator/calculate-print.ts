import { cents } from "../../core/model/money.ts";
import type { QuoteCost, QuoteJob, SpoolRecord } from "../../core/model/workshop-records.ts";

/** Each cost of its own, so that the calculator can show them. */
export type PrintCost = Required<
  Pick<QuoteCost, "used" | "material" | "energy" | "wear" | "labor" | "markup" | "discount" | "total">
>;

/** Millimetres across and metres along make cubic centimetres. */
const gramsOf = ({ unit, amount = 0, diameter = 0, density = 0 }: QuoteJob): number =>
  unit === "m" ? amount * Math.PI * (diameter / 2) ** 2 * density : amount;

/** The price of a job that is printed from one spool, without any tax. */
export function calculatePrint(spool: Pick<SpoolRecord, "priceCents" | "net">, job: QuoteJob): PrintCost {
  const { qty, watts = 0, kwh = 0 } = job;
  const hours = qty * job.hours;
  const used = gramsOf(job) * qty;
  const material = spool.net > 0 ? Math.round((spool.priceCents * used) / spool.net) : 0;
  const energy = cents(((hours * watts) / 1000) * kwh);
  const wear = cents(hours * (job.wear ?? 0));
  const labor = cents(job.labor ?? 0);
  const costs = material + energy + wear + labor;
  const markup = Math.round((costs * (job.markup ?? 0)) / 100);
  const rebate = Math.min(Math.max(job.discount ?? 0, 0), 100);
  const discount = Math.round(((costs + markup) * rebate) / 100);
  return { used, material, energy, wear, labor, markup, discount, total: costs + markup - discount };
}
