/** When a spool's state is worth a notification. */

import { LOW_PCT, type StockLimits, spoolPct, spoolQty, stockLevel } from "../../core/model/stock-rules.ts";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";
import type { WorkshopAlert } from "../notifications/notifications.ts";

const alertOf =
  (pref: WorkshopAlert["pref"], kind: string) =>
  ({ id }: SpoolRecord, title: string, body: string): WorkshopAlert => ({ pref, title, body, kind: `${kind}-${id}` });
const empty = alertOf("notifyEmptySpool", "empty");
const low = alertOf("notifyLowSpool", "low");

/** After pieces were taken off the shelf. */
export function piecesAlert(spool: SpoolRecord, limits: StockLimits): WorkshopAlert | undefined {
  const pieces = spoolQty(spool);
  const level = stockLevel(pieces, limits);
  if (level === "empty") {
    return empty(spool, "🔴 Vyprodaná cívka", `${spool.label} má ${pieces} ks — přidej do nákupního seznamu.`);
  }
  if (level === "min") return low(spool, "🟠 Nízký stav filamentu", `${spool.label}: zbývá už jen ${pieces} ks.`);
  return undefined;
}

/** After the share on the open spool was lowered by hand. */
export function pctAlert(spool: SpoolRecord): WorkshopAlert | undefined {
  const pct = spoolPct(spool);
  if (pct === 0) return empty(spool, "🔴 Cívka je prázdná", `${spool.label} má 0 % zůstatek.`);
  if (pct <= LOW_PCT) return low(spool, "🟠 Dochází filament", `${spool.label}: zbývá ${pct} %.`);
  return undefined;
}

/** After a print. */
export function printAlert(spool: SpoolRecord, limits: StockLimits): WorkshopAlert | undefined {
  const pct = spoolPct(spool);
  const pieces = spoolQty(spool);
  const level = stockLevel(pieces, limits);
  if (level === "empty" || pct === 0) {
    const body = `${spool.label} má 0 % / vyprodáno — přidej do nákupního seznamu.`;
    return empty(spool, "🔴 Vyprodaná cívka", body);
  }
  if (level === "min" || pct <= LOW_PCT) {
    return low(spool, "🟠 Dochází filament", `${spool.label}: zbývá ${pct} % (${pieces} ks).`);
  }
  return undefined;
}
