/** Finds the spools in the text of an invoice or of an order. */
import { PLA } from "../../../core/model/materials.ts";
import { spoolLabel } from "../../../core/model/stock-rules.ts";
import type { SpoolFinish } from "../../../core/model/workshop-records.ts";
import { USUAL_PRICE } from "../../spools/new-spool.ts";
import { anyWord } from "./any-word.ts";
import { detectBrand, detectColor, detectFinish, detectMaterial, detectWeight, usualTemp } from "./filament-terms.ts";
import { detectPrice, detectQty } from "./invoice-prices.ts";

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
  /** Of one spool, in crowns. */
  readonly price: number;
  readonly printTemp: string;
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
const FILAMENT_WORD = /\b(filament|strun[ay]|1[.,]75\s*mm|c[ií]v(k\w*|ek))\b/i;
/** An amount, a size or a number of pieces. */
const DATA = /\d\s*((ks|pcs|kg|g|kc|czk|eur|mm)\b|kč|€|,-)|\b\d{3,5}[.,]\d{2}\b/i;

export function parseInvoiceText(text: string): InvoiceItem[] {
  const lines = (text || "")
    .split(/\r\n?|\n/)
    .map((line) => line.replace(/\s+/g, " ").trim())
    .filter((line) => !isGarbageLine(line));
  const items: InvoiceItem[] = [];
  for (let i = 0; i < lines.length; i++) {
    let line = lines[i] ?? "";
    if (!isFilamentLine(line)) continue;
    for (const next of lines.slice(i + 1, i + 1 + MOST_FURTHER_LINES)) {
      if (OTHER_LINE.test(next) || isFilamentLine(next) || !isIncomplete(line) || !hasData(next)) break;
      line += ` ${next}`;
      i++;
    }
    items.push(itemOf(line));
  }
  return items;
}

const isFilamentLine = (line: string): boolean => {
  if (isGarbageLine(line) || OTHER_LINE.test(line)) return false;
  const brand = detectBrand(line);
  return detectMaterial(line, brand) !== "" || (brand !== "" && FILAMENT_WORD.test(line));
};

/** One piece may be what the line says, or that it says nothing. */
function isIncomplete(line: string): boolean {
  const qty = detectQty(line);
  return qty === 1 || detectPrice(line, qty) === 0 || !detectColor(line).color;
}

const hasData = (line: string): boolean => DATA.test(line) || detectColor(line).color !== "";

function itemOf(line: string): InvoiceItem {
  const qty = detectQty(line);
  return spoolIn(line, { qty, price: detectPrice(line, qty) || USUAL_PRICE });
}

/** The spool that a line describes; what it doesn't say is as usual. */
export function spoolIn(line: string, known: Partial<Pick<InvoiceItem, "qty" | "price" | "printTemp">>): InvoiceItem {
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
    price: USUAL_PRICE,
    printTemp: usualTemp(material),
    ...known,
  };
}
