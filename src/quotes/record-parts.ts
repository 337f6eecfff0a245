/** What every new quote keeps of its surroundings, as they are on its day. */

import { spoolSwatch } from "../core/model/filament-catalog.ts";
import { PLA } from "../core/model/materials.ts";
import type { WorkshopProfile } from "../core/model/workshop-profile.ts";
import type { PrinterRecord, QuoteMeta, QuoteSpool, SpoolRecord } from "../core/model/workshop-records.ts";

export const quoteSpool = (spool: SpoolRecord): QuoteSpool => ({
  id: spool.id,
  label: spool.label,
  brand: spool.brand ?? "",
  material: spool.material || PLA.label,
  colorHex: spoolSwatch(spool),
});

export const quoteMeta = (
  { shopName, contact, logo, note }: WorkshopProfile,
  printer: Partial<PrinterRecord> | undefined,
  projectId: string | null,
): QuoteMeta => ({
  shopName,
  contact,
  logo,
  note,
  printerId: printer?.id ?? null,
  printerName: printer?.name ?? "",
  projectId,
});
