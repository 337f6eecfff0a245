/**
 * What the workshop around the printer keeps. Money is in hundredths, times are ISO texts. Records live for years and come
 * from other devices too, so a reader doesn't rely on the fields that may be missing here.
 */

/** Every workshop record: `id` is unique across the user's devices, `_mod` the time of its last change by hand. */
export interface StockRecord {
  readonly id: number;
  readonly _mod?: number;
}

export type SpoolQuality = "good" | "medium" | "bad";
export type SpoolFinish = "lesk" | "mat" | "silk";

export interface SpoolCalibration {
  readonly nozzle: number | null;
  readonly bed: number | null;
  readonly flow: number | null;
  readonly pa: number | null;
  readonly retract: number | null;
}

/** One kind of filament: the spools on the shelf, of which one is open. */
export interface SpoolRecord extends StockRecord {
  readonly label: string;
  readonly material: string;
  readonly brand?: string;
  readonly color?: string;
  /** The range on the label, such as "195–220 °C". */
  readonly printTemp?: string;
  /** "#" and six digits, or empty. */
  readonly hex?: string;
  readonly quality?: SpoolQuality;
  readonly finish?: SpoolFinish;
  /** Whole spools, the open one included. */
  readonly qty?: number;
  /** Grams on a full spool, and on the open one. */
  readonly net: number;
  readonly left: number;
  /** Of one spool. */
  readonly priceCents: number;
  readonly driedAt?: string;
  /** The last dryings, the newest first. */
  readonly dryLog?: readonly { readonly at: string }[];
  readonly calibration?: SpoolCalibration;
  readonly note?: string;
}

export interface PrinterRecord extends StockRecord {
  readonly name: string;
  readonly watts: number;
  /** In whole units of the currency, not in hundredths. */
  readonly wearPerHour: number;
  /** Width, depth and height of what can be printed, in mm. */
  readonly bedX: number;
  readonly bedY: number;
  readonly bedZ: number;
  readonly nozzle: number;
  /** mm/s */
  readonly speed: number;
  /** Estimated times are multiplied by this. */
  readonly timeFactor: number;
  /** mm/s²; 0 means that it follows from the speed. */
  readonly accel: number;
  readonly serviceIntervalHours: number;
  /** The hours printed in all when the printer was last serviced. */
  readonly lastServiceHours: number;
  readonly lastServiceAt: string | null;
  readonly note: string;
  readonly isDefault: boolean;
}

export type PrintStatus = "ok" | "fail" | "cancel";

export interface PrintLogRecord extends StockRecord {
  readonly createdAt: string;
  readonly job: string;
  readonly spoolId: number | null;
  /** The names as they were when the print was logged. */
  readonly spoolLabel: string;
  readonly printerId: number | null;
  readonly printerName: string;
  /** Share of one whole spool, in per cent. */
  readonly pct: number;
  /** Old entries say this instead. */
  readonly grams?: number;
  readonly hours: number;
  readonly status: PrintStatus;
  /** Why it failed; empty otherwise. */
  readonly reason: string;
  readonly note: string;
}

export type QuoteStatus = "draft" | "sent" | "approved" | "printing" | "done" | "paid";

/** A saved quote, as far as the workshop reads it. */
export interface QuoteRecord extends StockRecord {
  readonly createdAt: string;
  readonly status: QuoteStatus;
  /** `hours` is the time of one piece. */
  readonly job: { readonly job: string; readonly client?: string; readonly qty: number; readonly hours: number };
  readonly spool?: { readonly id: number | null; readonly label?: string } | null;
  /** `used` is the filament of all pieces in grams, `total` the price in hundredths. */
  readonly cost: { readonly used: number; readonly total: number };
  readonly meta?: { readonly printerId?: number | null; readonly printerName?: string };
}

export interface WorkshopRecords {
  spools: SpoolRecord;
  quotes: QuoteRecord;
  prints: PrintLogRecord;
  printers: PrinterRecord;
}

/** A record that is about to be written for the first time; it gets its id in the store. */
export type NewRecord<Record extends StockRecord> = Omit<Record, "id" | "_mod">;
