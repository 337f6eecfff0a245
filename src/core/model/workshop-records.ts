/**
 * What the workshop around the printer keeps. Money is in hundredths, times are ISO texts. Records live for years and come
 * from other devices too, so a reader doesn't rely on the fields that may be missing here.
 */
import type { Currency } from "./money.ts";
import type { UseLog } from "./use-log.ts";

/** Every workshop record: `id` is unique across the user's devices, `_mod` the time of its last change by hand. */
export interface StockRecord {
  readonly id: number;
  readonly _mod?: number;
}

export type SpoolQuality = "good" | "medium" | "bad";
export type SpoolFinish = "lesk" | "mat" | "silk";

interface SpoolCalibration {
  readonly nozzle: number | null;
  readonly bed: number | null;
  readonly flow: number | null;
  readonly pa: number | null;
  readonly retract: number | null;
}

/** What came to a line of the stock or left it. */
export interface SpoolUse {
  /** The id of the print or order that took so many grams; a number of its own for spools put on the shelf or taken off. */
  readonly by: number;
  readonly at: string;
  readonly grams?: number;
  readonly pieces?: number;
}

/** One kind of filament: the spools on the shelf, of which one is open. */
export interface SpoolRecord extends StockRecord, UseLog<SpoolUse> {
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
  /** The last print found the open one used up, and took it off the count: whoever takes that off the shelf now takes no other. */
  readonly hasEmptyReel?: boolean;
  /** Of one spool. */
  readonly priceCents: number;
  readonly driedAt?: string;
  /** The last dryings, the newest first. */
  readonly dryLog?: readonly { readonly at: string }[];
  readonly calibration?: SpoolCalibration;
  readonly note?: string;
  /** Tells the line of the shop's invoice that it came with. */
  readonly delivery?: string | undefined;
  /** The number and the dates of that invoice; older versions don't say them. */
  readonly invoiceMarks?: string | undefined;
}

export interface ExtraUse {
  /** The order's id. */
  readonly by: number;
  readonly at: string;
  readonly count: number;
}

/** A bought piece that goes into finished products: a magnet, a screw, an insert. */
export interface ExtraItem extends UseLog<ExtraUse> {
  readonly id: string;
  readonly name: string;
  /** Of one piece, in hundredths. */
  readonly priceCents: number;
  /** Whole pieces; null when nobody counts them. */
  readonly stock: number | null;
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
  /**
   * Its bed is round, with 0 in the middle; `bedX` and `bedY` are the diameter. Absent in records from before this was asked:
   * `hasRoundBed` knows.
   */
  readonly isDelta?: boolean;
  /** Typical, in mm/s. */
  readonly speed: number;
  /** Estimated times are multiplied by this; read it with `timeFactorOf`. */
  readonly timeFactor: number;
  /** It corrects estimates that follow the nozzle. Absent in records from before they did. */
  readonly isTimedByNozzle?: boolean;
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
  /** What was taken off the spool for an order, to the gram. Old entries say this instead of the share. */
  readonly grams?: number;
  readonly hours: number;
  readonly status: PrintStatus;
  /** Why it failed; empty otherwise. */
  readonly reason: string;
  readonly note: string;
  /** The order for which it was printed, and whether its filament was taken off the stock. */
  readonly quoteId?: number | undefined;
  readonly isDeducted?: boolean;
}

export type QuoteStatus = "draft" | "sent" | "approved" | "printing" | "done" | "paid";

/** What is to be printed and at which rates. Rates are in whole units of the currency, `hours` and `amount` are for one piece. */
export interface QuoteJob {
  readonly job: string;
  readonly client?: string;
  /** Whether `amount` is in grams or in metres. */
  readonly unit?: "g" | "m";
  readonly amount?: number;
  /** Of the filament: mm and g/cm³. They turn metres into grams. */
  readonly diameter?: number;
  readonly density?: number;
  readonly qty: number;
  readonly hours: number;
  /** The estimate before the printer's time factor. */
  readonly hoursRaw?: number;
  readonly watts?: number;
  readonly wear?: number;
  readonly kwh?: number;
  readonly labor?: number;
  readonly markup?: number;
  readonly discount?: number;
}

