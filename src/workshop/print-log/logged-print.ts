/** What a print that is logged changes in the workshop's records, and what is worth a notification afterwards. */
import { czechNumber } from "../../core/model/numbers.ts";
import type { StockLimits } from "../../core/model/stock-rules.ts";
import type { PrinterRecord, PrintLogRecord, SpoolRecord } from "../../core/model/workshop-records.ts";
import type { WorkshopAlert } from "../notifications/notifications.ts";
import { printerMaintenanceInfo } from "../printers/maintenance.ts";
import { printAlert } from "../spools/spool-alerts.ts";
import { pctOfSpool } from "./log-sources.ts";

/**
 * Filament that the print takes off its spool as it is stored now. Whole per cent would drift away from what the scales say:
 * they count only once somebody has set them. `grams` is what the source of the entry names; 0 without one.
 */
export function gramsTaken(
  pct: number,
  spool: SpoolRecord | undefined,
  { isWanted, grams }: { readonly isWanted: boolean; readonly grams: number },
): number {
  if (!isWanted || !spool || pct <= 0) return 0;
  return grams && pct === pctOfSpool(grams, spool) ? grams : ((spool.net || 1000) * pct) / 100;
}

interface Records {
  readonly spools: readonly SpoolRecord[];
  readonly printers: readonly PrinterRecord[];
  readonly prints: readonly PrintLogRecord[];
  readonly profile: StockLimits;
}

/** `records` already hold the print. */
export function alertsAfter(
  { spoolId, printerId }: Pick<PrintLogRecord, "spoolId" | "printerId">,
  { spools, printers, prints, profile }: Records,
): WorkshopAlert[] {
  const spool = spools.find(({ id }) => id === spoolId);
  const printer = printers.find(({ id }) => id === printerId);
  return [spool && printAlert(spool, profile), printer && serviceAlert(printer, prints)].filter(
    (alert) => alert !== undefined,
  );
}

function serviceAlert(printer: PrinterRecord, prints: readonly PrintLogRecord[]): WorkshopAlert | undefined {
  const { state, since, interval } = printerMaintenanceInfo(printer, prints);
  if (state !== "due") return undefined;
  return {
    pref: "notifyMaintenance",
    title: "🔧 Čas na údržbu tiskárny",
    body: `${printer.name}: natištěno ${czechNumber(since)} h (interval ${interval} h).`,
    kind: `maint-${printer.id}`,
  };
}
