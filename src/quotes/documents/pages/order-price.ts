/** What an order comes to: every paper takes its lines, its tax and its total from here. */
import { partOf, withoutTax } from "../../../core/model/money.ts";
import { czechNumber, rounded } from "../../../core/model/numbers.ts";
import { piecesOf, totalOf } from "../../../core/model/orders.ts";
import type { QuoteExtra, QuoteRecord } from "../../../core/model/workshop-records.ts";

interface PriceLine {
  readonly name: string;
  readonly qty: number;
  readonly unit: string;
  /** Of one, in hundredths and before the tax. */
  readonly cents: number;
}

type PricedQuote = Pick<QuoteRecord, "job" | "cost" | "spool" | "parts" | "extras" | "agreed" | "documents">;

/**
 * The total is what the customer was promised. A quote that knows of no tax has it inside its price: a workshop that pays
 * `vatRate` splits it out. In hundredths: the lines come to `net`, and with `vat` to `total`.
 */
export function orderPrice(quote: PricedQuote, vatRate = 0) {
  const { cost } = quote;
  const total = totalOf(quote);
  const rate = cost?.vatRate ?? vatRate;
  const net = (total === cost?.total ? cost.net : undefined) ?? withoutTax(total, rate);
  return { lines: priceLines(quote, net), net, vat: total - net, vatRate: rate, total };
}

/** What is left once the customer has paid something. An amount that goes back has words instead of a sign. */
export const restOf = (rest: number): { caption: string; amount: number } =>
  rest < 0 ? { caption: "Přeplatek", amount: -rest } : { caption: "Zbývá uhradit", amount: rest };

/** One line for the whole print, and one for the shipping. */
function priceLines(quote: PricedQuote, net: number): PriceLine[] {
  const { parts = [], extras = [], spool, job, cost } = quote;
  // A discount can leave less than the shipping costs; a document knows no negative price that would make up for it.
  const shipping = Math.min(cost?.shipping || 0, net);
  const { pieces, ...price } = pricedPieces(net - shipping, piecesOf(quote));
  const materials = new Set(parts.map((part) => materialOf(part, quote)).filter(Boolean));
  const material = [...materials].join(", ") || spool?.label;
  const bought = extras
    .filter(({ name }) => name)
    .map((extra) => `${czechNumber(pieces ? boughtPieces(extra, piecesOf(quote)) : perPiece(extra))}× ${extra.name}`);
  const made = `3D tisk — ${job?.job || "zakázka"}${pieces}${material ? ` (${material})` : ""}`;
  const print = { name: bought.length ? `${made}, včetně: ${bought.join(", ")}` : made, ...price };
  return shipping > 0 ? [print, { name: "Doprava a balné", qty: 1, unit: "ks", cents: shipping }] : [print];
}

/**
 * So many pieces at the price of one. Where that is no whole hundredth, one line stands for all of them, or rounded prices
 * would miss the total; `pieces` is then what its name has to say.
 */
function pricedPieces(cents: number, qty: number): Omit<PriceLine, "name"> & { readonly pieces: string } {
  const one = partOf(cents, 1, qty);
  return one * qty === cents
    ? { qty, unit: "ks", cents: one, pieces: "" }
    : { qty: 1, unit: "kpl", cents, pieces: `, ${czechNumber(qty)} ks` };
}

const perPiece = (extra: QuoteExtra): number => extra.perPiece || 1;

/** Whole pieces for so many products. 1.1 × 10 is a little more than 11 to a computer. */
export const boughtPieces = (extra: QuoteExtra, products: number): number =>
  Math.ceil(rounded(perPiece(extra) * products, 6));

export const materialOf = (
  part: NonNullable<QuoteRecord["parts"]>[number],
  { spool }: Pick<QuoteRecord, "spool">,
): string => part.spool?.label || part.material || spool?.label || "";
