/** The whole workshop as one file: what it holds, and what of a file may be restored. */
import { type Fields, isRecord } from "../../core/model/checks.ts";
import type { WorkshopRecords } from "../../core/model/workshop-records.ts";
import { storableRow } from "../../core/model/workshop-rows.ts";
import { STOCK_STORES, type StockStore } from "../../core/store/workshop-db.ts";
import type { WorkshopProfile } from "../profile.ts";

const FORMAT = "trelmo-print-workshop";

type Lists = { readonly [Name in StockStore]: readonly WorkshopRecords[Name][] };

export interface WorkshopBackup extends Lists {
  /** Absent in files that hold records only. */
  readonly profile?: Partial<WorkshopProfile> | undefined;
  /** The look of quotes, as the quotes keep it. */
  readonly quoteDesign?: Fields | undefined;
}

export function backupText({ profile, quoteDesign, spools, printers, quotes, prints }: WorkshopBackup): string {
  const exportedAt = new Date().toISOString();
  const file = { format: FORMAT, version: 1, exportedAt, profile, quoteDesign, spools, printers, quotes, prints };
  return JSON.stringify(file, null, 2);
}

export const isWorkshopBackup = (file: unknown): file is Fields =>
  isRecord(file) && file.format === FORMAT && Array.isArray(file.spools);

/**
 * The content of a backup file, all of it fit for the store. It takes the place of what the device holds, so a file with a
 * damaged record is refused before anything is lost.
 */
export function readWorkshopBackup(file: unknown): WorkshopBackup {
  if (!isWorkshopBackup(file)) throw notValid();
  const lists = Object.fromEntries(STOCK_STORES.map((name) => [name, rows(name, file[name] ?? [])]));
  const { profile, quoteDesign } = file;
  return {
    ...(lists as unknown as Lists),
    profile: isRecord(profile) ? profile : undefined,
    quoteDesign: isRecord(quoteDesign) ? quoteDesign : undefined,
  };
}

function rows<Name extends StockStore>(name: Name, list: unknown): WorkshopRecords[Name][] {
  if (!Array.isArray(list)) throw notValid();
  return list.map((value) => {
    const row = storableRow(name, value);
    if (!row) throw notValid();
    return row;
  });
}

const notValid = () => new Error("Soubor není platná záloha dílny Zelvorn.");
