/** When a printer wants to be serviced, by the hours of its logged prints. */
import { rounded } from "../../core/model/numbers.ts";
import type { PrinterRecord, PrintLogRecord } from "../../core/model/workshop-records.ts";

/** All hours are printing hours. */
export interface Maintenance {
  total: number;
  interval: number;
  since: number;
  remaining: number;
  /** Of the interval, in per cent. */
  ratio: number;
  state: "due" | "soon" | "ok";
}

export const USUAL_SERVICE_HOURS = 100;
const SOON = 0.8;
const hoursOf = (value: unknown) => Number(value) || 0;

export function printerMaintenanceInfo(printer: PrinterRecord, prints: readonly PrintLogRecord[]): Maintenance {
  const own = prints.filter(({ printerId }) => printerId === printer.id);
  const total = rounded(
    own.reduce((sum, { hours }) => sum + hoursOf(hours), 0),
    1,
  );
  const interval = Math.max(10, hoursOf(printer.serviceIntervalHours) || USUAL_SERVICE_HOURS);
  const since = rounded(Math.max(0, total - hoursOf(printer.lastServiceHours)), 1);
  return {
    total,
    interval,
    since,
    remaining: rounded(Math.max(0, interval - since), 1),
    ratio: Math.min(100, Math.round((since / interval) * 100)),
    state: since >= interval ? "due" : since >= SOON * interval ? "soon" : "ok",
  };
}
