/** Finds the spools in the text of an invoice or of an order. */
import { PLA } from "../../../core/model/materials.ts";
import { type Currency, usualCost } from "../../../core/model/money.ts";
import { spoolLabel } from "../../../core/model/stock-rules.ts";
import type { SpoolFinish } from "../../../core/model/workshop-records.ts";
import { USUAL_PRICE } from "../../spools/new-spool.ts";
import { anyWord } from "./any-word.ts";
import { detectBrand, detectColor, detectFinish, detectMaterial, detectWeight, usualTemp } from "./filament-terms.ts";
import { type Sale, saleIn } from "./invoice-prices.ts";

/** One kind of filament that was bought. */
export interface InvoiceItem {
  readonly label: string;
  readonly material: string;
  readonly brand: string;
  readonly color: string;
  readonly hex: string;
  readonly finish: SpoolFinish;
  /** Grams on one spool. */
  readonly net: number;
  /** Spools. */
  readonly qty: number;
  /** Of one spool, as it was paid. */
  readonly price: number;
  readonly printTemp: string;
  /** The amounts of its row don't fit together, or there are none. */
  readonly isDoubtful?: boolean;
}

const SHORTEST_LINE = 3;
/** The price, the pieces or the colour may stand in the lines below the name. */
const MOST_FURTHER_LINES = 2;

/** Bytes of pictures and colour profiles that were taken for text. */
const BINARY = /\ufffd|sRGBXYZ|[rgb]XYZ|wtpt|acsp|mluc|ICC_PROFILE|Exif\0|JFIF/i;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what tells such lines.
const UNREADABLE = /[\0-\x1f\x7f-\x9f\ufffd]/g;
const MOST_UNREADABLE = 0.12;

export const isGarbageLine = (line: string): boolean =>
  line.length < SHORTEST_LINE ||
  BINARY.test(line) ||
  (line.match(UNREADABLE)?.length ?? 0) > line.length * MOST_UNREADABLE;

/** Totals, shipping, payment and addresses: never a filament, and nothing that belongs to the one above. */
const OTHER_LINE = anyWord(
  ...["doprava", "poštovné", "dobírka", "balné", "shipping", "delivery"],
  ...["zásilkovna", "balíkovna", "česká pošta", "ppl", "dpd", "gls", "wedo"],
  ...["sleva", "celkem", "k úhradě", "součet", "mezisoučet", "mezišoučet", "rekapitulace"],
  ...["subtotal", "sub total", "grand total", "grandtotal", "total due", "totaldue", "tax summary", "taxsummary"],
  ...["variabilní", "iban", "swift", "splatnost", "datum vystav*", "daňový doklad", "odběratel", "dodavatel"],
  ...["ičo", "ico:", "dič", "dic:", "č. účtu", "č.účtu", "č účtu", "bankovní", "platba kartou", "převodem"],
);
/** Goods around filament that name one: a holder for PLA spools, a printer "+ 1 kg PLA". */
const ACCESSORY = anyWord(
  ...["lepidlo", "lepidla", "lepící", "glue", "adhesive", "tryska", "trysky", "nozzle", "hotend", "extruder"],
  ...["držák", "držáky", "stojan", "holder", "rack", "vzorník", "vzorek", "vzorky", "vzorkovník", "sampler", "sample"],
  ...["náhradní", "spare", "replacement", "podložka", "sušička", "sušák", "dryer", "kniha", "příručka", "book"],
  ...["tiskárna", "3d tiskárna", "printer", "šroub", "šrouby", "čistič", "cleaner"],
);
const isOtherLine = (line: string): boolean => OTHER_LINE.test(line) || ACCESSORY.test(line);
const TOTAL = anyWord("celkem", "k úhradě", "total", "součet", "základ*");

/** The number of the goods above it, which may name a material once more. */
const CODE_LINE = /^(?:(?:sku|ean|kód|kod|part no\.?|item no\.?)(?: (?:zboží|zbozi|produktu))?\s*:?\s*\S+|\d{8,14})$/i;

/** Some programs write pieces with the decimals of weights. */
const WHOLE_PIECES = /(?<![\d.,])(\d{1,3})[.,]000(?=\s*ks\b)/gi;

