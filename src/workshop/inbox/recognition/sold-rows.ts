/** Finds what an invoice sells: goods, shipping and discounts, each with its amounts. */
import { detectBrand, detectColor, detectMaterial, hasWeight } from "./filament-terms.ts";
import { isSpool } from "./goods.ts";
import { isAddressLine, isHeading, isServiceLine, isTotalLine } from "./invoice-lines.ts";
import { type LineFacts, rowsOf } from "./invoice-rows.ts";
import { hasPieceColumn, withPieces } from "./row-figures.ts";
import { type Notation, type Sale, saleIn } from "./sale.ts";

export interface SoldRow {
  readonly text: string;
  readonly sale: Sale;
  readonly isSpool: boolean;
  /** The numbers of its first line and of the one behind its last. */
  readonly line: number;
  readonly end: number;
}

/** Everything that costs something, and spools also without a price. */
export function soldRows(lines: readonly string[], notation: Notation): SoldRow[] {
  const sales = new Map<string, Sale>();
  const saleOf = (row: string): Sale => {
    const sale = sales.get(row) ?? saleIn(row, notation);
    sales.set(row, sale);
    return sale;
  };
  const facts = lines.map((line) => factsOf(line, saleOf(line)));
  const rows = rowsOf(lines, facts).map(([start, end]) => {
    const parts = lines.slice(start, end);
    const figures = parts.length > 1 ? parts.filter((_, i) => facts[start + i]?.hasFigures) : parts;
    const names = parts.filter((part) => !figures.includes(part));
    // Amounts in the middle would part what belongs together: "500" above them and "g" below.
    const text = (figures.some((line) => NAME.test(line)) ? parts : [...names, ...figures]).join(" ");
    return { line: start, end, text, figures: figures.join(" "), isSpool: isSpool(text) };
  });
  const goods = rows.filter(({ text }) => !isTotalLine(text) && !isAddressLine(text));
  // What stands around the spools may be anything: a photo blurs the names of taxes and totals, too.
  const spools = goods.slice(
    goods.findIndex((row) => row.isSpool),
    goods.findLastIndex((row) => row.isSpool) + 1,
  );
  const priced = spools.map(({ figures }) => figures).filter((row) => saleOf(row).sum > 0);
  const saysNoPieces = priced.every((row) => saleOf(row).qty === undefined);
  const namePieces = saysNoPieces && hasPieceColumn(priced) ? withPieces : (row: string) => row;
  const sold = goods.map((row) => ({ ...row, sale: saleOf(namePieces(row.figures)) }));
  const hasPrices = sold.some(({ isSpool, sale }) => isSpool && sale.sum > 0);
  return sold.filter(({ text, sale, isSpool }) => {
    return sale.sum > 0 || (isSpool && (!hasPrices || hasWeight(text) || detectColor(text).color !== ""));
  });
}

function factsOf(line: string, sale: Sale): LineFacts {
  const text = line.replace(LABEL, "");
  const brand = detectBrand(text);
  const details = { brand, colour: detectColor(text).color, weight: hasWeight(text) };
  return {
    hasName: NAME.test(text),
    hasFigures: sale.qty !== undefined || sale.sum > 0,
    isComplete: sale.isProven || (sale.qty === 1 && sale.sum > 0),
    isOther: isHeading(line) || isTotalLine(line) || isAddressLine(line),
    isService: isServiceLine(line),
    material: detectMaterial(text, brand),
    isLabelled: text !== line,
    details: Object.entries(details).flatMap(([name, detail]) => (detail ? [name] : [])),
  };
}

/** "Cena za kus:" names no goods, and "Materiál:" no second one. */
const LABEL = /^[^:\d]{2,30}:/;
/** A word that is no unit. */
const NAME = /(?!(?:pcs|stk|chf|dph|vat|cívek|cívky)(?!\p{L}))(?<!\p{L})\p{L}{3,}/iu;
