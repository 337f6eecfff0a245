/** What a spool's record says about the stock. */

import { percentOf } from "./money.ts";
import { clamped, rounded } from "./numbers.ts";
import { noted } from "./use-log.ts";
import { finishLabels, qualityLabels } from "./workshop-labels.ts";
import type {
  ExtraItem,
  NewRecord,
  PrintLogRecord,
  SpoolFinish,
  SpoolQuality,
  SpoolRecord,
  SpoolUse,
} from "./workshop-records.ts";

/** The traffic light of a line: sold out, at the minimum, all right. */
export type StockLevel = "empty" | "min" | "ok";

export interface StockLimits {
  readonly emptyQty: number;
  readonly minQty: number;
}

/** At or below this share a spool counts as running out. */
export const LOW_PCT = 20;

/** Whole spools of a line. Old records don't count them. */
export function spoolQty({ qty, left }: Pick<SpoolRecord, "qty" | "left">): number {
  return Number.isFinite(qty) ? Math.max(0, Math.round(qty as number)) : Number(left > 0);
}

/** Those of a line that nobody has opened yet. */
const unopened = (spool: Pick<SpoolRecord, "qty" | "left">): number => Math.max(0, spoolQty(spool) - 1);

/** All the filament of a line. */
export const gramsInStock = (spool: Pick<SpoolRecord, "qty" | "net" | "left">): number =>
  (spool.left || 0) + unopened(spool) * (spool.net || 1000);

/** Whole per cent left on the open spool. */
export const spoolPct = ({ net, left }: Pick<SpoolRecord, "net" | "left">): number =>
  net > 0 ? Math.round(clamped((left / net) * 100 || 0, 0, 100)) : 0;

export const knownQuality = (value: unknown): SpoolQuality =>
  Object.hasOwn(qualityLabels, String(value)) ? (value as SpoolQuality) : "good";
export const knownFinish = (value: unknown): SpoolFinish =>
  Object.hasOwn(finishLabels, String(value)) ? (value as SpoolFinish) : "lesk";
export const spoolQuality = ({ quality }: SpoolRecord): SpoolQuality => knownQuality(quality);
export const spoolFinish = ({ finish }: SpoolRecord): SpoolFinish => knownFinish(finish);

export function stockLevel(pieces: number, limits: StockLimits): StockLevel {
  const red = Math.max(0, limits.emptyQty || 0);
  const orange = Math.max(red, limits.minQty ?? 1);
  if (pieces <= red) return "empty";
  return pieces <= orange ? "min" : "ok";
}

/** Grams on a spool of which this share is left. */
export const gramsOf = (net: number, pct: number): number => rounded((net * clamped(pct || 0, 0, 100)) / 100, 2);

/** So little that no per cent is left of it. */
const isUsedUp = ({ net, left }: Pick<SpoolRecord, "net" | "left">): boolean => (left || 0) < (net || 1000) / 200;

/**
 * One spool more or less on the shelf. The first one that comes is opened; the last one takes its rest along. A used-up one
 * stays the open one beside those that come, and is the first to go.
 */
export function withPieces<Spool extends SpoolRecord>(spool: Spool, delta: number): Spool {
  const before = spoolQty(spool);
  const qty = Math.max(0, before + delta);
  const isNextOpened = before ? delta < 0 && isUsedUp(spool) : spool.left === 0;
  const left = isNextOpened ? spool.net : spool.left;
  return { ...spool, qty, left: qty === 0 ? 0 : left, ...(spool.hasEmptyReel && { hasEmptyReel: false }) };
}

/** The line as the next print finds it: nobody prints from a used-up spool while there is another one. */
export const readyToPrint = <Spool extends SpoolRecord>(spool: Spool): Spool =>
  isUsedUp(spool) && spoolQty(spool) > 1 ? withPieces(spool, -1) : spool;

export const withPct = <Spool extends SpoolRecord>(spool: Spool, delta: number): Spool => ({
  ...spool,
  left: gramsOf(spool.net, spoolPct(spool) + delta),
  ...(spool.hasEmptyReel && { hasEmptyReel: false }),
});

/** The same by a press that says so much was used: two devices may say it at the same time. */
export function withPctUsed(spool: SpoolRecord, pct: number, use: Pick<SpoolUse, "by" | "at">): SpoolRecord {
  if (readyToPrint(spool) !== spool) return withUse(spool, { ...use, grams: gramsOf(spool.net, pct) });
  const lowered = withPct(spool, -pct);
  const grams = rounded(spool.left - lowered.left, 2);
  // Emptied, it stays the open one until somebody takes the next.
  return lowered.left > 0 && grams > 0 ? { ...lowered, ...noted(spool, { ...use, grams }) } : lowered;
}

/** A spool after a print. What the open one doesn't hold comes from the next one on the shelf. */
export function afterPrint<Spool extends SpoolRecord>(spool: Spool, grams: number): Spool {
  const net = spool.net || 1000;
  let qty = spoolQty(spool);
  let left = (spool.left || 0) - grams;
  for (; left <= 0 && qty > 1; qty--) left += net;
  const hasEmptyReel = isUsedUp(spool) && qty < spoolQty(spool);
  const counted = { ...spool, qty, left: rounded(Math.max(0, left), 2) };
  return hasEmptyReel || spool.hasEmptyReel ? { ...counted, hasEmptyReel } : counted;
}

/** A spool after something that other devices may not know of yet. */
export function withUse<Spool extends SpoolRecord>(spool: Spool, use: SpoolUse): Spool {
  const { grams = 0, pieces = 0 } = use;
  if (pieces < 0 && spool.hasEmptyReel && !isUsedUp(spool))
    return { ...spool, hasEmptyReel: false, ...noted(spool, use) };
  return { ...(pieces ? withPieces(spool, pieces) : afterPrint(spool, grams)), ...noted(spool, use) };
}

/** A counted item after an order has taken some. */
export const withoutPieces = (item: ExtraItem, by: number, at: string, count: number): ExtraItem =>
  item.stock === null ? item : { ...item, stock: Math.max(0, item.stock - count), ...noted(item, { by, at, count }) };

export const spoolLabel = ({ material, color, brand }: Pick<SpoolRecord, "material" | "color" | "brand">): string =>
  [material, color, brand].filter(Boolean).join(" · ");

interface PrintStats {
  ok: number;
  fail: number;
  cancel: number;
  total: number;
  /** Whole per cent of the finished prints that succeeded; null when none was finished. */
  rate: number | null;
}

export function calcStats(prints: readonly PrintLogRecord[]): PrintStats {
  const count = (status: string) => prints.filter((print) => print.status === status).length;
  const [ok, fail, cancel] = [count("ok"), count("fail"), count("cancel")] as const;
  const rate = ok + fail > 0 ? Math.round((ok / (ok + fail)) * 100) : null;
  return { ok, fail, cancel, total: prints.length, rate };
}

/** Value of the stock in hundredths: of an open spool what is left on it. */
export const stockValue = (spools: readonly SpoolRecord[]): number =>
  spools.reduce((sum, spool) => sum + percentOf(spool.priceCents || 0, unopened(spool) * 100 + spoolPct(spool)), 0);

export type NewSpool = NewRecord<SpoolRecord>;
