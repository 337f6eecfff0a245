/** Reads the label of a spool, usually from a photo. */
import { type Currency, usualCost } from "../../../core/model/money.ts";
import { USUAL_PRICE, USUAL_TEMP } from "../../spools/new-spool.ts";
import { detectBrand, detectMaterial } from "./filament-terms.ts";
import { isGarbageLine } from "./invoice-lines.ts";
import { type InvoiceItem, spoolIn } from "./invoice-parser.ts";

const TEMPERATURES = /\b(1[7-9]\d|2\d\d|30\d)\s*(?:[-–—~]|to|až)\s*(1[89]\d|2\d\d|3[012]\d)/i;
const WIDEST_RANGE = 80;
const HOTTEST = 320;
/** What shows that a brand alone stands on a spool. */
const SIZES = /\b((1[.,]75|2[.,]85)\s*mm|(1000|750|500)\s*g|1\s*kg)\b/i;

/** Undefined when the text is no label. */
export function parseSpoolLabelText(text: string, currency: Currency = "CZK"): InvoiceItem | undefined {
  const line = (text || "").replace(/\s+/g, " ").trim();
  if (isGarbageLine(line)) return undefined;
  const brand = detectBrand(line);
  const material = detectMaterial(line, brand);
  if (!material && !(brand && (SIZES.test(line) || TEMPERATURES.test(line)))) return undefined;
  const printTemp = temperaturesIn(line) ?? (material ? undefined : USUAL_TEMP);
  return spoolIn(line, { price: usualCost(USUAL_PRICE, currency), ...(printTemp && { printTemp }) });
}

function temperaturesIn(line: string): string | undefined {
  const [, low, high] = TEMPERATURES.exec(line) ?? [];
  const width = Number(high) - Number(low);
  return width > 0 && width <= WIDEST_RANGE && Number(high) <= HOTTEST ? `${low}–${high} °C` : undefined;
}