const FILAMENT_WORD = /\b(filament|strun[ay]|1[.,]75\s*mm|c[ií]v(k\w*|ek))\b/i;
/** An amount, a size or a number of pieces. */
const DATA = /\d\s*((ks|pcs|kg|g|kc|czk|eur|mm)\b|kč|€|,-)|\b\d{3,5}[.,]\d{2}\b/i;

/** Prices are given in the workshop's currency. */
export function parseInvoiceText(text: string, currency: Currency = "CZK"): InvoiceItem[] {
  const lines = (text || "")
    .split(/\r\n?|\n/)
    .map((line) => line.replace(/\s+/g, " ").replace(WHOLE_PIECES, "$1").trim())
    .filter((line) => !isGarbageLine(line) && !CODE_LINE.test(line));
  const sales: { line: string; isTorn: boolean }[] = [];
  let used = -1;
  for (let i = 0; i < lines.length; i++) {
    let line = lines[i] ?? "";
    if (!isFilamentLine(line)) continue;
    const before = used < i - 1 ? (lines[i - 1] ?? "") : "";
    for (const next of lines.slice(i + 1, i + 1 + MOST_FURTHER_LINES)) {
      if (isOtherLine(next) || isFilamentLine(next) || !belongsTo(line, next)) break;
      line += ` ${next}`;
      i++;
    }
    used = i;
    const after = lines[i + 1] ?? "";
    sales.push({ line, isTorn: (!namesPieces(line) && isPart(before) && namesPieces(before)) || isRest(after) });
  }
  const addTax = isWithoutTax(lines);
  return sales.map(({ line, isTorn }) => {
    const sale = saleIn(line, addTax);
    return itemOf(line, { ...sale, isDoubtful: sale.isDoubtful || isTorn }, currency);
  });
}

/** An invoice whose rows are without tax has a total with it. */
function isWithoutTax(lines: readonly string[]): boolean {
  const isTotal = (line: string) => TOTAL.test(line);
  const goods = lines.filter((line) => !isTotal(line) && /\b(21|12|15|20|19|23)\s*%/.test(line));
  const sum = goods.reduce((total, line) => {
    const { qty, price } = saleIn(line);
    return total + price * (qty ?? 1);
  }, 0);
  const totals = lines.filter(isTotal).map((line) => saleIn(line).price);
  return sum > 0 && totals.some((total) => Math.abs(total - sum * 1.21) <= 1.5);
}

const isFilamentLine = (line: string): boolean => {
  if (isGarbageLine(line) || isOtherLine(line)) return false;
  const brand = detectBrand(line);
  return detectMaterial(line, brand) !== "" || (brand !== "" && FILAMENT_WORD.test(line));
};

/** Whether the next line says what is missing: a line with a price of its own is another product, once there is one. */
function belongsTo(line: string, next: string): boolean {
  const { qty, price } = saleIn(line);
  const isIncomplete = qty === undefined || price === 0 || !detectColor(line).color;
  return isIncomplete && hasData(next) && (price === 0 || saleIn(next).price === 0);
}

/**
 * In a narrow table a product lies on several lines. What stands beside it and is no product of its own, which would name its
 * pieces, may be the rest of its price or weight.
 */
const isRest = (line: string): boolean => isPart(line) && !namesPieces(line);
const isPart = (line: string): boolean =>
  DATA.test(line) && !isOtherLine(line) && !TOTAL.test(line) && !isFilamentLine(line);
const namesPieces = (line: string): boolean => saleIn(line).qty !== undefined;

const hasData = (line: string): boolean =>
  DATA.test(line) || saleIn(line).qty !== undefined || detectColor(line).color !== "";

function itemOf(line: string, { qty = 1, price, isDoubtful }: Sale, currency: Currency): InvoiceItem {
  const cost = usualCost(price || USUAL_PRICE, currency);
  return { ...spoolIn(line, { qty, price: cost }), ...((isDoubtful || !price) && { isDoubtful: true }) };
}

/** The spool that a line describes; what it doesn't say is as usual. */
export function spoolIn(line: string, known: Pick<InvoiceItem, "price"> & Partial<InvoiceItem>): InvoiceItem {
  const brand = detectBrand(line);
  const material = detectMaterial(line, brand) || PLA.label;
  const { color, hex } = detectColor(line);
  return {
    label: spoolLabel({ material, color, brand }),
    material,
    brand,
    color,
    hex,
    finish: detectFinish(line),
    net: detectWeight(line),
    qty: 1,
    printTemp: usualTemp(material),
    ...known,
  };
}
