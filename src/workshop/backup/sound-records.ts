/** The records of a backup, checked before they are written: the store and sync take what comes. */
import { type Fields, isRecord, isText } from "../../core/model/checks.ts";
import { cloneDocument } from "../../core/model/clone-document.ts";
import { soundCounters } from "../../core/model/document-number.ts";
import { PAPERS, soundPapers } from "../../core/model/papers.ts";
import { validDocument } from "../../core/model/project-document.ts";
import {
  CUSTOMERS,
  DOCUMENT_NUMBERS,
  EXTRAS,
  PROFILE,
  QUOTE_DESIGN,
  type SettingKey,
} from "../../core/model/record-joins.ts";
import type { RecordKey } from "../../core/model/shared-records.ts";
import type { ExtraItem, ExtraUse } from "../../core/model/workshop-records.ts";
import { storableRow } from "../../core/model/workshop-rows.ts";
import { isKnown } from "../../core/store/account-records.ts";
import { recordsIn } from "../../core/store/full-backup-file.ts";
import type { StockStore } from "../../core/store/workshop-db.ts";
import { soundProfile } from "../profile.ts";

/** What may be stored of a record, or undefined: one that is damaged would keep whole lists from being shown. */
export function soundRecord(key: RecordKey, value: unknown): unknown {
  const record = cloneDocument(value);
  const [kind, name] = key.split(":");
  if (kind === "x") return SETTINGS[key as SettingKey](record);
  if (!isRecord(record) || String(record.id) !== key.slice(key.lastIndexOf(":") + 1)) return undefined;
  if (kind === "s") return storableRow(name as StockStore, record);
  return (kind === "p" ? isProject : isLibraryItem)(record) ? record : undefined;
}

/** The records of a full backup; undefined in place of damaged ones. What this version doesn't know comes from a later one. */
export async function* checkedRecords(file: Blob): AsyncGenerator<[RecordKey, unknown]> {
  for await (const [key, value] of recordsIn(file)) if (isKnown(key)) yield [key, soundRecord(key, value)];
}

/** How many of the keys are of one kind. */
export const countOf = (keys: Iterable<RecordKey>, start: string): number =>
  [...keys].filter((key) => key.startsWith(start)).length;

const isName = (name: unknown) => isText(name, 100) && name !== "";
const isTime = (time: unknown) => typeof time === "string" && !Number.isNaN(Date.parse(time));

const isProject = ({ name, parentId, createdAt, updatedAt, document }: Fields): boolean =>
  isName(name) &&
  (parentId === null || parentId === undefined || isText(parentId, 100)) &&
  isTime(createdAt) &&
  isTime(updatedAt) &&
  validDocument(document);

const isLibraryItem = ({ name, tags, savedAt, document }: Fields): boolean =>
  isName(name) &&
  Array.isArray(tags) &&
  tags.every((tag) => typeof tag === "string") &&
  isTime(savedAt) &&
  validDocument(document);

const fields = (check: (value: Fields) => unknown) => (value: unknown) => (isRecord(value) ? check(value) : undefined);

/** Entries without a name are nothing that anybody could find again. */
const named = (entry: (fields: Fields) => unknown) => (list: unknown) =>
  Array.isArray(list) ? list.filter((each) => isRecord(each) && textOf(each.name)).map(entry) : undefined;

const customer = (entry: Fields) => ({
  ...entry,
  ...Object.fromEntries(["name", "email", "phone", "address", "ico"].map((field) => [field, textOf(entry[field])])),
});

/** Quotes find an item by its id, and by its uses other devices know what is taken off the stock already. */
const extraItem = ({ id, name, priceCents, stock, uses, ...later }: Fields): ExtraItem => ({
  ...later,
  id: textOf(id) || crypto.randomUUID(),
  name: textOf(name),
  priceCents: piecesOf(priceCents) ?? 0,
  stock: piecesOf(stock),
  ...(Array.isArray(uses) && { uses: uses.filter(isUse) }),
});
const isUse = (use: unknown): use is ExtraUse =>
  isRecord(use) && Number.isFinite(use.by) && Number.isFinite(use.count) && typeof use.at === "string";

const textOf = (value: unknown): string => (typeof value === "string" ? value : "");
const piecesOf = (value: unknown): number | null =>
  Number.isFinite(value) ? Math.max(0, Math.round(value as number)) : null;

const SETTINGS: Readonly<Record<SettingKey, (value: unknown) => unknown>> = {
  [PROFILE]: fields(soundProfile),
  [QUOTE_DESIGN]: fields((design) => design),
  [CUSTOMERS]: named(customer),
  [EXTRAS]: named(extraItem),
  [DOCUMENT_NUMBERS]: fields(soundCounters),
  [PAPERS]: fields(soundPapers),
};