/** A spool as it was when the quote was saved; without an id it is some filament that isn't in the stock. */
export interface QuoteSpool {
  readonly id: number | null;
  readonly label?: string;
  readonly brand?: string;
  readonly material?: string;
  /** How the spool looks, as a CSS background. */
  readonly colorHex?: string;
  readonly priceCents?: number;
  readonly net?: number;
  readonly left?: number;
}

/** In hundredths, for the whole order. */
export interface QuoteCost {
  /** Filament in grams. */
  readonly used: number;
  readonly material?: number;
  readonly energy?: number;
  readonly wear?: number;
  readonly labor?: number;
  readonly markup?: number;
  readonly discount?: number;
  readonly shipping?: number;
  readonly extras?: number;
  /** Before and after the tax; `vatRate` is in per cent. */
  readonly net?: number;
  readonly vat?: number;
  readonly vatRate?: number;
  readonly total: number;
  readonly grams?: number;
  readonly hours?: number;
}

/** Who offers it, and from where. */
export interface QuoteMeta {
  readonly shopName?: string;
  readonly contact?: string;
  readonly logo?: string;
  readonly note?: string;
  readonly printerId?: number | null;
  readonly printerName?: string;
  readonly projectId?: string | null;
  readonly isCustomerModel?: boolean;
}

/** One printed part of a product. */
interface QuotePart {
  readonly name: string;
  readonly bodyId?: string;
  readonly grams: number;
  readonly hours: number;
  readonly spool: QuoteSpool | null;
  readonly material: string;
}

/** Bought pieces in a product; `stockId` names the item that they are taken from. */
export interface QuoteExtra {
  readonly name: string;
  readonly priceCents: number;
  /** How many go into one product. */
  readonly perPiece: number;
  readonly stockId: string | null;
}

/** A part is also what was made besides. */
export type Billed = "order" | "part";

/** In hundredths. */
export interface OrderDocument {
  readonly number: string;
  /** What a request asks for. */
  readonly deposit?: number;
  /** What somebody has said to have come by then, in all. */
  readonly paid?: number;
  /** What an invoice has taken off. */
  readonly taken?: number;
  /** What a credit note has given back; nothing by any other invoice. */
  readonly credit?: number;
  /** Whether an invoice stands for the whole order, and for its invoices before, or beside them; unsaid where nobody had to ask. */
  readonly bills?: Billed | undefined;
}

export interface QuoteRecord extends StockRecord {
  readonly createdAt: string;
  readonly status: QuoteStatus;
  /** When somebody has chosen the status; other edits don't speak of it. */
  readonly statusAt?: string | undefined;
  /** Quotes of older versions are in the currency that the workshop had first. */
  readonly currency?: Currency;
  readonly job: QuoteJob;
  readonly spool?: QuoteSpool | null;
  readonly cost: QuoteCost;
  readonly meta?: QuoteMeta;
  /** The rest comes from quotes for a model. */
  readonly parts?: readonly QuotePart[];
  readonly customer?: Readonly<Record<"name" | "email" | "phone" | "address" | "ico", string>>;
  readonly extras?: readonly QuoteExtra[];
  readonly source?: "model" | "slicer";
  readonly slicerFile?: string | null;
  readonly settings?: {
    readonly layerHeight?: number;
    readonly infill?: number;
    readonly walls?: number;
    /** The usual one where it is absent: before estimates followed the nozzle, all were for that one. */
    readonly nozzle?: number | undefined;
  };
  readonly validDays?: number;
  /** What was made from it: no other document may get one of these numbers. */
  readonly documents?: readonly OrderDocument[];
  /** The price, where it is another one by now than it was reckoned to. */
  readonly agreed?: { readonly total: number; readonly at: string };
  /** Earlier versions noted a price that somebody had typed on a paper, and went on with the reckoned one. */
  readonly lastPaper?: { readonly total: number; readonly at?: string };
  /** Set once, when the order is done. */
  readonly finished?: boolean;
  /** Whether its end took the rest of its filament off the stock; older versions don't say it. */
  readonly isTaken?: boolean;
  readonly actualHours?: number | null | undefined;
}

export interface WorkshopRecords {
  spools: SpoolRecord;
  quotes: QuoteRecord;
  prints: PrintLogRecord;
  printers: PrinterRecord;
}

/** A record that is about to be written for the first time; it gets its id in the store. */
export type NewRecord<Record extends StockRecord> = Omit<Record, "id" | "_mod">;
