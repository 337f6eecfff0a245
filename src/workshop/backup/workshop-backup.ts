/** The whole workshop as one file: what it holds, and what of a file may be restored. */
import { type Fields, isRecord } from "../../core/model/checks.ts";
import { soundCounters } from "../../core/model/document-number.ts";
import { soundPapers } from "../../core/model/papers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { WorkshopProfile } from "../../core/model/workshop-profile.ts";
import type { ExtraItem, ExtraUse, WorkshopRecords } from "../../core/model/workshop-records.ts";
import { storableRow } from "../../core/model/workshop-rows.ts";
import type { SavedCustomer } from "../../core/store/customers.ts";
import type { GivenNumbers } from "../../core/store/given-numbers.ts";
import { STOCK_STORES, type StockStore } from "../../core/store/workshop-db.ts";
import { soundProfile } from "../profile.ts";

const FORMAT = "trelmo-print-workshop";

type Lists = { readonly [Name in StockStore]: readonly WorkshopRecords[Name][] };

export interface WorkshopBackup extends Lists {
  /** Absent in files that hold records only. */
  readonly profile?: Partial<WorkshopProfile> | undefined;
  /** The look of quotes, as the quotes keep it. */
  readonly quoteDesign?: Fields | undefined;
  /** These two are absent in files of older versions. */
  readonly customers?: readonly SavedCustomer[] | undefined;
  readonly extras?: readonly ExtraItem[] | undefined;
  /** The numbers of documents that were given out by then. */
  readonly numbers?: GivenNumbers | undefined;
}

export function backupText(backup: WorkshopBackup): string {
  return JSON.stringify({ format: FORMAT, version: 1, exportedAt: new Date().toISOString(), ...backup }, null, 2);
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
    profile: isRecord(profile) ? soundProfile(profile) : undefined,
    quoteDesign: isRecord(quoteDesign) ? quoteDesign : undefined,
    customers: named(file.customers)?.map(customer),
    extras: named(file.extras)?.map(extraItem),
    numbers: isRecord(file.numbers)
      ? { counters: soundCounters(file.numbers.counters), papers: soundPapers(file.numbers.papers) }
      : undefined,
  };
}

/** Entries without a name are nothing that anybody could find again. */
const named = (list: unknown): Fields[] | undefined =>
  Array.isArray(list) ? list.filter((entry) => isRecord(entry) && textOf(entry.name)) : undefined;

const customer = ({ name, email, phone, address, ico, ...later }: Fields): SavedCustomer => ({
  ...later,
  name: textOf(name),
  email: textOf(email),
  phone: textOf(phone),
  address: textOf(address),
  ico: textOf(ico),
});

/** Quotes find an item by its id, and by its uses other devices know what is taken off the stock already. */
const extraItem = ({ id, name, priceCents, stock, uses, ...later }: Fields): ExtraItem => ({
  ...later,
  id: textOf(id) || crypto.randomUUID(),
  name: textOf(name),
  priceCents: countOf(priceCents) ?? 0,
  stock: countOf(stock),
  ...(Array.isArray(uses) && { uses: uses.filter(isUse) }),
});
const isUse = (use: unknown): use is ExtraUse =>
  isRecord(use) && Number.isFinite(use.by) && Number.isFinite(use.count) && typeof use.at === "string";

const textOf = (value: unknown): string => (typeof value === "string" ? value : "");
const countOf = (value: unknown): number | null =>
  Number.isFinite(value) ? Math.max(0, Math.round(value as number)) : null;

function rows<Name extends StockStore>(name: Name, list: unknown): WorkshopRecords[Name][] {
  if (!Array.isArray(list)) throw notValid();
  return list.map((value) => {
    const row = storableRow(name, value);
    if (!row) throw notValid();
    return row;
  });
}

const notValid = () => new Refusal("Soubor není platná záloha dílny Zelvorn.");
