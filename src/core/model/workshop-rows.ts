/** Workshop records from a file, made fit for the store. Lists and forms rely on the kind of every field that is there. */
import { type Fields, isRecord, isWholeWithin } from "./checks.ts";
import { cloneDocument } from "./clone-document.ts";
import type { StockRecord, WorkshopRecords } from "./workshop-records.ts";

/** A `price` is a number in the workshop's currency, which may change where devices meet; orders have a currency of their own. */
type Kind = "text" | "number" | "price" | "flag" | Shape | readonly [Shape];
interface Shape {
  readonly [field: string]: Kind;
}
/**
 * Fields that a record knows but no shape names go through unseen, so the compiler watches that none is forgotten. What people
 * enter also has its name in `merge-texts.ts`.
 */
type ShapeOf<Record extends StockRecord> = { readonly [Field in keyof Omit<Record, keyof StockRecord>]-?: Kind };

const QUOTE_SPOOL: Shape = {
  id: "number",
  label: "text",
  brand: "text",
  material: "text",
  colorHex: "text",
  priceCents: "number",
  net: "number",
  left: "number",
};

const SHAPES: { readonly [Name in keyof WorkshopRecords]: ShapeOf<WorkshopRecords[Name]> } = {
  spools: {
    label: "text",
    material: "text",
    brand: "text",
    color: "text",
    printTemp: "text",
    hex: "text",
    quality: "text",
    finish: "text",
    qty: "number",
    net: "number",
    left: "number",
    hasEmptyReel: "flag",
    priceCents: "price",
    driedAt: "text",
    dryLog: [{ at: "text" }],
    calibration: { nozzle: "number", bed: "number", flow: "number", pa: "number", retract: "number" },
    note: "text",
    delivery: "text",
    invoiceMarks: "text",
    uses: [{ by: "number", at: "text", grams: "number", pieces: "number" }],
  },
  printers: {
    name: "text",
    watts: "number",
    wearPerHour: "price",
    bedX: "number",
    bedY: "number",
    bedZ: "number",
    nozzle: "number",
    isDelta: "flag",
    speed: "number",
    timeFactor: "number",
    isTimedByNozzle: "flag",
    accel: "number",
    serviceIntervalHours: "number",
    lastServiceHours: "number",
    lastServiceAt: "text",
    note: "text",
    isDefault: "flag",
  },
  prints: {
    createdAt: "text",
    job: "text",
    spoolId: "number",
    spoolLabel: "text",
    printerId: "number",
    printerName: "text",
    pct: "number",
    grams: "number",
    hours: "number",
    status: "text",
    reason: "text",
    note: "text",
    quoteId: "number",
    isDeducted: "flag",
  },
  quotes: {
    createdAt: "text",
    status: "text",
    statusAt: "text",
    currency: "text",
    job: {
      job: "text",
      client: "text",
      unit: "text",
      amount: "number",
      diameter: "number",
      density: "number",
      qty: "number",
      hours: "number",
      hoursRaw: "number",
      watts: "number",
      wear: "number",
      kwh: "number",
      labor: "number",
      markup: "number",
      discount: "number",
    },
    spool: QUOTE_SPOOL,
    cost: {
      used: "number",
      material: "number",
      energy: "number",
      wear: "number",
      labor: "number",
      markup: "number",
      discount: "number",
      shipping: "number",
      extras: "number",
      net: "number",
      vat: "number",
      vatRate: "number",
      total: "number",
      grams: "number",
      hours: "number",
    },
    meta: {
      shopName: "text",
      contact: "text",
      logo: "text",
      note: "text",
      printerId: "number",
      printerName: "text",
      projectId: "text",
      isCustomerModel: "flag",
    },
    parts: [{ name: "text", bodyId: "text", grams: "number", hours: "number", spool: QUOTE_SPOOL, material: "text" }],
    customer: { name: "text", email: "text", phone: "text", address: "text", ico: "text" },
    extras: [{ name: "text", priceCents: "number", perPiece: "number", stockId: "text" }],
    source: "text",
    slicerFile: "text",
    settings: { layerHeight: "number", infill: "number", walls: "number", nozzle: "number" },
    validDays: "number",
    documents: [
      { number: "text", deposit: "number", paid: "number", taken: "number", credit: "number", bills: "text" },
    ],
    agreed: { total: "number", at: "text" },
    lastPaper: { total: "number" },
    finished: "flag",
    isTaken: "flag",
    actualHours: "number",
  },
};

export const pricesIn = (name: keyof WorkshopRecords): readonly string[] =>
  Object.entries(SHAPES[name]).flatMap(([field, kind]) => (kind === "price" ? [field] : []));

/**
 * The record without fields of a wrong kind; those that later versions have added stay. Nothing when it is no record or
 * its id cannot be one. A record without an id is given one when it is stored.
 */
export function storableRow<Name extends keyof WorkshopRecords>(
  name: Name,
  value: unknown,
): WorkshopRecords[Name] | undefined {
  if (!isRecord(value) || !(value.id === undefined || isWholeWithin(value.id, 0, Number.MAX_SAFE_INTEGER))) {
    return undefined;
  }
  return fitting(cloneDocument(value), SHAPES[name]) as unknown as WorkshopRecords[Name];
}

const fitting = (record: Fields, shape: Shape): Fields =>
  Object.fromEntries(
    Object.entries(record).flatMap(([field, value]) => {
      const kind = Object.hasOwn(shape, field) ? shape[field] : undefined;
      const fit = kind === undefined || value === null ? value : fitted(value, kind);
      return fit === undefined ? [] : [[field, fit]];
    }),
  );

function fitted(value: unknown, kind: Kind): unknown {
  if (kind === "text") return typeof value === "string" ? value : undefined;
  if (kind === "number" || kind === "price") return Number.isFinite(value) ? value : undefined;
  if (kind === "flag") return typeof value === "boolean" ? value : undefined;
  if (Array.isArray(kind)) {
    const [shape] = kind as readonly [Shape];
    return Array.isArray(value) ? value.filter(isRecord).map((entry) => fitting(entry, shape)) : undefined;
  }
  return isRecord(value) ? fitting(value, kind as Shape) : undefined;
}
