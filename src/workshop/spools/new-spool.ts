/** How a new line of the stock comes from the form, a spool's label or an invoice. */

import { brands, catalogValue, colors, DEFAULT_SWATCH } from "../../core/model/filament-catalog.ts";
import { MATERIALS, OTHER_MATERIAL, PLA } from "../../core/model/materials.ts";
import { cents } from "../../core/model/money.ts";
import { gramsOf, knownFinish, knownQuality, type NewSpool, spoolLabel } from "../../core/model/stock-rules.ts";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";

/** What the form for a new spool says. */
export interface SpoolEntry {
  readonly label: string;
  readonly material: string;
  readonly brand: string;
  readonly color: string;
  readonly printTemp: string;
  readonly hex: string;
  readonly quality: string;
  readonly finish: string;
  /** Grams on one spool. */
  readonly net: number;
  /** Spools. */
  readonly qty: number;
  /** Share left on the open spool. */
  readonly pct: number;
  /** Of one spool, in whole units of the currency. */
  readonly price: number;
}

/** What was read from a spool's label or from a line of an invoice. */
export type ReadSpool = Pick<SpoolEntry, "label" | "material"> &
  Partial<Omit<SpoolEntry, "label" | "material">> &
  Pick<SpoolRecord, "delivery" | "invoiceMarks">;

export const USUAL_PRICE = 499;
export const USUAL_TEMP = OTHER_MATERIAL.labelTemp;

export function enteredSpool(entry: SpoolEntry): NewSpool {
  const material = entry.material || PLA.label;
  const brand = catalogValue(entry.brand, brands);
  const color = catalogValue(entry.color, colors);
  const net = entry.net || 1000;
  const qty = Math.max(0, Math.round(entry.qty));
  return {
    label: entry.label || spoolLabel({ material, color, brand }),
    material,
    brand,
    color,
    printTemp: entry.printTemp,
    hex: entry.hex,
    quality: knownQuality(entry.quality),
    finish: knownFinish(entry.finish),
    qty,
    net,
    left: qty === 0 ? 0 : gramsOf(net, entry.pct),
    priceCents: cents(entry.price),
  };
}

/** A full spool as it was delivered. */
export function deliveredSpool(spool: ReadSpool): NewSpool {
  const { label, material, brand = "", color = "", net = 1000, qty = 1 } = spool;
  return {
    label,
    material,
    brand,
    color,
    printTemp: labelTemp(spool),
    hex: spool.hex || DEFAULT_SWATCH,
    quality: "good",
    finish: knownFinish(spool.finish),
    qty,
    net,
    left: qty === 0 ? 0 : net,
    priceCents: cents(spool.price ?? USUAL_PRICE),
    delivery: spool.delivery,
    invoiceMarks: spool.invoiceMarks,
  };
}

export const labelTemp = ({ printTemp, material }: Pick<ReadSpool, "printTemp" | "material">): string =>
  printTemp || MATERIALS.get(material)?.labelTemp || USUAL_TEMP;
