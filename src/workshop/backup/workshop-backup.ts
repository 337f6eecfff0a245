/** The whole workshop as one file: what it holds, and the records that it gives back. */

import { WORKSHOP_BACKUP } from "../../core/model/backup-head.ts";
import { type Fields, isRecord } from "../../core/model/checks.ts";
import { PAPERS } from "../../core/model/papers.ts";
import { CUSTOMERS, DOCUMENT_NUMBERS, EXTRAS, PROFILE, QUOTE_DESIGN } from "../../core/model/record-joins.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { RecordKey } from "../../core/model/shared-records.ts";
import { newRecordId } from "../../core/store/workshop-changes.ts";
import { STOCK_STORES } from "../../core/store/workshop-db.ts";
import { soundRecord } from "./sound-records.ts";

export const backupText = (content: Fields): string =>
  JSON.stringify({ format: WORKSHOP_BACKUP, version: 1, exportedAt: new Date().toISOString(), ...content }, null, 2);

/** The content of a backup file, all of it fit for the store. A file with a damaged record is refused. */
export function readWorkshopBackup(file: unknown): Map<RecordKey, unknown> {
  if (!isRecord(file) || file.format !== WORKSHOP_BACKUP || !Array.isArray(file.spools)) throw notValid();
  const rows = STOCK_STORES.flatMap((name) => {
    const list = file[name] ?? [];
    if (!Array.isArray(list)) throw notValid();
    return list.map((row): [RecordKey, unknown] => {
      const id = (isRecord(row) && row.id) ?? newRecordId();
      return [`s:${name}:${id}`, isRecord(row) ? { ...row, id } : row];
    });
  });
  const numbers = isRecord(file.numbers) ? file.numbers : {};
  const settings = new Map<RecordKey, unknown>([
    [PROFILE, file.profile],
    [QUOTE_DESIGN, file.quoteDesign],
    [CUSTOMERS, file.customers],
    [EXTRAS, file.extras],
    [DOCUMENT_NUMBERS, numbers.counters],
    [PAPERS, numbers.papers],
  ]);
  const records = [...rows, ...settings].map(([key, value]) => [key, soundRecord(key, value)] as const);
  if (records.slice(0, rows.length).some(([, row]) => row === undefined)) throw notValid();
  return new Map(records.filter(([, value]) => value !== undefined));
}

const notValid = () => new Refusal("Soubor není platná záloha dílny Zelvorn.");
